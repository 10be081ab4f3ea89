#pragma once

// What the driver has his crew do besides driving and shooting. Refusals are told to him.

#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class CombatScreen;

class CrewWork {
 public:
  explicit CrewWork(CombatScreen& screen) : screen_(screen) {}

  void toggle(BattleWork::Mode mode);  // begins it, or gives it up
  void toggle_hatches();               // all of them
  void fire_smoke();
  void next_smoke_group();

 private:
  bool busy() const;  // nobody drives, or something lies over the view
  void refuse(const std::string& why);

  CombatScreen& screen_;
};

}  // namespace tess
