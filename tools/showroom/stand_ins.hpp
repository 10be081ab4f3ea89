#pragma once

// What the vehicle's model does not have yet, in plain form.

#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/compiler/blueprint.hpp"

namespace tess::Showroom {

void add_crew(VehicleBody& body);
void add_road_wheels(VehicleBody& body);  // of vehicles without tracks

}  // namespace tess::Showroom
