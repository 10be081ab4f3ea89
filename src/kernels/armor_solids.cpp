#include <algorithm>
#include <cstdint>
#include <numeric>

#include "kernels/armor.hpp"
#include "kernels/closed_solid.hpp"

namespace tess::Core {

namespace {

constexpr double ON_PLANE = 1e-7;  // m
constexpr double ON_EDGE = 0.0002;

// Finds the positions near a line without looking at all of them: halves the
// crowd again and again across its longest side and keeps a box round each half.
class PointTree {
 public:
  explicit PointTree(std::span<const Vec3> points) : points_(points), order_(points.size()) {
    std::iota(order_.begin(), order_.end(), 0);
    if (!order_.empty()) build(0, int(order_.size()));
  }

  template <class Visit>
  void near_segment(const Vec3& a, const Vec3& b, double margin, Visit visit) const {
    if (!nodes_.empty()) search(0, a, b, margin, visit);
  }

 private:
  static constexpr int LEAF = 8;

  struct Node {
    Box box;
    int begin, end;
    int second = 0;  // the first half follows its parent; 0: a leaf
  };

  int build(int begin, int end) {
    const int at = int(nodes_.size());
    Box box;
    for (int i = begin; i < end; ++i) box.add(points_[order_[i]]);
    nodes_.push_back({box, begin, end});
    if (end - begin <= LEAF) return at;
    const Vec3 size = box.size();
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const int middle = (begin + end) / 2;
    std::nth_element(order_.begin() + begin, order_.begin() + middle, order_.begin() + end,
                     [&](int a, int b) { return points_[a][axis] < points_[b][axis]; });
    build(begin, middle);
    const int second = build(middle, end);
    nodes_[at].second = second;
    return at;
  }

  template <class Visit>
  void search(int at, const Vec3& a, const Vec3& b, double margin, Visit& visit) const {
    const Node& node = nodes_[at];
    if (!node.box.grown(margin).entry(a, b)) return;
    if (node.second) {
      search(at + 1, a, b, margin, visit);
      search(node.second, a, b, margin, visit);
      return;
    }
    for (int i = node.begin; i < node.end; ++i) visit(order_[i]);
  }

  std::span<const Vec3> points_;
  std::vector<int> order_;
  std::vector<Node> nodes_;
};

// Gives every loop the positions that lie on its edges.
class Stitcher {
 public:
  explicit Stitcher(std::span<const Vec3> positions) : positions_(positions), tree_(positions) {}

  std::vector<int> stitched(const std::vector<int>& loop) {
    std::vector<int> result;
    result.reserve(loop.size());
    for (size_t i = 0; i < loop.size(); ++i) {
      const int from = loop[i], to = loop[(i + 1) % loop.size()];
      result.push_back(from);
      // Both faces of an edge look along it the same way and so find the same.
      find_between(std::min(from, to), std::max(from, to));
      if (from > to) std::ranges::reverse(found_);
      for (const auto& [way, index] : found_) result.push_back(index);
    }
    return result;
  }

 private:
  void find_between(int from, int to) {
    found_.clear();
    const Vec3 a = positions_[from], edge = positions_[to] - a;
    const double size = length(edge);
    if (size == 0) return;
    tree_.near_segment(a, positions_[to], ON_EDGE, [&](int index) {
      const Vec3 off = positions_[index] - a;
      const double way = dot(off, edge) / size;
      if (index == from || index == to || way <= 0 || way >= size) return;
      // Close to its ends other edges run nearby, and the point may belong to one of them.
      const double reach = clamp(std::min(way, size - way) * 0.05, ON_PLANE, ON_EDGE);
      if (length_squared(off - edge * (way / size)) <= reach * reach) found_.emplace_back(way, index);
    });
    std::ranges::sort(found_);
  }

  std::span<const Vec3> positions_;
  PointTree tree_;
  std::vector<std::pair<double, int>> found_;
};

}  // namespace

std::vector<Vec3> clip_armor_polygon(std::span<const Vec3> polygon, const Plane& plane) {
  return clip(polygon, plane, ON_PLANE);
}

std::vector<std::vector<int>> stitch_armor_edges(std::span<const Vec3> positions,
                                                 std::span<const std::vector<int>> loops) {
  Stitcher stitcher(positions);
  std::vector<std::vector<int>> result;
  result.reserve(loops.size());
  for (const auto& loop : loops) result.push_back(stitcher.stitched(loop));
  return result;
}

Moments armor_volume_moments(std::span<const Vec3> triangles) {
  return moments(triangles);
}

std::vector<Vec3> outside_armor_samples(std::span<const Vec3> triangles, std::span<const Vec3> points) {
  return ClosedSolid(triangles).outside(points);
}

}  // namespace tess::Core
