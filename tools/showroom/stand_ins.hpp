#pragma once

// What the vehicle's model does not have yet, in plain form.

#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/compiler/blueprint.hpp"

namespace tess::Showroom {

void add_crew(VehicleBody& body);

}  // namespace tess::Showroom
