#include "kernels/smoke_cloud.hpp"

namespace tess::Smoke {

namespace {
constexpr Vec3 GRAVITY{0, -9.81, 0};
}

Vec3 ballistic(const Vec3& start, const Vec3& velocity, double seconds) {
  return start + velocity * seconds + GRAVITY * (0.5 * seconds * seconds);
}

Cloud state_at(double age, const Vec3& origin) {
  const double growth = smoothstep(0, 5, age), fade = 1 - smoothstep(45, CLOUD_LIFE, age);
  return {.center = origin + Vec3(0.017 * age, 0.35 + 2 * growth, -0.01 * age),
          .radii = lerp(Vec3(0.55, 0.65, 0.58), Vec3(CLOUD_RADIUS, 3.5, 5.8), growth),
          .density = lerp(0.4, 1.06, growth) * fade};
}

// In the cloud's own space, where it is a ball of radius 1, its density falls with the
// square of the distance from the middle: the sum along a line has a closed form.
double optical_depth(const Cloud& cloud, const Vec3& from, const Vec3& to) {
  const double length = distance(from, to);
  if (length < 0.0001) return 0;
  const Vec3 start = (from - cloud.center) / cloud.radii, way = (to - from) / (length * cloud.radii);
  const double steepness = dot(way, way), middle = -dot(start, way) / steepness;
  const double inside = 1 - length_squared(start + way * middle);
  if (inside <= 0) return 0;
  const double half = std::sqrt(inside / steepness);
  const double entry = std::max(0.0, middle - half), exit = std::min(length, middle + half);
  if (exit <= entry) return 0;
  const double a = entry - middle, b = exit - middle;
  return cloud.density * std::max(0.0, (exit - entry) * (inside - steepness * (a * a + a * b + b * b) / 3));
}

}  // namespace tess::Smoke
