#pragma once

// Boxes (axis-aligned: AABB), planes, rays and polygons in space.

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

// ---- Boxes

struct Box {
  Vec3 low{INF}, high{-INF};  // starts empty

  static Box around(const Vec3& center, const Vec3& size) {
    return {center - size * 0.5, center + size * 0.5};
  }
  static Box of(std::span<const Vec3> points);

  bool operator==(const Box&) const = default;
  bool empty() const { return low.x > high.x || low.y > high.y || low.z > high.z; }
  bool has_volume() const { return low.x < high.x && low.y < high.y && low.z < high.z; }
  Vec3 size() const { return empty() ? Vec3{} : high - low; }
  Vec3 center() const { return (low + high) * 0.5; }
  void add(const Vec3& point) {
    low = glm::min(low, point);
    high = glm::max(high, point);
  }
  void add(const Box& box);
  Box grown(double margin) const;
  Box intersection(const Box& other) const;  // empty when apart
  std::array<Vec3, 8> corners() const;
  std::array<std::array<Vec3, 2>, 12> edges() const;
  Vec3 support(const Vec3& normal) const;  // the corner farthest along the normal
  bool contains(const Vec3& point) const;  // the surface counts
  Vec3 clamped(const Vec3& point) const;
  double distance(const Vec3& point) const;  // 0 inside
  bool touches(const Box& other) const;      // a common face is enough
  bool overlaps(const Box& other) const;     // a common volume is needed
  // Share of the way 0 … 1; 0 from inside.
  std::optional<double> entry(const Vec3& from, const Vec3& to) const;
};

Box transformed(const Box& box, const Transform& pose);  // the box that encloses the turned one

struct Rect {
  Vec2 low{INF}, high{-INF};

  static Rect at(const Vec2& corner, const Vec2& size) { return {corner, corner + size}; }
  static Rect of(std::span<const Vec2> points);

  bool operator==(const Rect&) const = default;
  bool empty() const { return low.x > high.x || low.y > high.y; }
  Vec2 size() const { return empty() ? Vec2{} : high - low; }
  Vec2 center() const { return (low + high) * 0.5; }
  void add(const Vec2& point);
  void add(const Rect& other);
  Rect moved(const Vec2& by) const { return {low + by, high + by}; }
  Rect grown(double margin) const;
  Rect intersection(const Rect& other) const;
  bool contains(const Vec2& point) const;  // low edges belong to it, high edges do not
  Vec2 clamped(const Vec2& point) const;
  bool touches(const Rect& other) const;    // a common edge is enough
  bool overlaps(const Rect& other) const {  // a common area is needed
    return low.x < other.high.x && other.low.x < high.x && low.y < other.high.y && other.low.y < high.y;
  }
};

// ---- Planes and convex regions

// The points on it have n·p = d; n·p − d is the signed distance, inside ≤ 0.
struct Plane {
  Vec3 normal{0, 1, 0};
  double d = 0;

  static Plane through(const Vec3& point, const Vec3& unit_normal) {
    return {unit_normal, dot(unit_normal, point)};
  }
  static Plane through(const Vec3& a, const Vec3& b, const Vec3& c);  // counter-clockwise seen from outside

  bool operator==(const Plane&) const = default;
  double distance(const Vec3& point) const { return dot(normal, point) - d; }
  Vec3 project(const Vec3& point) const { return point - normal * distance(point); }
  Plane flipped() const { return {-normal, -d}; }
};

bool about_equal(const Plane& a, const Plane& b);
Plane transformed(const Plane& plane, const Transform& pose);
std::optional<Vec3> meeting_point(const Plane& a, const Plane& b, const Plane& c);
bool inside(std::span<const Plane> region, const Vec3& point, double margin = 0);
// The wall of a convex region that lies in one of its planes, counter-clockwise seen from
// outside; empty when it has none there.
std::vector<Vec3> wall_of(std::span<const Plane> region, const Plane& plane);

// ---- Rays and segments: a ray's direction need not have unit length, and the
//      answer is the distance in multiples of it; none when it misses.

std::optional<double> ray_triangle(const Vec3& origin, const Vec3& direction, const Vec3& a, const Vec3& b,
                                   const Vec3& c);  // either side

struct RegionHit {
  double entry = 0, exit = 0;  // entry is negative when the ray starts inside
  Vec3 normal;                 // of the face entered
};
std::optional<RegionHit> ray_region(const Vec3& origin, const Vec3& direction, std::span<const Plane> region);
std::optional<RegionHit> ray_turned_box(const Vec3& origin, const Vec3& direction, const Vec3& size,
                                        const Transform& pose);

Vec2 nearest_on_segment(const Vec2& point, const Vec2& a, const Vec2& b);
Vec3 nearest_on_segment(const Vec3& point, const Vec3& a, const Vec3& b);
Vec3 barycentric(const Vec3& point, const Vec3& a, const Vec3& b, const Vec3& c);

// ---- Polygons in space

// The part of a polygon with distance ≤ 0, in the same winding; empty when no area
// is left. Points within the tolerance of the plane stay as they are, and points
// that near each other become one. A concave polygon that falls apart stays one
// loop, its parts joined along the plane. An edge is cut at the same point whichever
// way it runs and whichever side is kept.
std::vector<Vec3> clip(std::span<const Vec3> polygon, const Plane& plane, double tolerance);
// The same cut decided in x and y only, with z carried along.
std::vector<Vec3> clip_flat(std::span<const Vec3> polygon, const Vec2& normal, double d, double tolerance);

Vec3 area_vector(std::span<const Vec3> polygon);  // half the sum of cross products; its length is the area

// Volume of a closed triangle list, positive when it winds counter-clockwise
// seen from outside, and the volume's first moment.
struct Moments {
  Vec3 first{0.0};
  double volume = 0;
  Vec3 center() const { return volume == 0 ? Vec3{} : first / volume; }
};
Moments moments(std::span<const Vec3> triangles);

// The hull's triangles, counter-clockwise from outside. Points in one plane give
// a sheet with two sides, points on one line nothing.
std::vector<Vec3> convex_hull(std::span<const Vec3> points);

// Lists for drawing wind the other way round than closed lists for volumes.
std::vector<Vec3> reversed_winding(std::span<const Vec3> triangles);

std::optional<Vec3> solve(const Basis& matrix, const Vec3& right_side);  // none when singular

}  // namespace tess
