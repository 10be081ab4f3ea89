#pragma once

// The modelled wheels of tracked running gears.

#include "engine/core/value.hpp"
#include "engine/render/mesh.hpp"

namespace tess::TrackWheelArt {

// For a wheel's record; null when it names no model. Shared: 1 wide along x, its radius 1, the
// outer face towards +x.
MeshRef mesh_for(const Dict& wheel);
std::string model_file(const Dict& wheel);  // empty without a model

// What all of them are painted with: `paint_tint` is the vehicle's colour. Liveries know the
// wheels by it and paint them with copies of it.
const MaterialRef& paint();

}  // namespace tess::TrackWheelArt
