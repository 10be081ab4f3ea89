/*
 * Computes with boxes and rectangles along the axes, with planes, and with convex regions given as
 * lists of planes. Boxes and rectangles grow from points, and their tests for touching and
 * overlapping ask what is left of the intersection. A plane holds the points p with dot(normal, p)
 * = d, and a region holds the points that lie beyond none of its planes.
 */
#include "engine/core/geometry.hpp"

namespace tess {

namespace {
// Three planes whose normals span less than this have no common point worth having.
constexpr double FLAT_CORNER = 1e-9;
}  // namespace

// ---- Boxes

Box Box::of(std::span<const Vec3> points) {
  Box box;
  for (const Vec3& point : points) box.add(point);
  return box;
}

void Box::add(const Box& box) {
  // The bounds of an empty box enclose nothing and must not be mixed into low and high.
  if (box.empty()) return;
  low = glm::min(low, box.low);
  high = glm::max(high, box.high);
}

Box Box::grown(double margin) const {
  return {low - Vec3{margin}, high + Vec3{margin}};
}

Box Box::intersection(const Box& other) const {
  // For boxes that lie apart, low ends up above high on some axis. Callers have to ask empty()
  // before they use the bounds.
  return {glm::max(low, other.low), glm::min(high, other.high)};
}

// The bits of the index choose the side: 1 for x, 2 for y, 4 for z. Corner 5 is thus high x, low
// y, high z; edges() relies on this order.
std::array<Vec3, 8> Box::corners() const {
  std::array<Vec3, 8> all;
  for (int i = 0; i < 8; ++i)
    all[i] = {i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z};
  return all;
}

std::array<std::array<Vec3, 2>, 12> Box::edges() const {
  const std::array<Vec3, 8> all = corners();
  std::array<std::array<Vec3, 2>, 12> found;
  int count = 0;
  for (int axis = 1; axis <= 4; axis *= 2) {
    // An edge joins two corners that differ in one bit. Starting only where that bit is clear
    // finds each edge once: 4 for each of 3 axes, 12 in all.
    for (int i = 0; i < 8; ++i)
      if (!(i & axis)) found[count++] = {all[i], all[i | axis]};
  }
  return found;
}

// The corner that lies farthest along the normal. Where a component is 0 both sides are equally
// far, and high is taken.
Vec3 Box::support(const Vec3& normal) const {
  return {normal.x < 0 ? low.x : high.x, normal.y < 0 ? low.y : high.y, normal.z < 0 ? low.z : high.z};
}

bool Box::contains(const Vec3& p) const {
  return p.x >= low.x && p.x <= high.x && p.y >= low.y && p.y <= high.y && p.z >= low.z && p.z <= high.z;
}

Vec3 Box::clamped(const Vec3& point) const {
  return glm::min(glm::max(point, low), high);
}

double Box::distance(const Vec3& point) const {
  return length(point - clamped(point));
}

bool Box::touches(const Box& other) const {
  return !intersection(other).empty();
}

bool Box::overlaps(const Box& other) const {
  return intersection(other).has_volume();
}

// Gives the share of the way at which the segment enters the box, 0 if it starts inside. Each axis
// narrows the span between entry and exit: going from x = 0 to 10 past a box from 2 to 4 leaves
// 0.2 to 0.4. Once the span is empty, the box is missed.
std::optional<double> Box::entry(const Vec3& from, const Vec3& to) const {
  double entry = 0, exit = 1;
  for (int axis = 0; axis < 3; ++axis) {
    const double way = to[axis] - from[axis];
    const double to_low = low[axis] - from[axis], to_high = high[axis] - from[axis];
    // Without movement along this axis there is nothing to divide by; the start is either between
    // the two sides or the box is missed.
    if (way == 0) {
      if (to_low > 0 || to_high < 0) return {};
      continue;
    }
    entry = std::max(entry, (way > 0 ? to_low : to_high) / way);
    exit = std::min(exit, (way > 0 ? to_high : to_low) / way);
    if (entry > exit) return {};
  }
  return entry;
}

Box transformed(const Box& box, const Transform& pose) {
  if (box.empty()) return {};
  Box result{pose.origin, pose.origin};
  for (int axis = 0; axis < 3; ++axis) {
    // Each axis adds its smaller and larger contribution by itself, which gives the same bounds as
    // turning all eight corners and enclosing them.
    const Vec3 a = pose.basis[axis] * box.low[axis], b = pose.basis[axis] * box.high[axis];
    result.low += glm::min(a, b);
    result.high += glm::max(a, b);
  }
  return result;
}

Rect Rect::of(std::span<const Vec2> points) {
  Rect rect;
  for (const Vec2& point : points) rect.add(point);
  return rect;
}

void Rect::add(const Vec2& point) {
  low = glm::min(low, point);
  high = glm::max(high, point);
}

void Rect::add(const Rect& other) {
  if (other.empty()) return;
  low = glm::min(low, other.low);
  high = glm::max(high, other.high);
}

Rect Rect::grown(double margin) const {
  return {low - Vec2{margin}, high + Vec2{margin}};
}

Rect Rect::intersection(const Rect& other) const {
  return {glm::max(low, other.low), glm::min(high, other.high)};
}

// The high sides are left out, unlike in Box::contains(), so a point on the border of two
// adjoining rectangles belongs to only one.
bool Rect::contains(const Vec2& p) const {
  return p.x >= low.x && p.x < high.x && p.y >= low.y && p.y < high.y;
}

Vec2 Rect::clamped(const Vec2& point) const {
  return glm::min(glm::max(point, low), high);
}

bool Rect::touches(const Rect& other) const {
  return !intersection(other).empty();
}

// ---- Planes and convex regions

Plane Plane::through(const Vec3& a, const Vec3& b, const Vec3& c) {
  return through(a, normalized(cross(b - a, c - a)));
}

bool about_equal(const Plane& a, const Plane& b) {
  return about_equal(a.normal, b.normal) && about_equal(a.d, b.d);
}

Plane transformed(const Plane& plane, const Transform& pose) {
  // The inverse transpose keeps the normal perpendicular under uneven scaling too, but the basis
  // must be invertible. Doubling the plane x = 3 gives a normal of length 0.5, and dividing by
  // that makes d = 3 / 0.5 = 6.
  const Vec3 normal = glm::transpose(glm::inverse(pose.basis)) * plane.normal;
  const double size = length(normal);
  return {normal / size, (plane.d + dot(normal, pose.origin)) / size};
}

std::optional<Vec3> meeting_point(const Plane& a, const Plane& b, const Plane& c) {
  const Vec3 bc = cross(b.normal, c.normal);
  // The volume spanned by the three normals, which nears 0 when two planes are almost parallel or
  // all three run along one direction.
  const double spread = dot(a.normal, bc);
  if (!(std::abs(spread) >= FLAT_CORNER)) return {};  // nor where a plane has no direction
  return (bc * a.d + cross(c.normal, a.normal) * b.d + cross(a.normal, b.normal) * c.d) / spread;
}

bool inside(std::span<const Plane> region, const Vec3& point, double margin) {
  for (const Plane& plane : region)
    if (plane.distance(point) > margin) return false;
  return true;
}

// Starts with a square of 400 m around the plane's point nearest to the origin and cuts it with
// each other plane of the region. The plane itself may be in the list and is skipped.
std::vector<Vec3> wall_of(std::span<const Plane> region, const Plane& plane) {
  constexpr double REACH = 200, ON_PLANE = 1e-9;  // m; nothing that is built reaches as far
  // Crossing UP with a normal close to it would give almost no length to normalise, so RIGHT steps
  // in there.
  const Vec3 x = normalized(cross(std::abs(plane.normal.y) < 0.9 ? UP : RIGHT, plane.normal)) * REACH;
  const Vec3 y = cross(plane.normal, x), middle = plane.normal * plane.d;
  std::vector<Vec3> wall{middle - x - y, middle + x - y, middle + x + y, middle - x + y};
  for (const Plane& other : region)
    if (!about_equal(other, plane)) wall = clip(wall, other, ON_PLANE);
  return wall;
}

std::optional<Vec3> solve(const Basis& matrix, const Vec3& right_side) {
  const double determinant = glm::determinant(matrix);
  const double size = length(matrix[0]) * length(matrix[1]) * length(matrix[2]);
  // Measured against the lengths of the columns, so the scale of the matrix doesn't decide.
  // Written as a negation, the test also turns away NaN and a matrix of zeros.
  if (!(std::abs(determinant) > 1e-12 * size)) return {};
  // Cramer's rule: for each unknown the right side takes the place of that column in the
  // determinant.
  return Vec3{dot(right_side, cross(matrix[1], matrix[2])), dot(matrix[0], cross(right_side, matrix[2])),
              dot(matrix[0], cross(matrix[1], right_side))} /
         determinant;
}

}  // namespace tess
