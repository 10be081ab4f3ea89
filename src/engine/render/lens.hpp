#pragma once

// How a camera maps space onto a picture (its projection), and back. All in double precision.

#include <optional>

#include "engine/core/geometry.hpp"
#include "engine/core/math.hpp"
#include "engine/render/gpu_types.hpp"

namespace tess {

struct Lens {
  bool parallel = false;
  double fov = 62;     // degrees, from bottom to top of the picture
  double height = 10;  // m, what a parallel lens sees from bottom to top
  double near = 0.05;  // m; what is nearer is not drawn
  double far = 8000;   // m; what lies wholly beyond is not drawn
  bool operator==(const Lens&) const = default;
};

struct Sightline {
  Vec3 origin, direction;  // unit length
};

// A lens in its place, looking along −z at a picture of a certain size.
struct Eye {
  Transform pose;  // rigid
  Lens lens;
  Vec2 size{1.0};  // of the picture, in any unit; y runs down

  // Half of what is seen across and up: at 1 m ahead, or anywhere when parallel.
  Vec2 half_view() const;
  double ahead(const Vec3& point) const;  // m in front of the camera; negative behind it
  bool behind(const Vec3& point) const { return ahead(point) <= 0; }
  Vec2 to_picture(const Vec3& point) const;  // also outside of it; only right for points not behind
  bool in_view(const Vec3& point) const;
  Sightline ray(const Vec2& at) const;
  std::array<Plane, 5> sides() const;  // left, right, below, above, behind; outward

  // From positions relative to the camera, along the world's axes, to clip space.
  Matrix clip_from_place() const;
};

}  // namespace tess
