#pragma once

// The range: one drives one's own vehicle here, alone, on the proving ground or on any
// battle map.
//
// What only the range has joins its menu with one row in test_range.cpp.

#include <map>

#include "combat/combat_screen.hpp"

namespace tess {

class ArmorLab;
class MenuButton;

class TestRange : public CombatScreen {
 public:
  void open_manager();      // of the vehicles on the proving ground
  void enter_lab(int id);   // tests the armour of a vehicle of the fleet
  int lab_vehicle() const;  // that is meant for it
  void leave_lab();

  std::map<int, TextureRef> pictures;  // of vehicles for lists, by the id of the design

 private:
  void entered() override;
  void spawn() override;  // again: a fresh vehicle at the start
  void step(double seconds) override;
  void impact(const ImpactEvent& event) override;
  void fill_menu();
  void choose(int id);

  MenuButton* menu_ = nullptr;  // tools, weather, time of day
  Handle<ArmorLab> lab_;        // once it was needed
};

}  // namespace tess
