#pragma once

// How a plain armour plate looks.

#include <vector>

#include "engine/core/color.hpp"
#include "engine/scene/node3d.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::PlateArt {

// Adds the plate's layers, spacers and fasteners in plate axes. Answers a layer's
// corners each: the volumes that it collides by.
std::vector<std::vector<Vec3>> build(Node3D& parent, const Dict& plate, const Color& tint);

}  // namespace tess::PlateArt
