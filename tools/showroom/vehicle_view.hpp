#pragma once

// A compiled vehicle to be looked at.

#include "vehicle/compiler/blueprint.hpp"

namespace tess {

class Node;
class VehicleModel;

enum class VehicleLook { WHOLE, INSIDE };  // INSIDE: through glassy armour

// Adds the vehicle, standing on y = 0 with its front to −z, as finished as in the game. The
// blueprint needs a report.
VehicleModel& show_vehicle(Node& parent, const Blueprint& blueprint, VehicleLook look = VehicleLook::WHOLE);

}  // namespace tess
