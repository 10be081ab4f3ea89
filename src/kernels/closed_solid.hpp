#pragma once

// A closed surface of triangles, made ready for many questions about what it encloses.
// It may wind either way, and several bodies may stand apart.

#include <span>
#include <vector>

#include "engine/core/geometry.hpp"

namespace tess::Core {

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
  struct Node {
    Box box;
    int begin, end;
    int second = 0;  // the first half follows its parent; 0: a leaf
  };

  int build(int begin, int end);
  // Visits triangles in boxes that pass the test until a visit answers true.
  template <class Test, class Visit>
  bool any(int at, const Test& test, const Visit& visit) const;
  bool on_surface(const Vec3& point) const;
  bool encloses(const Vec3& point) const;

  std::vector<Triangle> triangles_;
  std::vector<Node> nodes_;
};

}  // namespace tess::Core
