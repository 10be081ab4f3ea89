#pragma once

// Whether a battle keeps its own rules: how it ends, who comes back, what counts, and that nobody
// stands about before the enemy's eyes.

#include <set>

#include "shot_log.hpp"

namespace tess {

class Umpire {
 public:
  void watch(const LoggedBattle& battle);
  void judge(const LoggedBattle& battle);  // that is over
  int complaints() const { return int(told_.size()); }

 private:
  struct Crew {
    Vec3 at = NOWHERE;
    int combat_id = -1, shots = 0;
    double idle = 0, without = 0;  // s: in view and of no use; without a vehicle though one waits
    double upset = 0;              // s
  };
  void watch(const LoggedBattle& battle, const EncounterPlan::Member& member, double seconds);
  void watch_place(const LoggedBattle& battle, const EncounterPlan::Member& member, double seconds);
  void complain(const LoggedBattle& battle, const std::string& what, const std::string& why = "");

  std::map<int, Crew> crews_;  // by member
  double now_ = 0;             // s that it has lasted
  std::set<std::string> told_;
};

}  // namespace tess
