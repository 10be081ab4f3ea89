#pragma once

// Who looks through a vision device: the driver or the commander, whoever sits near enough.

#include <vector>

#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/context.hpp"

namespace tess::Design {

// The crew who can use a device of that kind at a point in vehicle space: places in `modules`.
std::vector<int> observation_crew(const DesignContext& context, int device, int host, const Vec3& at);

// The kind that suits a member: a prism for the driver, a low one when he lies; a ring of prisms
// for the commander.
int suitable_device(const Dict& member, Duty role);

// The first with that role, DRIVER or COMMANDER, whom no device serves: his place in `modules`, or −1.
int without_view(const DesignContext& context, Duty role);
// Just ahead of his seat: a device should be as near to that as it can.
Vec3 wants_device_at(const DesignContext& context, const Dict& member);

// Gives the driver and the commander of an old design a device each.
void seed_observation(Dict design);

}  // namespace tess::Design
