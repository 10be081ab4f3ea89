/*
 * Tells how much light reaches a point of a model by sending a fixed set of rays from it against
 * the model's triangles. The constructor sorts the triangles into a tree of boxes, which blocked()
 * walks to skip what a ray cannot meet. open() counts the free rays within a limited reach, while
 * seen() is content with a single one that gets past everything. Queries change nothing, so they
 * may come in any order.
 */
#include "kit/occlusion.hpp"

#include <algorithm>
#include <array>

namespace tess {

namespace {

constexpr int RAYS = 28;
constexpr int LEAF = 4;

// Around +z, as much light as a matt surface gets from there.
const std::array<Vec3, RAYS>& hemisphere() {
  static const auto ALL = [] {
    std::array<Vec3, RAYS> rays;
    for (int i = 0; i < RAYS; ++i) {
      // Even steps of the squared distance from the axis crowd the rays around it, as the cosine
      // law asks. The golden angle keeps them from lining up. The first ray has z = 0.99, the last
      // 0.13.
      const double out = std::sqrt((i + 0.5) / RAYS), angle = i * 2.39996323;
      rays[i] = {out * std::cos(angle), out * std::sin(angle), std::sqrt(1 - out * out)};
    }
    return rays;
  }();
  return ALL;
}

}  // namespace

Occlusion::Occlusion(std::vector<glm::vec3> corners, bool grounded) : grounded_(grounded) {
  for (std::size_t i = 0; i + 2 < corners.size(); i += 3)
    triangles_.push_back({corners[i], corners[i + 1] - corners[i], corners[i + 2] - corners[i]});
  if (triangles_.empty()) return;
  build(0, int(triangles_.size()));
  // A third or so of the model's diagonal: 2 m across gives a reach of 0.7 m.
  reach_ = 0.35f * glm::length(nodes_[0].high - nodes_[0].low);
}

void Occlusion::build(int first, int count) {
  // Kept as an index, not a reference, because the recursion below appends nodes and may move them
  // all.
  const std::size_t number = nodes_.size();
  nodes_.emplace_back();
  glm::vec3 low(1e30f), high(-1e30f);
  for (int i = first; i < first + count; ++i) {
    const Triangle& t = triangles_[i];
    for (const glm::vec3& p : {t.a, t.a + t.ab, t.a + t.ac}) {
      low = glm::min(low, p);
      high = glm::max(high, p);
    }
  }
  nodes_[number] = {low, high, first, count};
  if (count <= LEAF) return;
  const glm::vec3 span = high - low;
  const int axis = span.x > span.y && span.x > span.z ? 0 : span.y > span.z ? 1 : 2;
  const auto start = triangles_.begin() + first;
  std::nth_element(start, start + count / 2, start + count, [axis](const Triangle& a, const Triangle& b) {
    // Compares three times the triangles' centres, which saves the division. The median split
    // halves the count whatever the shape, so the depth stays logarithmic.
    return 3 * a.a[axis] + a.ab[axis] + a.ac[axis] < 3 * b.a[axis] + b.ab[axis] + b.ac[axis];
  });
  // A count of 0 marks an inner node. The left half must be built first: it then begins at number
  // + 1, and only afterwards is the place of the right one known.
  nodes_[number].count = 0;
  build(first, count / 2);
  nodes_[number].right = int(nodes_.size());
  build(first + count / 2, count - count / 2);
}

bool Occlusion::blocked(const glm::vec3& from, const glm::vec3& direction, float reach, bool backs) const {
  const glm::vec3 inverse = 1.0f / direction;
  // One node is taken and two are put back, so the stack grows by one a level. Halving an int's
  // worth of triangles stays well below 48 levels.
  int waiting[48], left = 0;
  waiting[left++] = 0;
  while (left > 0) {
    const int number = waiting[--left];
    const Node& node = nodes_[number];
    const glm::vec3 a = (node.low - from) * inverse, b = (node.high - from) * inverse;
    const glm::vec3 in = glm::min(a, b), out = glm::max(a, b);
    // The ray is inside the box between the last entry and the first exit over all three axes.
    const float enter = std::max({in.x, in.y, in.z, 0.0f}), leave = std::min({out.x, out.y, out.z, reach});
    if (enter > leave) continue;
    if (node.count == 0) {
      waiting[left++] = node.right;
      waiting[left++] = number + 1;
      continue;
    }
    for (int i = node.first; i < node.first + node.count; ++i) {
      const Triangle& t = triangles_[i];
      const glm::vec3 p = glm::cross(direction, t.ac);
      const float size = glm::dot(t.ab, p);
      // Positive when the ray meets the front of the face, near 0 when it runs along it.
      if (backs ? std::abs(size) < 1e-12f : size < 1e-12f) continue;
      const glm::vec3 s = from - t.a, q = glm::cross(s, t.ab);
      const float u = glm::dot(s, p) / size, v = glm::dot(direction, q) / size;
      if (u < 0 || v < 0 || u + v > 1) continue;
      const float distance = glm::dot(t.ac, q) / size;
      // Any hit will do, so the nearest is not looked for.
      if (distance > 0 && distance < reach) return true;
    }
  }
  return false;
}

double Occlusion::open(const Vec3& at, const Vec3& normal) const {
  if (triangles_.empty()) return 1;
  const Basis turn = shortest_turn(BACK, normal);
  // Starts a little off the surface, or the faces around the point would block it. With a reach of
  // 0.7 m that is 2.9 mm.
  const Vec3 from = at + normal * (0.004 * double(reach_) + 1e-4);
  double light = 0;
  for (const Vec3& ray : hemisphere()) {
    const Vec3 direction = turn * ray;
    // The ground at y = 0 is no triangle. A ray counts as meeting it when it gets there within
    // half the reach: from a height of 0.2 with direction.y = −0.8 after 0.25, less than 0.35.
    if (grounded_ && direction.y < 0 && from.y < -direction.y * double(reach_) * 0.5) {
      light += 0.25;  // the ground sends some back
      continue;
    }
    if (!blocked(glm::vec3(from), glm::vec3(direction), reach_)) light += 1;
  }
  return light / RAYS;
}

bool Occlusion::seen(const Vec3& at, const Vec3& normal) const {
  const Basis turn = shortest_turn(BACK, normal);
  const Vec3 from = at + normal * (2e-4 * double(reach_));
  return std::ranges::any_of(hemisphere(), [&](const Vec3& ray) {
    // Back faces count here, so that a point inside a closed body is held in by that body's own
    // faces.
    return !blocked(glm::vec3(from), glm::vec3(turn * ray), 1e9f, true);
  });
}

}  // namespace tess
