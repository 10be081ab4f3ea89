#include "kernels/closed_solid.hpp"

#include <algorithm>
#include <array>

namespace tess::Kernels {

namespace {

constexpr double ON_SURFACE = 1e-7;  // m

double distance_to_triangle(const Vec3& point, const Vec3& a, const Vec3& b, const Vec3& c) {
  const Vec3 weights = barycentric(point, a, b, c);
  if (weights.x >= 0 && weights.y >= 0 && weights.z >= 0)
    return distance(point, a * weights.x + b * weights.y + c * weights.z);
  return std::min({distance(point, nearest_on_segment(point, a, b)),
                   distance(point, nearest_on_segment(point, b, c)),
                   distance(point, nearest_on_segment(point, c, a))});
}

enum class Crossing { NONE, ALONG, AGAINST, UNCLEAR };

// How a ray from the origin goes through a triangle. Neighbours judge their common edge
// alike; a ray that passes too near to an edge is left open.
Crossing crossing(const Vec3& ray, const Vec3& a, const Vec3& b, const Vec3& c) {
  constexpr double NEAR_EDGE = 1e-9;  // m²
  const double u = dot(ray, cross(b, c)), v = dot(ray, cross(c, a)), w = dot(ray, cross(a, b));
  const double least = std::min({u, v, w}), most = std::max({u, v, w});
  if (least < -NEAR_EDGE && most > NEAR_EDGE) return Crossing::NONE;
  const Vec3 normal = cross(b - a, c - a);
  const double facing = dot(ray, normal);
  if (least <= NEAR_EDGE && most >= -NEAR_EDGE) return Crossing::UNCLEAR;
  if ((dot(a, normal) > 0) != (facing > 0)) return Crossing::NONE;  // behind the origin
  return facing > 0 ? Crossing::ALONG : Crossing::AGAINST;
}

}  // namespace

ClosedSolid::ClosedSolid(std::span<const Vec3> triangles) {
  std::vector<Triangle> list;
  list.reserve(triangles.size() / 3);
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3)
    list.push_back({triangles[i], triangles[i + 1], triangles[i + 2]});
  triangles_ = {list, [](const Triangle& t) { return Box::of(std::array{t.a, t.b, t.c}).grown(ON_SURFACE); }};
}

bool ClosedSolid::contains(const Vec3& point) const {
  const Box bounds = triangles_.bounds();
  if (!bounds.contains(point)) return false;
  if (on_surface(point)) return true;

  // Ways out of the solid count more than ways in, whichever way the ray goes. This one
  // is steep and askew, so that it seldom meets an edge.
  constexpr Vec3 RAY{0.1371, 0.9878, 0.0739};
  const Vec3 end = point + RAY * (2 * length(bounds.size()));
  int windings = 0;
  const auto on_the_way = [&](const Box& box) { return box.entry(point, end).has_value(); };
  const bool unclear = triangles_.any(on_the_way, [&](const Triangle& t) {
    const Crossing found = crossing(RAY, t.a - point, t.b - point, t.c - point);
    windings += (found == Crossing::ALONG) - (found == Crossing::AGAINST);
    return found == Crossing::UNCLEAR;
  });
  return unclear ? encloses(point) : windings != 0;
}

bool ClosedSolid::on_surface(const Vec3& point) const {
  const auto around = [&](const Box& box) { return box.contains(point); };
  return triangles_.any(around, [&](const Triangle& t) {
    const Vec3 normal = cross(t.b - t.a, t.c - t.a);
    const double height = dot(normal, point - t.a);
    return height * height <= ON_SURFACE * ON_SURFACE * length_squared(normal) &&
           distance_to_triangle(point, t.a, t.b, t.c) <= ON_SURFACE;
  });
}

// Adds up the solid angles under which the point sees all triangles: a whole sphere from
// inside, nothing from outside, whatever the point lies in line with.
bool ClosedSolid::encloses(const Vec3& point) const {
  // The half angles are arguments of complex numbers. Their product turns by the
  // sum of all; every passing of the negative real axis is one full turn.
  double re = 1, im = 0;
  int turns = 0;
  for (const Triangle& triangle : triangles_.items()) {
    const Vec3 a = triangle.a - point, b = triangle.b - point, c = triangle.c - point;
    const double volume = dot(a, cross(b, c));
    const double la = length(a), lb = length(b), lc = length(c);
    const double level = la * lb * lc + dot(a, b) * lc + dot(b, c) * la + dot(c, a) * lb;
    const double next_re = re * level - im * volume, next_im = re * volume + im * level;
    if (im >= 0 && volume > 0 && next_im < 0) ++turns;
    if (im < 0 && volume < 0 && next_im >= 0) --turns;
    const double size = std::abs(next_re) + std::abs(next_im);
    if (size == 0) continue;
    re = next_re / size;
    im = next_im / size;
  }
  return std::abs(turns + std::atan2(im, re) / TAU) > 0.5;
}

bool ClosedSolid::may_cross(const Box& box) const {
  const Box grown = box.grown(ON_SURFACE);
  const Vec3 center = grown.center(), half = grown.size() / 2.0;
  const auto near = [&](const Box& part) { return part.touches(grown); };
  return triangles_.any(near, [&](const Triangle& t) {
    if (!Box::of(std::array{t.a, t.b, t.c}).touches(grown)) return false;
    const Vec3 normal = cross(t.b - t.a, t.c - t.a);
    return std::abs(dot(normal, t.a - center)) <= dot(glm::abs(normal), half);
  });
}

std::vector<Vec3> ClosedSolid::outside(std::span<const Vec3> points) const {
  std::vector<Vec3> found;
  if (points.empty()) return found;
  if (!may_cross(Box::of(points))) {
    if (!contains(points[0])) found.assign(points.begin(), points.end());
    return found;
  }
  for (const Vec3& point : points)
    if (!contains(point)) found.push_back(point);
  return found;
}

}  // namespace tess::Kernels
