#pragma once

#include <span>

#include "engine/core/geometry.hpp"

namespace tess::Kernels {

struct CameraReach {
  double fit = 0;    // m from the focus at which the box fills the picture
  double limit = 0;  // m that walls and obstacles leave
};

// For an eye at focus + axes · (pan, 1) × distance. `aperture` is the half picture, width and
// height, at 1 m; `axes` are the camera's right, up and back. Obstacles are upright cylinders
// (x, radius, z); one that stands around the focus is ignored.
CameraReach workshop_camera(const Box& box, const Vec3& focus, const Basis& axes, const Vec2& aperture,
                            const Vec2& pan, double magnification, const Box& room,
                            std::span<const Vec3> obstacles);

}  // namespace tess::Kernels
