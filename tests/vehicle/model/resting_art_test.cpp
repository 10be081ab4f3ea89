/*
 * Checks how resting parts of a frame are merged into one mesh under the child RestingArt::NAME.
 * gather() returns true once that mesh is in place, and the merged parts are then hidden by a
 * transparency of 1. Each later look() takes parts that moved, were repainted or were freed out of
 * the mesh, and shows those that still exist by themselves again.
 */
#include <gtest/gtest.h>

#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/workers.hpp"
#include "vehicle/model/paint/resting_art.hpp"

namespace tess {
namespace {

struct RestingArtTest : testing::Test {
  MeshNode& put(Node& parent, const Vec3& place, const MaterialRef& paint) {
    auto& node = parent.add<MeshNode>("Part", Mesh::make(Shapes::box(Vec3(0.5)), paint));
    node.set_position(place);
    return node;
  }
  void gather(RestingArt& art, Node3D& frame) {
    // The first call only starts the work, which must finish and see a tree frame before the
    // second succeeds. So this helper suits only meshes that aren't ready yet.
    ASSERT_FALSE(art.gather(frame, context, frame, {}));
    Workers::finish();
    tree.frame(0);
    ASSERT_TRUE(art.gather(frame, context, frame, {}));
  }
  static std::size_t corners(const Node3D& frame) {
    const auto* drawn = frame.child<MeshNode>(RestingArt::NAME);
    std::size_t sum = 0;
    for (int i = 0; drawn && i < drawn->mesh->size(); ++i) sum += drawn->mesh->surface(i).corner_count();
    return sum;
  }

  // Corners of a box: 6 sides of 2 triangles with 3 corners each.
  static constexpr std::size_t BOX = 36;
  SceneTree tree;
  const DesignContext context{Dict()};
  const MaterialRef red = Material::make({.albedo = {1, 0, 0}}), blue = Material::make({.albedo = {0, 0, 1}});
};

TEST_F(RestingArtTest, WhatChangesIsDrawnByItselfAgain) {
  Node3D &hull = tree.add<Node3D>("Hull"), &twin = tree.add<Node3D>("Twin");
  struct Parts {
    Node3D& hinge;
    MeshNode &lid, &panel, &box, &glass;
  };
  // Translucent, so it stays out of the merged mesh.
  const MaterialRef clear = Material::make({.albedo = {1, 1, 1, 0.4}, .mixing = Material::Mixing::ALPHA});
  const auto build = [&](Node3D& frame) {
    auto& hinge = frame.add<Node3D>("Hinge");
    return Parts{hinge, put(hinge, {0, 1, 0}, red), put(frame, {2, 0, 0}, blue), put(frame, {4, 0, 0}, red),
                 put(frame, {6, 0, 0}, clear)};
  };
  const Parts parts = build(hull), others = build(twin);
  RestingArt art, more;
  gather(art, hull);
  EXPECT_EQ(corners(hull), 3 * BOX);
  EXPECT_EQ(hull.child<MeshNode>(RestingArt::NAME)->mesh->size(), 1);  // the colours lie in its vertices
  EXPECT_EQ(parts.lid.transparency, 1);
  EXPECT_EQ(parts.glass.transparency, 0);
  ASSERT_TRUE(more.gather(twin, context, twin, {}));  // at once, with the same mesh
  EXPECT_EQ(twin.child<MeshNode>(RestingArt::NAME)->mesh, hull.child<MeshNode>(RestingArt::NAME)->mesh);

  art.look();
  EXPECT_EQ(corners(hull), 3 * BOX);
  parts.hinge.set_tilt(20);
  art.look();
  EXPECT_EQ(corners(hull), 2 * BOX);
  EXPECT_EQ(parts.lid.transparency, 0);

  parts.panel.material = red;  // all painted over: it still rests
  // Takes the new paint as the resting state. Without it, look() would let the panel go, as it
  // does after the next repaint.
  art.accept();
  art.look();
  EXPECT_EQ(corners(hull), 2 * BOX);
  parts.panel.material = blue;
  parts.box.free();
  art.look();
  EXPECT_EQ(corners(hull), 0);
  EXPECT_EQ(parts.panel.transparency, 0);
  more.look();
  // Both frames drew the same mesh, yet what the hull lost must stay in the twin.
  EXPECT_EQ(corners(twin), 3 * BOX);
  EXPECT_EQ(others.box.transparency, 1);
}

}  // namespace
}  // namespace tess
