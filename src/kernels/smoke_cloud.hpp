#pragma once

// Smoke screens as everybody reckons with them: who looks through one, and who draws it.

#include "engine/core/math.hpp"

namespace tess::Smoke {

inline constexpr double CLOUD_LIFE = 60, CLOUD_RADIUS = 6.4;  // s, m

// Where a grenade is after so many seconds.
Vec3 ballistic(const Vec3& start, const Vec3& velocity, double seconds);

struct Cloud {
  Vec3 center{0.0}, radii{0.0};  // m, along the world's axes
  double density = 0;            // optical, per metre in its middle; it thins out to nothing at the surface
};
Cloud state_at(double age, const Vec3& origin);

// How deep a cloud is on the way between two points: e^−depth of the light gets through.
double optical_depth(const Cloud& cloud, const Vec3& from, const Vec3& to);

}  // namespace tess::Smoke
