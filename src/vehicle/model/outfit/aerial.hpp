#pragma once

// A flexible mast or a flag, and how it sways while its vehicle drives.

#include <optional>
#include <vector>

#include "engine/render/material.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

struct Aerial {
  Handle<Node3D> root;
  std::vector<MaterialRef> materials;
  double length = 0, strength = 1;  // m; how easily it bends
  bool banner = false;

  void sway(const Vec3* camera, double seconds);  // `camera`: none: it is near

 private:
  std::optional<Vec3> place_;
  Vec3 velocity_{0.0};
  Vec2 bend_{0.0}, rate_{0.0};  // of the tip, m and m/s
  double airflow_ = 0;
};

}  // namespace tess
