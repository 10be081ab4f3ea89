#pragma once

// Convex bodies that fill a hull or turret, so that it can touch the world.

#include <vector>

#include "vehicle/design/shapes.hpp"

namespace tess {

using ContactBody = std::vector<Vec3>;  // the physics takes the hull of these points

// A free structure is cut into layers below its overhangs: sponsons leave room over the tracks.
std::vector<ContactBody> contact_bodies(const ArmorSolid& solid);

}  // namespace tess
