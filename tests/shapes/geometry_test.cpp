/*
 * Checks that equal materials are shared, that batches merge meshes by material, and that a simple
 * hull gets the right corners and a closed surface.
 */
#include "shapes/geometry.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

TEST(Geometry, SharesEqualMaterialsAndMergesMeshes) {
  const MaterialRef steel = Geometry::material(hex_color("777d63"), 0.3, 0.6), dark = Geometry::material({});
  EXPECT_EQ(steel, Geometry::material(hex_color("777d63"), 0.3, 0.6));
  EXPECT_NE(steel, Geometry::material(hex_color("777d63"), 0.3));

  Node3D parent;
  const MeshRef box = Geometry::box(parent, "Box", {1, 1, 1}, {0, 2, 0}, steel).mesh;
  Geometry::Batches batches;
  batches.add(*box, at({0, 1, 0}), steel);
  batches.add(*box, at({0, 3, 0}), dark);
  batches.add(*box, at({0, 5, 0}), steel);
  const MeshRef whole = batches.mesh();
  ASSERT_EQ(whole->size(), 2);
  EXPECT_EQ(whole->material(0), steel);
  // Both steel boxes share the first surface although dark was added between them.
  EXPECT_EQ(whole->surface(0).corner_count(), 2 * whole->surface(1).corner_count());
  // 5 plus half a box: the place of the box in its parent is not part of its mesh.
  EXPECT_NEAR(whole->bounds().high.y, 5.5, 1e-9);
}

TEST(Geometry, NarrowsASimpleHull) {
  const Dict hull{{"length", 4.0}, {"width", 2.0}, {"height", 1.0}, {"nose", 0.2}, {"roof", 0.18}};
  const auto corners = Geometry::hull_corners(hull);
  // The nose takes 0.2 off the half width of 1 at the front, and the roof another 0.18 off the
  // top: 0.8, 0.62, and 0.82 at the back.
  EXPECT_LT(distance(corners[1], {0.8, -0.5, -2}), 1e-12);
  EXPECT_LT(distance(corners[4], {-0.62, 0.5, -2}), 1e-12);
  EXPECT_LT(distance(corners[7], {0.82, 0.5, 2}), 1e-12);
  const MeshSurface surface = Geometry::hull_mesh(corners);
  // Triangles facing outwards give a negative volume here, hence the sign. The exact size is 1.62
  // * 1 * 4 = 6.48.
  EXPECT_GT(-moments(surface.positions).volume, 6);  // closed, and seen from outside
  EXPECT_GT(dot(surface.normals[0], -UP), 0.99);
}

}  // namespace
}  // namespace tess
