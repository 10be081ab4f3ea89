#include "engine/render/instance.hpp"

#include <algorithm>

namespace tess {

void Instance::set_pose(const Transform& pose) {
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) rows[row][column] = float(pose.basis[column][row]);
    rows[row][3] = float(pose.origin[row]);
  }
}

Vec3 scale(const Transform& pose) {
  return {length(pose.basis[0]), length(pose.basis[1]), length(pose.basis[2])};
}

double stretch(const Transform& pose) {
  const Vec3 all = scale(pose);
  return std::max({all.x, all.y, all.z});
}

}  // namespace tess
