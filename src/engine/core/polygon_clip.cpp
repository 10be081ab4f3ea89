// Union, intersection and offset, done by Clipper on whole numbers.

#include <algorithm>
#include <polyclipping/clipper.hpp>

#include "engine/core/geometry.hpp"
#include "engine/core/polygon.hpp"

namespace tess {

namespace {

using ClipperLib::IntPoint;
using ClipperLib::Path;
using ClipperLib::Paths;

constexpr double STEPS_PER_METRE = 1e7;
// Corners and edges this near each other (grid steps) are one and the same: it is
// as far as rounding can part them.
constexpr double SAME_PLACE = 1.5;
// Outlines no wider than this (m) are the cracks and overlaps that rounding leaves.
constexpr double SLIVER = 2e-7;

bool before(const IntPoint& a, const IntPoint& b) {
  return a.X != b.X ? a.X < b.X : a.Y < b.Y;
}

Vec2 plain(const IntPoint& point) {
  return {double(point.X), double(point.Y)};
}

// Carries polygons to the grid and back. A corner of the result that was a
// corner of the input comes back with exactly the coordinates it had.
class Grid {
 public:
  Path to_grid(std::span<const Vec2> polygon) {
    Path path;
    path.reserve(polygon.size());
    for (const Vec2& point : polygon) {
      if (!finite(point)) return {};
      path.emplace_back(std::llround(point.x * STEPS_PER_METRE), std::llround(point.y * STEPS_PER_METRE));
      known_.emplace_back(path.back(), point);
    }
    return path;
  }

  std::vector<Polygon> from_grid(const Paths& paths) {
    std::ranges::stable_sort(known_, before, &Known::first);
    std::vector<Polygon> polygons;
    for (const Path& path : paths) {
      Polygon polygon;
      polygon.reserve(path.size());
      for (const IntPoint& point : path) polygon.push_back(source(point));
      if (!is_sliver(polygon)) polygons.push_back(std::move(polygon));
    }
    return polygons;
  }

 private:
  using Known = std::pair<IntPoint, Vec2>;

  Vec2 source(const IntPoint& point) const {
    const auto at = std::ranges::lower_bound(known_, point, before, &Known::first);
    return at != known_.end() && at->first == point ? at->second : plain(point) / STEPS_PER_METRE;
  }

  static bool is_sliver(const Polygon& polygon) {
    double way = 0;
    for (std::size_t i = 0; i < polygon.size(); ++i)
      way += distance(polygon[i], polygon[(i + 1) % polygon.size()]);
    return std::abs(signed_area(polygon)) <= SLIVER * way / 2;
  }

  std::vector<Known> known_;
};

// Moves the corners of `path` onto those of `other` that they coincide with.
void join_corners(Path& path, const Path& other) {
  for (IntPoint& point : path) {
    for (const IntPoint& target : other) {
      if (std::abs(point.X - target.X) <= 1 && std::abs(point.Y - target.Y) <= 1) {
        point = target;
        break;
      }
    }
  }
}

// Gives `path` a corner wherever one of `other` lies on its edges, so that a
// common border runs through the same corners in both.
Path with_corners_of(const Path& other, const Path& path) {
  Path joined;
  std::vector<std::pair<double, IntPoint>> between;
  for (std::size_t i = 0; i < path.size(); ++i) {
    const Vec2 a = plain(path[i]), b = plain(path[(i + 1) % path.size()]);
    const Rect reach = Rect{glm::min(a, b), glm::max(a, b)}.grown(SAME_PLACE);
    joined.push_back(path[i]);
    between.clear();
    for (const IntPoint& corner : other) {
      const Vec2 point = plain(corner);
      if (point == a || point == b || !reach.contains(point)) continue;
      if (distance(nearest_on_segment(point, a, b), point) > SAME_PLACE) continue;
      between.emplace_back(dot(point - a, b - a), corner);
    }
    std::ranges::sort(between, {}, &std::pair<double, IntPoint>::first);
    for (const auto& [way, corner] : between) joined.push_back(corner);
  }
  return joined;
}

std::vector<Polygon> combine(std::span<const Polygon> a, std::span<const Vec2> b, ClipperLib::ClipType how) {
  Grid grid;
  ClipperLib::Clipper clipper;
  Path second = grid.to_grid(b);
  std::vector<Path> firsts;
  for (const Polygon& outline : a) {
    firsts.push_back(grid.to_grid(outline));
    join_corners(second, firsts.back());
  }
  for (const Path& first : firsts) {
    clipper.AddPath(with_corners_of(second, first), ClipperLib::ptSubject, true);
    second = with_corners_of(first, second);
  }
  clipper.AddPath(second, ClipperLib::ptClip, true);

  Paths result;
  const ClipperLib::PolyFillType inside = a.size() > 1 ? ClipperLib::pftEvenOdd : ClipperLib::pftNonZero;
  clipper.Execute(how, result, inside, ClipperLib::pftNonZero);
  return grid.from_grid(result);
}

std::vector<Polygon> combine(std::span<const Vec2> a, std::span<const Vec2> b, ClipperLib::ClipType how) {
  const Polygon first(a.begin(), a.end());
  return combine({&first, 1}, b, how);
}

}  // namespace

std::vector<Polygon> unite(std::span<const Vec2> a, std::span<const Vec2> b) {
  return combine(a, b, ClipperLib::ctUnion);
}
std::vector<Polygon> intersect(std::span<const Vec2> a, std::span<const Vec2> b) {
  return combine(a, b, ClipperLib::ctIntersection);
}
std::vector<Polygon> intersect(std::span<const Polygon> outlines, std::span<const Vec2> b) {
  return combine(outlines, b, ClipperLib::ctIntersection);
}

std::vector<Polygon> offset(std::span<const Vec2> polygon, double distance) {
  constexpr double LONGEST_MITRE = 10;  // times the distance; sharper corners are cut square
  Grid grid;
  ClipperLib::ClipperOffset clipper(LONGEST_MITRE);
  clipper.AddPath(grid.to_grid(polygon), ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
  Paths result;
  clipper.Execute(result, distance * STEPS_PER_METRE);
  return grid.from_grid(result);
}

}  // namespace tess
