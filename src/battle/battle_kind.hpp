#pragma once

// What kind of battle it is: who fights whom, for what, and how long. The plan says so, and
// whoever needs to know has it from there as a whole.

namespace tess {

struct BattleKind {
  static constexpr double TIME_LIMIT = 900, FREE_FOR_ALL_LIMIT = 600;  // s, as usual

  bool free_for_all = false;    // no teams, and nothing to capture
  bool capture_enabled = true;  // teams fight for an objective
  double time_limit = 0;        // s; 0: as usual

  bool has_objective() const { return capture_enabled && !free_for_all; }
  double duration() const {
    return time_limit > 0 ? time_limit : free_for_all ? FREE_FOR_ALL_LIMIT : TIME_LIMIT;
  }
  bool operator==(const BattleKind&) const = default;
};

}  // namespace tess
