#pragma once

// What a vehicle needs on the road: headlamps behind their guards, tail lamps, hooks to tow it by
// and a board that keeps water off the driver. They stand where plates have room left, and are too
// light to matter to rounds.

#include "engine/render/mesh_surface.hpp"
#include "vehicle/design/context.hpp"

namespace tess::RoadKitArt {

// Hull space. What is not painted is coloured by its vertices. Answers where the headlamps shine,
// which look ahead.
std::vector<Vec3> add(MeshSurface& painted, MeshSurface& bare, const DesignContext& context);

// Rails on cast turrets and lifting eyes on flat roofs; painted, host space, often nothing.
MeshSurface turret(const DesignContext& context, int host);

}  // namespace tess::RoadKitArt
