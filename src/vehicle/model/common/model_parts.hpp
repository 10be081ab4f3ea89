#pragma once

// What every part of a model is built with.

#include "vehicle/body/armor_shell.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/model/common/machined.hpp"

namespace tess {

struct ModelParts {
  VehicleBody& body;
  ArmorShell& armor;
  RigidBody* solid;  // takes the shapes of what can be touched; null in the workshop
  const Metals& metals;
};

}  // namespace tess
