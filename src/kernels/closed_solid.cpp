#include "kernels/closed_solid.hpp"

#include <algorithm>
#include <array>

namespace tess::Core {

namespace {

constexpr double ON_SURFACE = 1e-7;  // m

double distance_to_triangle(const Vec3& point, const Vec3& a, const Vec3& b, const Vec3& c) {
  const Vec3 weights = barycentric(point, a, b, c);
  if (weights.x >= 0 && weights.y >= 0 && weights.z >= 0) {
    return distance(point, a * weights.x + b * weights.y + c * weights.z);
  }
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
  triangles_.reserve(triangles.size() / 3);
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    triangles_.push_back({triangles[i], triangles[i + 1], triangles[i + 2]});
  }
  if (!triangles_.empty()) build(0, int(triangles_.size()));
}

int ClosedSolid::build(int begin, int end) {
  constexpr int LEAF = 4;
  const int at = int(nodes_.size());
  Box box;
  for (int i = begin; i < end; ++i) {
    for (const Vec3& corner : {triangles_[i].a, triangles_[i].b, triangles_[i].c}) box.add(corner);
  }
  nodes_.push_back({box.grown(ON_SURFACE), begin, end});
  if (end - begin <= LEAF) return at;
  const Vec3 size = box.size();
  const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
  const auto place = [&](const Triangle& t) { return t.a[axis] + t.b[axis] + t.c[axis]; };
  const int middle = (begin + end) / 2;
  std::ranges::nth_element(triangles_.begin() + begin, triangles_.begin() + middle, triangles_.begin() + end,
                           {}, place);
  build(begin, middle);
  const int second = build(middle, end);
  nodes_[at].second = second;
  return at;
}

template <class Test, class Visit>
bool ClosedSolid::any(int at, const Test& test, const Visit& visit) const {
  const Node& node = nodes_[at];
  if (!test(node.box)) return false;
  if (node.second) return any(at + 1, test, visit) || any(node.second, test, visit);
  return std::any_of(triangles_.begin() + node.begin, triangles_.begin() + node.end, visit);
}

bool ClosedSolid::contains(const Vec3& point) const {
  if (nodes_.empty() || !nodes_[0].box.contains(point)) return false;
  if (on_surface(point)) return true;

  // Ways out of the solid count more than ways in, whichever way the ray goes. This one
  // is steep and askew, so that it seldom meets an edge.
  constexpr Vec3 RAY{0.1371, 0.9878, 0.0739};
  const Vec3 end = point + RAY * (2 * length(nodes_[0].box.size()));
  int windings = 0;
  const bool unclear = any(
      0, [&](const Box& box) { return box.entry(point, end).has_value(); },
      [&](const Triangle& t) {
        const Crossing found = crossing(RAY, t.a - point, t.b - point, t.c - point);
        windings += (found == Crossing::ALONG) - (found == Crossing::AGAINST);
        return found == Crossing::UNCLEAR;
      });
  return unclear ? encloses(point) : windings != 0;
}

bool ClosedSolid::on_surface(const Vec3& point) const {
  return any(
      0, [&](const Box& box) { return box.contains(point); },
      [&](const Triangle& t) {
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
  for (const Triangle& triangle : triangles_) {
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
  if (nodes_.empty()) return false;
  const Box grown = box.grown(ON_SURFACE);
  const Vec3 center = grown.center(), half = grown.size() / 2.0;
  return any(
      0, [&](const Box& part) { return part.touches(grown); },
      [&](const Triangle& t) {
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
  for (const Vec3& point : points) {
    if (!contains(point)) found.push_back(point);
  }
  return found;
}

}  // namespace tess::Core
