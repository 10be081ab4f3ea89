// Polygons in space: frames, triangles, cuts.

#include <algorithm>

#include "kernels/armor.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::Free {

// Gives the zero vector, exactly, when the area vector is no longer than NO_AREA. triangles(),
// fragments() and difference() compare with Vec3(0.0) to drop such polygons, so a caller must not
// take the result for a unit vector untested.
Vec3 normal(std::span<const Vec3> polygon) {
  constexpr double NO_AREA = 1e-12;  // m², above what rounding makes of points in a line
  const Vec3 area = area_vector(polygon);
  const double size = length(area);
  return size > NO_AREA ? area / size : Vec3(0.0);
}

// The mean of the corners, not the center of the area: corners crowded on one side pull it there.
// No points give the origin.
Vec3 center(std::span<const Vec3> points) {
  Vec3 sum{0.0};
  for (const Vec3& point : points) sum += point;
  return points.empty() ? sum : sum / double(points.size());
}

// The normal must have unit length, as it becomes the third axis unchanged. A steep one, such as
// (0, 1, 0), is crossed with FORWARD, because its cross product with UP would vanish. The axes are
// right-handed, so a polygon that runs counterclockwise about the normal still does so after
// project().
Basis basis_for(const Vec3& normal) {
  const Vec3 reference = std::abs(normal.y) > 0.75 ? FORWARD : UP;
  const Vec3 x = normalized(cross(reference, normal));
  return {x, cross(normal, x), normal};
}

Polygon project(std::span<const Vec3> points, const Vec3& origin, const Basis& basis) {
  Polygon flat;
  flat.reserve(points.size());
  for (const Vec3& point : points)
    flat.emplace_back(dot(point - origin, basis[0]), dot(point - origin, basis[1]));
  return flat;
}

// Undoes project() for points that lay in the plane through the origin. A height above that plane
// was dropped there and doesn't come back.
std::vector<Vec3> lift(std::span<const Vec2> points, const Vec3& origin, const Basis& basis) {
  std::vector<Vec3> lifted;
  lifted.reserve(points.size());
  for (const Vec2& point : points) lifted.push_back(origin + basis[0] * point.x + basis[1] * point.y);
  return lifted;
}

namespace {

// The triangles of a polygon that isn't flat. Every valley between two of them is turned
// into a ridge, as far as the outline allows: the surface then hangs on the polygon's shape
// alone, and plates on both sides of a vehicle, whose corners run opposite ways, fold alike.
class Relief {
 public:
  // The triangles must all run the same way round. Then each way a to b belongs to one triangle at
  // most, and the way back, b to a, to its neighbour; -1 stands for no triangle.
  Relief(std::span<const Vec3> points, const Vec3& facing, std::vector<std::array<int, 3>> triangles)
      : points_(points),
        facing_(facing),
        triangles_(std::move(triangles)),
        left_of_(points.size() * points.size(), -1) {
    for (int i = 0; i < std::ssize(triangles_); ++i) set(i, triangles_[i]);
  }

  // Can be called once, since it hands the triangles away. The loop ends because each swap lifts
  // the surface by more than EPS somewhere and none lowers it.
  std::vector<std::array<int, 3>> raised() {
    while (!open_.empty()) {
      const auto [from, to] = open_.back();
      open_.pop_back();
      raise(from, to);
    }
    return std::move(triangles_);
  }

 private:
  int& left_of(int from, int to) { return left_of_[from * points_.size() + to]; }

  // Queues all three sides again, as a swap can turn a neighbouring edge into a valley. Triangle
  // {0, 1, 2} at index 4 puts 4 at the ways 0 to 1, 1 to 2 and 2 to 0.
  void set(int index, const std::array<int, 3>& triangle) {
    triangles_[index] = triangle;
    for (int i = 0; i < 3; ++i) {
      left_of(triangle[i], triangle[(i + 1) % 3]) = index;
      open_.emplace_back(triangle[i], triangle[(i + 1) % 3]);
    }
  }

  int opposite(int triangle, int a, int b) const {
    const auto& [i, j, k] = triangles_[triangle];
    return i != a && i != b ? i : j != a && j != b ? j : k;
  }

  // Whether a triangle faces outward and is more than a sliver.
  bool stands(int a, int b, int c) const {
    const Vec3 ab = points_[b] - points_[a], bc = points_[c] - points_[b], ca = points_[a] - points_[c];
    const double longest = std::sqrt(std::max({length_squared(ab), length_squared(bc), length_squared(ca)}));
    // The product is twice the area as seen along the facing. Divided by the longest side it is
    // the height over that side, so EPS is a least height and doesn't depend on the triangle's
    // size.
    return dot(cross(ab, bc), facing_) > EPS * longest;
  }

  void raise(int a, int b) {
    const int left = left_of(a, b), right = left_of(b, a);
    if (left < 0 || right < 0) return;  // an edge of the polygon
    const int c = opposite(left, a, b), d = opposite(right, a, b);
    // A corner d above the plane of a, b, c means that the edge a-b lies in a valley. The other
    // diagonal, c-d, then runs above it, and both new triangles must still face outward, or the
    // surface would fold over.
    const Plane slope = Plane::through(points_[a], normal(std::array{points_[a], points_[b], points_[c]}));
    if (slope.distance(points_[d]) <= EPS || !stands(a, d, c) || !stands(d, b, c)) return;
    // Neither new triangle has the side a-b, so set() won't overwrite these entries. Left
    // standing, they would lead a way still waiting in open_ to the wrong triangles.
    left_of(a, b) = left_of(b, a) = -1;
    set(left, {a, d, c});
    set(right, {d, b, c});
  }

