#pragma once

// Standard surfaces to measure how a vehicle drives: flat roads of several kinds of ground,
// slopes, bumps, a kerb, a step down.

#include <array>
#include <string_view>

#include "engine/scene/node3d.hpp"
#include "ground/ground.hpp"

namespace tess::DrivingCourse {

struct Case {
  std::string_view key, caption;
  TravelGround ground;
  double tilt = 0;  // °, upwards
};
extern const std::array<Case, 14> CASES;

// Where a vehicle starts there, looking along −z. Without `visible` nothing is drawn.
Transform build(Node& parent, const Case& course, const Vec3& origin, bool visible = false);

}  // namespace tess::DrivingCourse
