// The hull in space, grown point by point. Which side of a triangle a point lies
// on is decided on a fine grid of whole numbers, where the answer is exact: so
// repeated points, points on edges and whole faces in one plane need no care.

#include <algorithm>
#include <cstdint>
#include <set>

#include "engine/core/geometry.hpp"

namespace tess {

namespace {

// The grid has this many steps along the points' greatest extent: fine enough
// for a tenth of a micrometre on a vehicle, coarse enough for the products.
constexpr double STEPS = 1 << 26;

struct GridPoint {
  std::int64_t x, y, z;
  auto operator<=>(const GridPoint&) const = default;
  GridPoint operator-(const GridPoint& o) const { return {x - o.x, y - o.y, z - o.z}; }
};

GridPoint cross(const GridPoint& a, const GridPoint& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// The sign of a·b.
int side(const GridPoint& a, const GridPoint& b) {
  const auto sum = __int128(a.x) * b.x + __int128(a.y) * b.y + __int128(a.z) * b.z;
  return sum > 0 ? 1 : sum < 0 ? -1 : 0;
}

using Edge = std::array<int, 2>;

struct Face {
  std::array<int, 3> corner;
  GridPoint normal;
};

class Hull {
 public:
  explicit Hull(std::span<const Vec3> points) {
    const Box box = Box::of(points);
    const Vec3 size = box.size();
    const double extent = std::max({size.x, size.y, size.z});
    const double scale = extent > 0 ? STEPS / extent : 0;
    if (!finite(box.low) || !finite(size)) return;
    std::set<GridPoint> known;
    for (const Vec3& point : points) {
      const Vec3 place = (point - box.low) * scale;
      const GridPoint on_grid{std::llround(place.x), std::llround(place.y), std::llround(place.z)};
      if (!known.insert(on_grid).second) continue;
      source_.push_back(point);
      grid_.push_back(on_grid);
    }
  }

  std::vector<Vec3> triangles() {
    if (!start()) return {};
    for (int i = 0; i < int(grid_.size()); ++i) add(i);
    std::vector<Vec3> list;
    list.reserve(faces_.size() * 3);
    for (const Face& face : faces_)
      for (const int corner : face.corner) list.push_back(source_[corner]);
    return list;
  }

 private:
  // The first triangle, seen from both sides: a hull without thickness.
  bool start() {
    const int count = int(grid_.size());
    for (int i = 2; i < count; ++i) {
      const GridPoint normal = cross(grid_[1] - grid_[0], grid_[i] - grid_[0]);
      if (normal == GridPoint{0, 0, 0}) continue;
      faces_ = {make_face(0, 1, i), make_face(0, i, 1)};
      return true;
    }
    return false;
  }

  Face make_face(int a, int b, int c) const {
    return {{a, b, c}, cross(grid_[b] - grid_[a], grid_[c] - grid_[a])};
  }

  int height(const Face& face, int point) const {
    return side(face.normal, grid_[point] - grid_[face.corner[0]]);
  }

  void add(int point) {
    bool seen = false, flat = true;
    for (const Face& face : faces_) {
      const int above = height(face, point);
      seen |= above > 0;
      flat &= above == 0;
    }
    if (seen)
      replace([&](const Face& face) { return height(face, point) > 0; }, point);
    else if (flat)
      widen(point);
  }

  // A point in the plane of a hull that is still flat: seen across the edges
  // that it lies beyond, it takes their place on both sides of the sheet.
  void widen(int point) {
    const GridPoint up = faces_.front().normal;
    std::vector<Edge> rim;
    for (const Face& face : faces_) {
      if (side(face.normal, up) < 0) continue;
      for (int i = 0; i < 3; ++i) {
        const int a = face.corner[i], b = face.corner[(i + 1) % 3];
        if (outer_edge(a, b, up) && side(cross(grid_[b] - grid_[a], grid_[point] - grid_[a]), up) < 0)
          rim.push_back({a, b});
      }
    }
    for (const auto& [a, b] : rim) {
      faces_.push_back(make_face(b, a, point));
      faces_.push_back(make_face(a, b, point));
    }
  }

  bool outer_edge(int a, int b, const GridPoint& up) const {
    for (const Face& face : faces_) {
      if (side(face.normal, up) < 0) continue;
      for (int i = 0; i < 3; ++i)
        if (face.corner[i] == b && face.corner[(i + 1) % 3] == a) return false;
    }
    return true;
  }

  // Takes the faces away that the point sees and ties the rim of the gap to it.
  template <class Sees>
  void replace(Sees sees, int point) {
    std::vector<Edge> edges;
    for (const Face& face : faces_) {
      if (!sees(face)) continue;
      for (int i = 0; i < 3; ++i) edges.push_back({face.corner[i], face.corner[(i + 1) % 3]});
    }
    std::erase_if(faces_, sees);
    for (const auto& [a, b] : edges)
      if (std::ranges::find(edges, Edge{b, a}) == edges.end()) faces_.push_back(make_face(a, b, point));
  }

  std::vector<Vec3> source_;
  std::vector<GridPoint> grid_;
  std::vector<Face> faces_;
};

}  // namespace

std::vector<Vec3> convex_hull(std::span<const Vec3> points) {
  return Hull(points).triangles();
}

}  // namespace tess
