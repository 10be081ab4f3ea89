#pragma once

// A developer's view of a compiled vehicle: drawn from what the compiler measured, with
// plain stand-ins for guns, hatches and lamps. Good enough to judge proportions.

#include "engine/render/drawable.hpp"
#include "vehicle/compiler/blueprint.hpp"

namespace tess {

enum class VehicleLook { WHOLE, INSIDE };  // INSIDE: through glassy armour, without add-ons

// Adds the vehicle, standing on y = 0 with its front to −z. The blueprint needs a report.
Node3D& show_vehicle(Node& parent, const Blueprint& blueprint, VehicleLook look = VehicleLook::WHOLE);

}  // namespace tess
