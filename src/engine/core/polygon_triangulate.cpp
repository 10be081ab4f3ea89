#include <algorithm>
#include <numeric>

#include "engine/core/geometry.hpp"
#include "engine/core/polygon.hpp"

namespace tess {

namespace {

// Cuts one ear after the other off the outline. An outline may touch itself, as
// one does that a cut has left in two parts joined by a seam, but not cross itself.
class Ears {
 public:
  explicit Ears(std::span<const Vec2> polygon) : points_(polygon) {
    const Vec2 size = Rect::of(polygon).size();
    const double extent = std::max(size.x, size.y);
    flat_ = extent * extent * 1e-13;
    near_ = extent * 1e-9;
    const double area = signed_area(polygon);
    valid_ = std::isfinite(area) && std::abs(area) > flat_ && !crosses_itself();
    sense_ = area < 0 ? -1 : 1;
  }

  std::vector<std::array<int, 3>> cut() {
    if (!valid_) return {};
    left_.resize(points_.size());
    std::iota(left_.begin(), left_.end(), 0);
    triangles_.reserve(points_.size() - 2);
    for (int i = 0; i < int(left_.size());) {
      if (is_spike(i)) {
        drop(i);
        i = 0;
      } else {
        ++i;
      }
    }
    int at = 0, tried = 0;
    while (left_.size() > 2) {
      const int count = int(left_.size());
      if (tried == count) {
        if (!drop_flat_corner()) return {};
        at = tried = 0;
      } else if (is_ear(at)) {
        triangles_.push_back({corner(at - 1), corner(at), corner(at + 1)});
        drop(at);
        // Going on past the next corner spreads the triangles instead of fanning them.
        at = (at + 1) % int(left_.size());
        tried = 0;
      } else {
        at = (at + 1) % count;
        ++tried;
      }
    }
    return std::move(triangles_);
  }

 private:
  int corner(int at) const {
    const int count = int(left_.size());
    return left_[(at + count) % count];
  }

  // Twice the area, positive where the outline turns to its own inner side.
  double turn(int a, int b, int c) const {
    return sense_ * cross(points_[b] - points_[a], points_[c] - points_[a]);
  }

  // Where a seam ends the outline turns back on itself.
  bool is_spike(int at) const {
    const int a = corner(at - 1), b = corner(at), c = corner(at + 1);
    return std::abs(turn(a, b, c)) <= flat_ && dot(points_[a] - points_[b], points_[c] - points_[b]) >= 0;
  }

  // Takes a corner away, and with it whatever seam that has opened into a spike.
  void drop(int at) {
    const int count = int(left_.size());
    at = (at + count) % count;
    left_.erase(left_.begin() + at);
    if (count <= 3) return;
    if (is_spike(at - 1))
      drop(at - 1);
    else if (is_spike(at))
      drop(at);
  }

  bool is_ear(int at) const {
    const int a = corner(at - 1), b = corner(at), c = corner(at + 1);
    if (turn(a, b, c) <= flat_) return false;
    const Vec2 low = glm::min(points_[a], glm::min(points_[b], points_[c]));
    const Vec2 high = glm::max(points_[a], glm::max(points_[b], points_[c]));
    for (int i = 0; i < int(left_.size()); ++i) {
      const int p = left_[i];
      if (p == a || p == b || p == c) continue;
      const Vec2& point = points_[p];
      if (point == points_[a] || point == points_[b] || point == points_[c]) {
        // Another part of the outline touches here: it must not run into the ear.
        if (cross_over(a, c, p, corner(i + 1)) || cross_over(a, c, corner(i - 1), p)) return false;
        continue;
      }
      if (point.x < low.x || point.y < low.y || point.x > high.x || point.y > high.y) continue;
      if (turn(a, b, p) >= -flat_ && turn(b, c, p) >= -flat_ && turn(c, a, p) >= -flat_) return false;
    }
    return true;
  }

  // Left over along seams: corners that span no area with their neighbours.
  bool drop_flat_corner() {
    for (int at = 0; at < int(left_.size()); ++at) {
      if (std::abs(turn(corner(at - 1), corner(at), corner(at + 1))) > flat_) continue;
      drop(at);
      return true;
    }
    return false;
  }

  // Whether two edges cross at a point clear of all their ends.
  bool cross_over(int a, int b, int c, int d) const {
    const Vec2 ab = points_[b] - points_[a], cd = points_[d] - points_[c];
    const double from_ab = near_ * length(ab), from_cd = near_ * length(cd);
    const double c_side = cross(ab, points_[c] - points_[a]), d_side = cross(ab, points_[d] - points_[a]);
    if (std::min(c_side, d_side) >= -from_ab || std::max(c_side, d_side) <= from_ab) return false;
    const double a_side = cross(cd, points_[a] - points_[c]), b_side = cross(cd, points_[b] - points_[c]);
    return std::min(a_side, b_side) < -from_cd && std::max(a_side, b_side) > from_cd;
  }

  bool crosses_itself() const {
    const int count = int(points_.size());
    if (count < 4) return false;
    struct Edge {
      int from, to;
      Vec2 low, high;
    };
    std::vector<Edge> edges(count);
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      edges[i] = {i, next, glm::min(points_[i], points_[next]), glm::max(points_[i], points_[next])};
    }
    std::ranges::sort(edges, {}, [](const Edge& edge) { return edge.low.x; });
    for (int i = 0; i < count; ++i) {
      for (int j = i + 1; j < count && edges[j].low.x <= edges[i].high.x; ++j) {
        if (edges[j].low.y > edges[i].high.y || edges[j].high.y < edges[i].low.y) continue;
        if (cross_over(edges[i].from, edges[i].to, edges[j].from, edges[j].to)) return true;
      }
    }
    return false;
  }

  std::span<const Vec2> points_;
  double flat_ = 0;  // areas (m²) up to this count as none
  double near_ = 0;  // m
  double sense_ = 1;
  bool valid_ = false;
  std::vector<int> left_;  // the corners of what is not yet cut off
  std::vector<std::array<int, 3>> triangles_;
};

}  // namespace

std::vector<std::array<int, 3>> triangulate(std::span<const Vec2> polygon) {
  if (polygon.size() < 3) return {};
  return Ears(polygon).cut();
}

}  // namespace tess
