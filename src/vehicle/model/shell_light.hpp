#pragma once

// The light that reaches the armour of a design: worked out once beside the game, and kept in
// the vertices of the skins that all its vehicles share. See openness.hpp.

#include "vehicle/body/vehicle_body.hpp"

namespace tess::ShellLight {

void bake(VehicleBody& body);  // the answer arrives within some frames
void bake_now(VehicleBody& body);

}  // namespace tess::ShellLight
