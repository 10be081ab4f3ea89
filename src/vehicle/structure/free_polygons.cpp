// Polygons in space: frames, triangles, cuts.

#include <algorithm>

#include "kernels/armor.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::Free {

Vec3 normal(std::span<const Vec3> polygon) {
  constexpr double NO_AREA = 1e-12;  // m², above what rounding makes of points in a line
  const Vec3 area = area_vector(polygon);
  const double size = length(area);
  return size > NO_AREA ? area / size : Vec3(0.0);
}

Vec3 center(std::span<const Vec3> points) {
  Vec3 sum{0.0};
  for (const Vec3& point : points) sum += point;
  return points.empty() ? sum : sum / static_cast<double>(points.size());
}

Basis basis_for(const Vec3& normal) {
  const Vec3 reference = std::abs(normal.y) > 0.75 ? FORWARD : UP;
  const Vec3 x = normalized(cross(reference, normal));
  return {x, cross(normal, x), normal};
}

Polygon project(std::span<const Vec3> points, const Vec3& origin, const Basis& basis) {
  Polygon flat;
  flat.reserve(points.size());
  for (const Vec3& point : points) {
    flat.emplace_back(dot(point - origin, basis[0]), dot(point - origin, basis[1]));
  }
  return flat;
}

std::vector<Vec3> lift(std::span<const Vec2> points, const Vec3& origin, const Basis& basis) {
  std::vector<Vec3> lifted;
  lifted.reserve(points.size());
  for (const Vec2& point : points) lifted.push_back(origin + basis[0] * point.x + basis[1] * point.y);
  return lifted;
}

std::vector<std::array<int, 3>> triangles(std::span<const Vec3> polygon) {
  const Vec3 facing = normal(polygon);
  if (facing == Vec3(0.0)) return {};
  if (polygon.size() == 3) return {{0, 1, 2}};
  return triangulate(project(polygon, polygon[0], basis_for(facing)));
}

namespace {

bool flat_and_convex(std::span<const Vec3> polygon, const Vec3& facing) {
  constexpr double FLAT = 0.0002, STRAIGHT = -1e-8;  // m, m²
  const size_t count = polygon.size();
  for (size_t i = 0; i < count; ++i) {
    const Vec3 &a = polygon[i], &b = polygon[(i + 1) % count], &c = polygon[(i + 2) % count];
    if (std::abs(dot(a - polygon[0], facing)) > FLAT) return false;
    if (dot(cross(b - a, c - b), facing) < STRAIGHT) return false;
  }
  return true;
}

}  // namespace

std::vector<std::vector<Vec3>> fragments(std::span<const Vec3> polygon) {
  const Vec3 facing = normal(polygon);
  if (facing == Vec3(0.0)) return {};
  if (flat_and_convex(polygon, facing)) return {{polygon.begin(), polygon.end()}};

  std::vector<std::vector<Vec3>> pieces;
  for (const auto& [a, b, c] : triangles(polygon)) {
    std::vector<Vec3> piece{polygon[a], polygon[b], polygon[c]};
    const Vec3 own = normal(piece);
    if (own == Vec3(0.0)) continue;
    if (dot(own, facing) < 0) std::swap(piece[1], piece[2]);
    pieces.push_back(std::move(piece));
  }
  return pieces;
}

std::vector<Vec3> clip(std::span<const Vec3> polygon, const Plane& plane) {
  return Kernels::clip_armor_polygon(polygon, plane);
}

std::vector<Plane> prism_planes(std::span<const Vec3> outline, const Vec3& axis) {
  const double sense = dot(normal(outline), axis) < 0 ? -1 : 1;
  std::vector<Plane> planes;
  planes.reserve(outline.size());
  for (size_t i = 0; i < outline.size(); ++i) {
    const Vec3 edge = outline[(i + 1) % outline.size()] - outline[i];
    planes.push_back(Plane::through(outline[i], normalized(cross(edge, axis)) * sense));
  }
  return planes;
}

Difference difference(std::span<const Vec3> polygon, std::span<const Plane> planes) {
  Difference cut{.inside = {polygon.begin(), polygon.end()}};
  const auto untouched = [&] { return Difference{.strips = {{polygon.begin(), polygon.end()}}}; };
  for (const Plane& plane : planes) {
    double nearest = INF, farthest = -INF;
    for (const Vec3& point : cut.inside) {
      const double distance = plane.distance(point);
      nearest = std::min(nearest, distance);
      farthest = std::max(farthest, distance);
    }
    if (farthest <= EPS) continue;
    if (nearest >= -EPS) return untouched();
    std::vector<Vec3> strip = clip(cut.inside, plane.flipped());
    if (normal(strip) != Vec3(0.0)) cut.strips.push_back(std::move(strip));
    cut.inside = clip(cut.inside, plane);
    if (cut.inside.size() < 3) return untouched();
  }
  return cut;
}

bool on_polygon(std::span<const Vec3> polygon, const Vec3& normal, const Vec3& point, double tolerance) {
  for (size_t i = 0; i < polygon.size(); ++i) {
    const Vec3 edge = polygon[(i + 1) % polygon.size()] - polygon[i];
    const double across = dot(cross(edge, point - polygon[i]), normal);
    if (across < 0 && across * across > tolerance * tolerance * length_squared(edge)) return false;
  }
  return true;
}

}  // namespace tess::Free
