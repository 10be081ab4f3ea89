#pragma once

// Switches for developers, read once at the start of the run. Each may stand on the
// command line ("--opt_profile=1"), in optimization.cfg of the player's folder (debug
// builds only) or among the game's own settings.

#include "engine/scene/node.hpp"

namespace tess {

// A service of the tree. Without it the switches stay as they are here.
class Optimization : public Node {
 public:
  static constexpr const char* NAME = "Optimization";

  // Offline battles build the vehicles of all slots while loading.
  static inline bool preload_reserves = true;
  static inline bool suspension_cache = true;   // intact springs are worked out once
  static inline bool turret_pose_cache = true;  // plates turn with their turret as one

 private:
  void entered() override;
};

}  // namespace tess
