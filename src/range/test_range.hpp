#pragma once

// The range: one drives one's own vehicle here, alone, on the proving ground or on any
// battle map.

#include "combat/combat_screen.hpp"

namespace tess {

class TestRange : public CombatScreen {
 private:
  void spawn() override;  // again: a fresh vehicle at the start
};

}  // namespace tess
