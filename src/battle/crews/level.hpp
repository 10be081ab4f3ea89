#pragma once

// Places and ways as a map shows them, without their heights.

#include <cmath>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

inline bool known(const Vec3& point) {  // NOWHERE isn't
  return std::isfinite(point.x);
}
inline Vec3 flat(const Vec3& way) {
  return {way.x, 0, way.z};
}
inline Vec3 level(const Vec3& way) {  // unit length
  return normalized(flat(way));
}
inline double flat_distance(const Vec3& a, const Vec3& b) {
  return length(flat(a - b));
}

inline double way_length(Vec3 from, const std::vector<Vec3>& corners) {
  double length = 0;
  for (const Vec3& corner : corners) {
    length += flat_distance(from, corner);
    from = corner;
  }
  return length;
}

// Radians to the right, seen from above, from one direction to the other.
inline double bearing(const Vec3& ahead, const Vec3& way) {
  const Vec3 front = level(ahead), there = level(way);
  return std::atan2(dot(there, Vec3(-front.z, 0, front.x)), dot(there, front));
}

}  // namespace tess
