#include "engine/core/geometry.hpp"

namespace tess {

namespace {

// The sine of the angle below which a ray counts as parallel to a plane.
constexpr double PARALLEL = 1e-12;
// Share of a triangle's size by which a hit may lie beside it, so that no ray
// slips through between two triangles with a common edge.
constexpr double EDGE_SLACK = 1e-10;

struct Stretch {
  double entry = -INF, exit = INF;
  int face = -1;  // entered last

  // Keeps the part where from + rate·t ≤ 0; false when nothing is left.
  bool cut(double from, double rate, int index) {
    if (rate == 0) return from <= 0;
    const double t = -from / rate;
    if (rate > 0) {
      exit = std::min(exit, t);
    } else if (t > entry) {
      entry = t;
      face = index;
    }
    return entry <= exit && exit >= 0;
  }
};

}  // namespace

std::optional<double> ray_triangle(const Vec3& origin, const Vec3& direction, const Vec3& a, const Vec3& b,
                                   const Vec3& c) {
  const Vec3 ab = b - a, ac = c - a, normal = cross(ab, ac), from = origin - a;
  // All measures are `rate` times too large, so that most misses cost no division.
  const double facing = -dot(direction, normal), rate = std::abs(facing), way = facing < 0 ? -1 : 1;
  const Vec3 turn = cross(from, direction) * way;
  const double u = dot(ac, turn), v = -dot(ab, turn), slack = EDGE_SLACK * rate;
  if (u < -slack || v < -slack || u + v > rate + slack) return {};
  const double t = dot(from, normal) * way;
  if (t < 0 || rate * rate <= PARALLEL * PARALLEL * length_squared(direction) * length_squared(normal))
    return {};
  return t / rate;
}

std::optional<RegionHit> ray_region(const Vec3& origin, const Vec3& direction,
                                    std::span<const Plane> region) {
  Stretch stretch;
  for (std::size_t i = 0; i < region.size(); ++i)
    if (!stretch.cut(region[i].distance(origin), dot(region[i].normal, direction), int(i))) return {};
  return RegionHit{stretch.entry, stretch.exit, stretch.face < 0 ? Vec3{} : region[stretch.face].normal};
}

std::optional<RegionHit> ray_turned_box(const Vec3& origin, const Vec3& direction, const Vec3& size,
                                        const Transform& pose) {
  const Basis inverse = glm::inverse(pose.basis);
  const Vec3 from = inverse * (origin - pose.origin), rate = inverse * direction;
  Stretch stretch;
  for (int axis = 0; axis < 3; ++axis) {
    const double half = size[axis] * 0.5;
    if (!stretch.cut(from[axis] - half, rate[axis], axis)) return {};
    if (!stretch.cut(-from[axis] - half, -rate[axis], axis + 3)) return {};
  }
  if (stretch.face < 0) return RegionHit{stretch.entry, stretch.exit, Vec3{}};
  const int axis = stretch.face % 3;
  const Vec3 outward{inverse[0][axis], inverse[1][axis], inverse[2][axis]};
  return RegionHit{stretch.entry, stretch.exit, normalized(stretch.face < 3 ? outward : -outward)};
}

Vec2 nearest_on_segment(const Vec2& point, const Vec2& a, const Vec2& b) {
  const Vec2 way = b - a;
  const double size = dot(way, way);
  return size > 0 ? a + way * clamp(dot(point - a, way) / size, 0, 1) : a;
}

Vec3 nearest_on_segment(const Vec3& point, const Vec3& a, const Vec3& b) {
  const Vec3 way = b - a;
  const double size = dot(way, way);
  return size > 0 ? a + way * clamp(dot(point - a, way) / size, 0, 1) : a;
}

Vec3 barycentric(const Vec3& point, const Vec3& a, const Vec3& b, const Vec3& c) {
  const Vec3 normal = cross(b - a, c - a);
  const double size = dot(normal, normal);
  if (size == 0) return {1, 0, 0};
  const double of_b = dot(cross(point - a, c - a), normal) / size;
  const double of_c = dot(cross(b - a, point - a), normal) / size;
  return {1 - of_b - of_c, of_b, of_c};
}

}  // namespace tess
