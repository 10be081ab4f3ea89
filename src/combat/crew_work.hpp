#pragma once

// What the driver has his crew do besides driving and shooting.

#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class CombatScreen;

class CrewWork {
 public:
  explicit CrewWork(CombatScreen& screen) : screen_(screen) {}

  void toggle(BattleWork::Mode mode);  // begins it, or gives it up
  void fire_smoke();
  void next_smoke_group();
  void choose_smoke_rule(int rule);  // see SmokeControl::choose()

 private:
  bool busy() const;  // nobody drives, or something lies over the view

  CombatScreen& screen_;
};

}  // namespace tess
