#pragma once

#include <cstddef>

#include "engine/core/math.hpp"

namespace tess {

// One of many things drawn at once, as the shaders read it.
struct Instance {
  float rows[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};  // the pose, by rows
  float tint[4] = {1, 1, 1, 1};
  float custom[4] = {0, 0, 0, 0};
  float number = 0;  // among its instance set

  void set_pose(const Transform& pose);
};

// How much longer a pose makes things, along each axis and along the one that it stretches most.
Vec3 scale(const Transform& pose);
double stretch(const Transform& pose);

// Instances that are already on the card.
struct InstanceRun {
  unsigned buffer = 0;
  std::size_t first = 0;
  int count = 0;
};

}  // namespace tess
