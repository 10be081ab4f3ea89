#pragma once

// Walls of hulls and turrets as surfaces to draw.

#include <span>

#include "engine/render/mesh_surface.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::HullArt {

// The walls of those planes, flat; `from_inside` turns them to the cabin.
MeshSurface face_mesh(const ArmorSolid& solid, std::span<const int> planes, bool from_inside = false);

}  // namespace tess::HullArt
