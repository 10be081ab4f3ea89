#pragma once

// Who looks through a vision device: the driver or the commander, whoever sits near enough.

#include <vector>

#include "vehicle/design/context.hpp"

namespace tess::Design {

// The crew who can use a device of that kind at a point in vehicle space: places in `modules`.
std::vector<int> observation_crew(const DesignContext& context, int device, int host, const Vec3& at);

// Gives the driver and the commander of an old design a device each.
void seed_observation(Dict design);

}  // namespace tess::Design