  std::span<const Vec3> points_;
  Vec3 facing_;
  std::vector<std::array<int, 3>> triangles_;
  std::vector<int> left_of_;  // the triangle on the left of each way between two corners
  // Ways still to be tested. Some may have been swapped away meanwhile; raise() finds -1 for them
  // and returns.
  std::vector<std::pair<int, int>> open_;
};

bool is_flat(std::span<const Vec3> polygon, const Vec3& facing) {
  constexpr double FLAT = 0.0002;  // m
  return std::ranges::all_of(
      polygon, [&](const Vec3& point) { return std::abs(dot(point - polygon[0], facing)) <= FLAT; });
}

bool is_convex(std::span<const Vec3> polygon, const Vec3& facing) {
  // Slightly below zero, so that corners in a straight line pass despite rounding.
  constexpr double STRAIGHT = -1e-8;  // m²
  const std::size_t count = polygon.size();
  for (std::size_t i = 0; i < count; ++i) {
    const Vec3 &a = polygon[i], &b = polygon[(i + 1) % count], &c = polygon[(i + 2) % count];
    if (dot(cross(b - a, c - b), facing) < STRAIGHT) return false;
  }
  return true;
}

}  // namespace

bool is_flat(std::span<const Vec3> polygon) {
  return is_flat(polygon, normal(polygon));
}

std::vector<std::array<int, 3>> triangles(std::span<const Vec3> polygon) {
  const Vec3 facing = normal(polygon);
  if (facing == Vec3(0.0)) return {};
  if (polygon.size() == 3) return {{0, 1, 2}};
  // project() keeps the order of the corners, so the indices cut in the plane hold for the polygon
  // in space too.
  std::vector<std::array<int, 3>> cut = triangulate(project(polygon, polygon[0], basis_for(facing)));
  return is_flat(polygon, facing) ? cut : Relief(polygon, facing, std::move(cut)).raised();
}

std::vector<std::vector<Vec3>> fragments(std::span<const Vec3> polygon) {
  const Vec3 facing = normal(polygon);
  if (facing == Vec3(0.0)) return {};
  if (is_flat(polygon, facing) && is_convex(polygon, facing)) return {{polygon.begin(), polygon.end()}};

  std::vector<std::vector<Vec3>> pieces;
  for (const auto& [a, b, c] : triangles(polygon)) {
    std::vector<Vec3> piece{polygon[a], polygon[b], polygon[c]};
    const Vec3 own = normal(piece);
    if (own == Vec3(0.0)) continue;
    // On a polygon that isn't flat a triangle can face against the whole; swapping two corners
    // makes all pieces run the same way.
    if (dot(own, facing) < 0) std::swap(piece[1], piece[2]);
    pieces.push_back(std::move(piece));
  }
  return pieces;
}

std::vector<Vec3> clip(std::span<const Vec3> polygon, const Plane& plane) {
  return Kernels::clip_armor_polygon(polygon, plane);
}

// The cross product points outward where the outline runs counterclockwise about the axis; for the
// other way round, sense turns it. The prism has no end planes.
std::vector<Plane> prism_planes(std::span<const Vec3> outline, const Vec3& axis) {
  const double sense = dot(normal(outline), axis) < 0 ? -1 : 1;
  std::vector<Plane> planes;
  planes.reserve(outline.size());
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const Vec3 edge = outline[(i + 1) % outline.size()] - outline[i];
    planes.push_back(Plane::through(outline[i], normalized(cross(edge, axis)) * sense));
  }
  return planes;
}

// Splits a polygon by a convex body whose planes face outward. Each plane cuts a strip off what
// the planes before it left, so the strips don't overlap; a hole in the middle of a square gives
// four.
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
    // The polygon lies wholly beyond this plane, so nothing is inside the body. Strips cut so far
    // are dropped and the polygon comes back in one piece.
    if (nearest >= -EPS) return untouched();
    std::vector<Vec3> strip = clip(cut.inside, plane.flipped());
    if (normal(strip) != Vec3(0.0)) cut.strips.push_back(std::move(strip));
    cut.inside = clip(cut.inside, plane);
    if (cut.inside.size() < 3) return untouched();
  }
  return cut;
}

// For convex polygons that run counterclockwise about the normal. Height above the plane has no
// effect.
bool on_polygon(std::span<const Vec3> polygon, const Vec3& normal, const Vec3& point, double tolerance) {
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const Vec3 edge = polygon[(i + 1) % polygon.size()] - polygon[i];
    const double across = dot(cross(edge, point - polygon[i]), normal);
    // across is the distance from the edge's line times the edge's length; comparing squares saves
    // the root. A point 0.001 m outside a 2 m edge gives 0.000004, against 0.000016 for a
    // tolerance of 0.002 m, and counts as on the polygon.
    if (across < 0 && across * across > tolerance * tolerance * length_squared(edge)) return false;
  }
  return true;
}

Vec3 blended(std::span<const Vec3> triangle, std::span<const Vec3> values, const Vec3& point) {
  const Vec3 share = barycentric(point, triangle[0], triangle[1], triangle[2]);
  return values[0] * share.x + values[1] * share.y + values[2] * share.z;
}

}  // namespace tess::Free
