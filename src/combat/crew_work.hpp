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

  struct RoofOrder {  // to one cover, or to a cupola
    int hatch = 0, cover = 0;
    bool open = false;
    double turn = 0;   // °; not 0: the cupola turns by that
    std::string text;  // as a line of a menu
    std::string done;  // what is said when it is carried out
  };
  std::vector<RoofOrder> roof_orders() const;  // all that are possible now
  void order_roof(const RoofOrder& order);

  void fire_smoke();
  void next_smoke_group();
  void choose_smoke_rule(int rule);  // see SmokeControl::choose()

 private:
  bool busy() const;  // nobody drives, or something lies over the view
  void refuse(const std::string& why);

  CombatScreen& screen_;
};

}  // namespace tess
