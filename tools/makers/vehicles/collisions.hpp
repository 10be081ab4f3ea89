#pragma once

#include <string>
#include <vector>

#include "vehicle/design/context.hpp"

namespace tess {

// What stands in the way of something else on the outside of a vehicle: things in each other,
// and those on the hull that a turret, what it carries or its mantlet meets in a full turn
// and through the gun's whole elevation.
std::vector<std::string> collisions(const DesignContext& context);

}  // namespace tess
