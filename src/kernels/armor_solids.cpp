/*
 * Cuts, stitches and measures armour, and tests points against it. Stitching is done here: a tree
 * of all positions yields those near an edge, an exact test keeps the ones on it, and they enter
 * the loop in order. The other functions pass their work on to shared geometry code.
 */
#include <algorithm>
#include <cstdint>
#include <numeric>

#include "engine/core/box_tree.hpp"
#include "kernels/armor.hpp"
#include "kernels/closed_solid.hpp"

namespace tess::Kernels {

namespace {

constexpr double ON_PLANE = 1e-7;  // m
constexpr double ON_EDGE = 0.0002;

// Gives every loop the positions that lie on its edges.
class Stitcher {
 public:
  explicit Stitcher(std::span<const Vec3> positions) : positions_(positions) {
    std::vector<int> indices(positions.size());
    std::iota(indices.begin(), indices.end(), 0);
    tree_ = {indices, [&](int index) { return Box{positions[index], positions[index]}; }};
  }

  std::vector<int> stitched(const std::vector<int>& loop) {
    std::vector<int> result;
    result.reserve(loop.size());
    for (std::size_t i = 0; i < loop.size(); ++i) {
      // The modulo adds the closing edge. `to` is not pushed here: the next round does it, or it
      // already stands first.
      const int from = loop[i], to = loop[(i + 1) % loop.size()];
      result.push_back(from);
      // Both faces of an edge look along it the same way and so find the same.
      find_between(std::min(from, to), std::max(from, to));
      // The places found run from the lower index to the higher. If 9 and then 4 lie between 2 and
      // 7, the edge from 7 to 2 needs 7, 4, 9, 2.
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
    // Two indices at one place give no direction, and the divisions below would be by zero.
    if (size == 0) return;
    const auto near = [&](const Box& box) { return box.grown(ON_EDGE).entry(a, positions_[to]).has_value(); };
    tree_.each(near, [&](int index) {
      const Vec3 off = positions_[index] - a;
      const double way = dot(off, edge) / size;
      if (index == from || index == to || way <= 0 || way >= size) return;
      // Close to its ends other edges run nearby, and the point may belong to one of them.
      const double reach = clamp(std::min(way, size - way) * 0.05, ON_PLANE, ON_EDGE);
      // 1 mm from an end the reach is 0.00005 m; from 4 mm on it is the full ON_EDGE.
      if (length_squared(off - edge * (way / size)) <= reach * reach) found_.emplace_back(way, index);
    });
    // Equal ways are ordered by index, so both faces list even coinciding positions alike.
    std::ranges::sort(found_);
  }

  std::span<const Vec3> positions_;
  BoxTree<int> tree_;  // of positions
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
  for (const std::vector<int>& loop : loops) result.push_back(stitcher.stitched(loop));
  return result;
}

Moments armor_volume_moments(std::span<const Vec3> triangles) {
  return moments(triangles);
}

// One solid serves all points of a call, so pass them together.
std::vector<Vec3> outside_armor_samples(std::span<const Vec3> triangles, std::span<const Vec3> points) {
  return ClosedSolid(triangles).outside(points);
}

}  // namespace tess::Kernels
