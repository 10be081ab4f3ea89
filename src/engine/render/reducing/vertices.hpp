#pragma once

// The vertices that triangles between places take: those that look as the triangle does.

#include <map>

#include "engine/render/reducing/parts.hpp"

namespace tess::reducing {

class Vertices {
 public:
  // Some faces need a corner of their own; if the surface may not grow, they keep to those that are there.
  Vertices(MeshSurface& surface, const Places& places, const Parts& parts, bool may_grow);

  // For a form that may be off by `error`.
  Triangles of(const Triangles& triangles, double error);
  // The same triangles of vertices, but so many times as large.
  Triangles grown(const Triangles& triangles, double times);

 private:
  struct Face {
    const Triangle& places;
    Vec3 normal;
    Triangle vertices;
    std::array<bool, 3> dark{};  // those that are lit as if they faced elsewhere
  };

  Triangle of(const Triangle& places);
  void choose(Face& face, int corner) const;
  void mend(Face& face);
  std::uint32_t copied(std::uint32_t vertex, const Vec3& to);
  std::uint32_t brought(std::uint32_t vertex, std::uint32_t place);
  std::uint32_t lit_as_most(std::uint32_t vertex, std::uint32_t place, const Vec3& normal);
  Numbers near(std::uint32_t place, double reach) const;

  MeshSurface& surface_;
  const Places& places_;
  const Parts& parts_;
  const bool may_grow_;
  const Box space_ = bounds(surface_);  // nothing may reach beyond it
  double error_ = 0;
  std::vector<double> spread_;       // of each vertex: the area of its triangles
  std::vector<Numbers> neighbours_;  // of each place, along edges
  std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t> brought_;  // by place and example
};

}  // namespace tess::reducing
