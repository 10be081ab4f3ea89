/*
 * Works on outlines given as lists of corners, and on segments and curves in support of them. The
 * last corner joins the first without being repeated; closed adds the repeat where it is wanted.
 * Counter-clockwise order counts as positive, and convex_hull and ellipse with positive radii
 * produce it.
 */
#include "engine/core/polygon.hpp"

#include <algorithm>

#include "engine/core/geometry.hpp"

namespace tess {

double signed_area(std::span<const Vec2> polygon) {
  double sum = 0;
  // Adds a fan of triangles from the first corner. The unit square gives 1 + 1, halved to 1. Fewer
  // than three corners give 0.
  for (std::size_t i = 2; i < polygon.size(); ++i)
    sum += cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
  return sum / 2;
}

Polygon convex_hull(std::span<const Vec2> points) {
  Polygon sorted(points.begin(), points.end());
  std::ranges::sort(sorted, [](const Vec2& a, const Vec2& b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
  // Removing duplicates relies on the sort having put equal points side by side.
  sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
  if (sorted.size() < 3) return sorted;

  Polygon hull;
  const auto grow = [&](const Vec2& point, std::size_t fixed) {
    // Pops corners that don't turn left, which also drops points on a straight edge. The fixed
    // count protects corners that are already settled.
    while (hull.size() > fixed && cross(hull.back() - hull[hull.size() - 2], point - hull.back()) <= 0)
      hull.pop_back();
    hull.push_back(point);
  };
  for (const Vec2& point : sorted) grow(point, 1);  // along the bottom
  const std::size_t bottom = hull.size();
  // Starts at the last point but one, as the rightmost is already in the hull, and ends by adding
  // the leftmost again; the pop below removes that repeat.
  for (std::size_t i = sorted.size() - 1; i-- > 0;) grow(sorted[i], bottom);  // and back on top
  hull.pop_back();
  return hull;
}

Polygon closed(Polygon polygon) {
  if (!polygon.empty()) polygon.push_back(polygon.front());
  return polygon;
}

Polygon ellipse(const Vec2& radii, int corners, const Vec2& center) {
  Polygon points;
  for (int i = 0; i < corners; ++i) {
    const double angle = TAU * i / corners;
    points.push_back(center + radii * Vec2(std::cos(angle), std::sin(angle)));
  }
  return points;
}

Polygon mirrored(Polygon polygon) {
  for (Vec2& point : polygon) point.x = -point.x;
  // Flipping x reverses the winding, so the corners are reversed to restore it.
  std::ranges::reverse(polygon);
  return polygon;
}

bool contains(std::span<const Vec2> polygon, const Vec2& point) {
  bool inside = false;
  for (std::size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    const Vec2 &a = polygon[i], &b = polygon[j];
    // Counts edges crossed to the right of the point. A corner at the point's height counts as
    // below, so a shared corner isn't counted twice, and level edges never reach the division.
    if ((a.y > point.y) == (b.y > point.y)) continue;
    if (point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y)) inside = !inside;
  }
  return inside;
}

bool contains_rect(std::span<const Vec2> polygon, const Vec2& center, const Vec2& half) {
  constexpr std::array<Vec2, 4> CORNERS{{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}};
  // The corners settle it for a convex polygon, which contains everything between them.
  return std::ranges::all_of(CORNERS,
                             [&](const Vec2& corner) { return contains(polygon, center + half * corner); });
}

Vec2 nearest_on_outline(std::span<const Vec2> polygon, const Vec2& point) {
  // An empty outline returns this infinite point.
  Vec2 best{INF};
  double best_distance = INF;
  for (std::size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    const Vec2 candidate = nearest_on_segment(point, polygon[j], polygon[i]);
    const double away = length_squared(candidate - point);
    if (away >= best_distance) continue;
    best = candidate;
    best_distance = away;
  }
  return best;
}

bool segments_cross(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, Vec2* where) {
  const Vec2 ab = b - a, cd = d - c;
  const double turn = cross(ab, cd);
  // Parallel segments, even overlapping ones, and segments without length report no crossing, and
  // where stays untouched.
  if (turn == 0) return false;
  const double along_ab = cross(c - a, cd) / turn, along_cd = cross(c - a, ab) / turn;
  // Touching ends count. From (0, 0) to (2, 2) against (0, 2) to (2, 0), both shares are 0.5 and
  // the crossing is (1, 1).
  if (along_ab < 0 || along_ab > 1 || along_cd < 0 || along_cd > 1) return false;
  if (where) *where = a + ab * along_ab;
  return true;
}

namespace {
template <class Point>
Point curve(const Point& a, const Point& b, const Point& c, const Point& d, double t) {
  // Runs from b at t = 0 to c at t = 1. The slope at b is (c - a) / 2, so successive pieces that
  // share their points join smoothly.
  return (b * 2.0 + (c - a) * t + (a * 2.0 - b * 5.0 + c * 4.0 - d) * (t * t) +
          (b * 3.0 - a - c * 3.0 + d) * (t * t * t)) *
         0.5;
}
}  // namespace

Vec2 catmull_rom(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, double t) {
  return curve(a, b, c, d, t);
}
Vec3 catmull_rom(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d, double t) {
  return curve(a, b, c, d, t);
}

}  // namespace tess
