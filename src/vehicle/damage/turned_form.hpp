#pragma once

// Wheels and barrels as rounds meet them: how far they reach from their axis, slice by slice
// along it. As a HitZone's `shape` it lets pass what only crosses the corners of their box.

#include <array>

#include "vehicle/damage/hit_zone.hpp"

namespace tess {

class TurnedForm {
 public:
  enum Axis { ALONG_X, ALONG_Z };  // through the origin of the part's space

  // Of all meshes that hang on the part.
  TurnedForm(const Node3D& part, Axis axis);

  const Box& bounds() const { return bounds_; }
  Span operator()(const Vec3& origin, const Vec3& heading, const Span& box) const;

  // The share of a ray inside a circle around the x axis; empty when it misses.
  static Span within(double radius, const Vec3& origin, const Vec3& heading);

 private:
  static constexpr int SLICES = 20;
  Vec3 laid(const Vec3& v) const { return axis_ == ALONG_X ? v : Vec3(v.z, v.x, v.y); }
  void measure(const Vec3& a, const Vec3& b);

  Axis axis_;
  Box bounds_;
  double from_ = 0, thick_ = 0;  // m along the axis, of the first slice and of each
  std::array<double, SLICES> radii_{};
};

}  // namespace tess
