#pragma once

// What tracks and road wheels share: the driver's order, and the record of a wheel on the ground.

#include <optional>
#include <string>

#include "engine/physics/rigid_body.hpp"
#include "engine/physics/world.hpp"
#include "ground/ground.hpp"

namespace tess {

// What a driver asks for, and how well he can do it.
struct DriveOrder {
  Vec2 controls{0.0};  // x steering to the right, y throttle forward; each −1 … 1
  double ability = 0;  // 0 … 1; 0 when nobody drives or sees the way
  bool braking = false;
  bool locked = false;  // nobody may operate the vehicle: it parks
};

// One wheel's contact in one step, for those who look into the physics.
struct ContactRecord {
  std::string id;
  Vec3 point{0.0}, normal{0.0};
  double distance = 0;  // m as felt; infinite: no ground
  double extension = 0, compression = 0, travel = 0;
  double spring = 0, damper = 0, load = 0;  // N
  Vec3 friction{0.0};
  double grip = 0, limit = 0;
  std::optional<TravelGround> terrain;
  double brake_torque = 0, brake_capacity = 0;
  double omega = 0, slip = 0;
  bool braking = false, holding = false;
};

}  // namespace tess
