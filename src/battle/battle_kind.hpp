#pragma once

// What kind of battle it is: who fights whom, for what, and how long. The plan says so, and
// whoever needs to know has it from there as a whole.

namespace tess {

struct BattleKind {
  bool free_for_all = false;    // no teams, and nothing to capture
  bool capture_enabled = true;  // teams fight for an objective
  double time_limit = 0;        // s; 0: as usual

  bool has_objective() const { return capture_enabled && !free_for_all; }
};

}  // namespace tess
