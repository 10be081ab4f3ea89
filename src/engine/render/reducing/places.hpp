#pragma once

// Where faces meet, several vertices stand at one place, each facing another way. The simplifier leaves such
// seams alone. So it is shown places, and its triangles then choose among the vertices there.

#include <array>

#include "engine/render/mesh_surface.hpp"
#include "engine/render/reducing/groups.hpp"

namespace tess::reducing {

using Triangle = std::array<std::uint32_t, 3>;  // numbers of places or of vertices
using Triangles = std::vector<Triangle>;

inline constexpr double FLAT = 0.999;  // cosine between faces that lie in one plane

class Places {
 public:
  Places(const MeshSurface& surface, double size);

  std::size_t count() const { return positions_.size(); }
  std::span<const std::uint32_t> vertices(std::uint32_t place) const { return vertices_[place]; }
  const Vec3& position(std::uint32_t place) const { return positions_[place]; }
  double light(std::uint32_t place) const { return lights_[place]; }  // 0 … 1, of the paint there
  // Where two paints meet in one face, as on striped cloth, each has a place of its own, or fewer
  // triangles would mix them. One of the two has been torn off.
  bool is_torn_off(std::uint32_t place) const { return place >= whole_; }
  double apart() const { return apart_; }  // m; what is nearer is one place

  const Triangles& triangles() const { return triangles_; }  // the surface's
  double area(const Triangle& triangle) const;
  double area(const Triangles& triangles) const;
  Vec3 facing(const Triangle& triangle) const;

 private:
  std::size_t tear(const MeshSurface& surface, Numbers& place_of) const;

  double apart_;
  Members vertices_;
  std::size_t whole_ = 0;  // so many had come about before some were torn
  std::vector<Vec3> positions_;
  std::vector<double> lights_;
  Triangles triangles_;
};

}  // namespace tess::reducing
