#pragma once

// Convex volumes by which armour collides with the ground and other vehicles.
// A volume is a list of points; the physics takes their hull.

#include <span>
#include <vector>

#include "vehicle/design/shapes.hpp"
#include "vehicle/outside/composite.hpp"

namespace tess::ArmorCollision {

inline constexpr Vec3 CONTACT_PATCH{0.48, 0.32, 0.24};
inline constexpr double CONTACT_JOIN = 0.001;  // m

using Volume = std::vector<Vec3>;

// Of one casing run, worked out once and kept with it.
Shared<std::vector<Volume>> composite_volumes(const Composite::Run& run, bool compact);

}  // namespace tess::ArmorCollision
