/*
 * Fills the static hooks of Screens while an object of this class lives, and empties them
 * afterwards so that no later test meets them.
 */
#pragma once

#include "main/root.hpp"

namespace tess {

// The game's own screens, for one test.
class RealScreens {
 public:
  RealScreens() { join_screens(); }
  ~RealScreens() {
    Screens::workshop = nullptr;
    Screens::deployment = nullptr;
    Screens::lobby = nullptr;
    Screens::range = nullptr;
    Screens::encounter = nullptr;
    Screens::online_battle = nullptr;
    Screens::thumbnails = nullptr;
    Screens::showcase = nullptr;
    Screens::forget_showcase_models = nullptr;
  }
};

}  // namespace tess
