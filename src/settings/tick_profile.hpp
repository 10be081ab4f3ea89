#pragma once

// Where the physics steps spend their time, printed every 600 steps:
//
//   const TickProfile::Scope scope(TickProfile::BALLISTICS);

#include "engine/core/kind_table.hpp"
#include "engine/core/profile.hpp"
#include "engine/core/value.hpp"

namespace tess {

class SceneTree;

namespace TickProfile {

enum Section { VEHICLE, SUSPENSION, TRACK_GROUND, RUNNING_VISUALS, WEAPON_TRANSFORMS, AI, BALLISTICS };
inline constexpr PerKind<Section, const char*> NAMES({"vehicle", "suspension", "track_ground",
                                                      "running_visuals", "weapon_transforms", "ai",
                                                      "ballistics"});
inline constexpr int WINDOW = 600;  // steps

void enable(SceneTree& tree);  // for the rest of the run

using Profile::begin;
using Profile::end;
using Profile::Scope;

Dict report();  // statistics of the steps collected so far; empty without any
void print_report();
void clear();

}  // namespace TickProfile
}  // namespace tess
