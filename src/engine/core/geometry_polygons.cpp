/*
 * Clips polygons against a plane and sums areas, volumes and first moments over point lists. Both
 * public clips share one walk around the edges, `clip_by`, and differ just in the height function
 * they pass: from a plane in space, or from a line in x and y. The sums take their sign from the
 * winding.
 */
#include "engine/core/geometry.hpp"

namespace tess {

namespace {

// Where the edge between a and b meets the plane that they lie da and db from.
// Always reckoned from the same end, so that neighbours get the same point.
Vec3 crossing(const Vec3& a, double da, const Vec3& b, double db) {
  const bool ordered = a.x != b.x ? a.x < b.x : a.y != b.y ? a.y < b.y : a.z < b.z;
  // With da = -1 and db = 3 the share is -1 / -4 = 0.25 of the way from a. The two heights must
  // differ, or this divides by zero.
  return ordered ? a + (b - a) * (da / (da - db)) : b + (a - b) * (db / (db - da));
}

template <class Height>
std::vector<Vec3> clip_by(std::span<const Vec3> polygon, double tolerance, Height height) {
  std::vector<Vec3> kept;
  if (polygon.size() < 3) return kept;
  kept.reserve(polygon.size() + 2);
  bool any_inside = false, any_outside = false;
  const auto same = [&](const Vec3& a, const Vec3& b) {
    return length_squared(a - b) <= tolerance * tolerance;
  };
  const auto add = [&](const Vec3& point) {
    if (kept.empty() || !same(kept.back(), point)) kept.push_back(point);
  };
  Vec3 last = polygon.back();
  double last_height = height(last);
  for (const Vec3& point : polygon) {
    const double now = height(point);
    // A corner within the tolerance serves as the cut point itself, so a new point is reckoned
    // just between ends clearly on opposite sides.
    if ((last_height < -tolerance && now > tolerance) || (last_height > tolerance && now < -tolerance))
      add(crossing(last, last_height, point, now));
    if (now <= tolerance) add(point);
    any_inside |= now < -tolerance;
    any_outside |= now > tolerance;
    last = point;
    last_height = now;
  }
  while (kept.size() > 1 && same(kept.front(), kept.back())) kept.pop_back();
  // A polygon that merely touches the plane from outside would leave its touching points, so it
  // goes; one wholly within the tolerance has no outside point and stays.
  if (kept.size() < 3 || (any_outside && !any_inside)) kept.clear();
  return kept;
}

}  // namespace

std::vector<Vec3> clip(std::span<const Vec3> polygon, const Plane& plane, double tolerance) {
  return clip_by(polygon, tolerance, [&](const Vec3& point) { return plane.distance(point); });
}

std::vector<Vec3> clip_flat(std::span<const Vec3> polygon, const Vec2& normal, double d, double tolerance) {
  return clip_by(polygon, tolerance,
                 [&](const Vec3& point) { return normal.x * point.x + normal.y * point.y - d; });
}

Vec3 area_vector(std::span<const Vec3> polygon) {
  Vec3 sum{0.0};
  for (std::size_t i = 2; i < polygon.size(); ++i)
    sum += cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
  return sum * 0.5;
}

Moments moments(std::span<const Vec3> triangles) {
  Moments sum;
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const Vec3 &a = triangles[i], &b = triangles[i + 1], &c = triangles[i + 2];
    const double volume = dot(a, cross(b, c)) / 6;
    // The tetrahedron's fourth corner is the origin, so its centroid is a quarter of the sum.
    sum.first += (a + b + c) * (volume / 4);
    sum.volume += volume;
  }
  return sum;
}

std::vector<Vec3> reversed_winding(std::span<const Vec3> triangles) {
  std::vector<Vec3> turned(triangles.begin(), triangles.end());
  for (std::size_t i = 0; i + 2 < turned.size(); i += 3) std::swap(turned[i + 1], turned[i + 2]);
  return turned;
}

}  // namespace tess
