#pragma once

// What a crew member's body does at each kind of work, and where a ray meets it.

#include <optional>
#include <utility>

#include "vehicle/crew/anatomy.hpp"

namespace tess {

enum class CrewActivity { REST, DRIVE, AIM, LOAD, OBSERVE, RADIO, DOWN };

struct CrewPose {
  int posture = 0;
  CrewActivity work = CrewActivity::REST;
  double weight = 0;  // 0 at rest … 1 all of the work
  double time = 0;    // s; the motion comes round again and again
};

namespace Anatomy {

using Joints = std::array<Transform, 11>;
Joints joints(const CrewPose& pose);  // in the body frame

// The part of the ray's stretch from `near` to `far` that lies in the first piece it enters.
// Without joints the body is at rest.
std::optional<std::pair<double, double>> struck(int posture, const Joints* joints, const Vec3& origin,
                                                const Vec3& heading, double near, double far);

}  // namespace Anatomy

}  // namespace tess
