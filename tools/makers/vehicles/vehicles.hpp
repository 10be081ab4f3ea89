/*
 * Callers get each sample as a plain Dict and need none of the building operations, which is why
 * the value types are all that is included here.
 */
#pragma once

// The sample vehicles. Each function builds one.

#include "engine/core/value.hpp"

namespace tess {

Dict heavy_assault_tank();
Dict offensive_tank();
Dict offensive_tank_modernized();
Dict breakthrough_tank();
Dict breakthrough_tank_av();
Dict breakthrough_tank_avm();
Dict assault_tank();
Dict support_tank_destroyer();
Dict security_tank_a();
Dict security_tank_b();
Dict utility_assault_tank();
Dict utility_assault_tank_b();
Dict utility_assault_tank_bv();
Dict utility_assault_tank_bvm();
Dict early_utility_assault_tank_bvm();

}  // namespace tess
