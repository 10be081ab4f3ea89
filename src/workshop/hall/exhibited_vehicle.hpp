#pragma once

#include "vehicle/body/armor_shell.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {

// A vehicle that is only looked at: nobody shoots at it.
struct ExhibitedVehicle : VehicleBody {
  using VehicleBody::VehicleBody;
  ArmorShell armor{*this};

  void add_ground_shade();  // so that it does not seem to float; it follows once the light is known
};

}  // namespace tess
