#pragma once

// Ready-made surfaces, centred on their origin, with normals and uv.

#include "engine/render/mesh.hpp"

namespace tess::Shapes {

MeshSurface box(const Vec3& size);
MeshSurface quad(const Vec2& size);   // upright, facing +z
MeshSurface plane(const Vec2& size);  // lying, facing up; size along x and z
MeshSurface prism(const Vec3& size);  // a gable: its ridge runs along z, in the middle

struct Cylinder {
  double bottom = 0.5, top = 0.5;  // radii, m; unequal ones make a cut cone
  double height = 1;
  int sides = 32;
  int rings = 0;  // between the two ends
  bool bottom_cap = true, top_cap = true;
};
MeshSurface cylinder(const Cylinder& shape);  // upright

// A height other than twice the radius makes it oblong. Rings are bands from pole to pole.
MeshSurface sphere(double radius, double height, int segments = 32, int rings = 16);
inline MeshSurface sphere(double radius) {
  return sphere(radius, 2 * radius);
}

}  // namespace tess::Shapes
