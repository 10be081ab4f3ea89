#pragma once

// The range: one drives one's own vehicle here, alone, on the proving ground or on any
// battle map.
//
// What only the range has joins its menu with one row in test_range.cpp.

#include "combat/combat_screen.hpp"

namespace tess {

class MenuButton;

class TestRange : public CombatScreen {
 private:
  void entered() override;
  void spawn() override;  // again: a fresh vehicle at the start
  void fill_menu();
  void choose(int id);

  MenuButton* menu_ = nullptr;  // tools, weather, time of day
};

}  // namespace tess
