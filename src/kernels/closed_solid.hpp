#pragma once

// A closed surface of triangles, made ready for many questions about what it encloses.
// It may wind either way, and several bodies may stand apart.

#include <span>
#include <vector>

#include "engine/core/box_tree.hpp"

namespace tess::Kernels {

class ClosedSolid {
 public:
  explicit ClosedSolid(std::span<const Vec3> triangles);

  bool contains(const Vec3& point) const;  // the surface itself (within 1e-7 m) too
  bool may_cross(const Box& box) const;    // false: the whole box lies on one side of the surface
  std::vector<Vec3> outside(std::span<const Vec3> points) const;  // unchanged, in their order

 private:
  struct Triangle {
    Vec3 a, b, c;
  };

  bool on_surface(const Vec3& point) const;
  bool encloses(const Vec3& point) const;

  BoxTree<Triangle> triangles_;
};

}  // namespace tess::Kernels
