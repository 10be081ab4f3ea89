/*
 * Tests how a node's pose combines with those above it: world positions after each change, moves
 * between parents, a pose split into angles and scale, drawing between fixed steps, and copies of
 * a whole branch. Small hierarchies are posed and compared with points worked out by hand. The
 * smoothing and copying tests need a SceneTree; the others do with nodes on the stack.
 */
#include "engine/scene/node3d.hpp"

#include <gtest/gtest.h>

#include "engine/scene/marks.hpp"
#include "engine/scene/tree.hpp"

namespace tess {
namespace {

void expect_near(const Vec3& a, const Vec3& b) {
  EXPECT_NEAR(distance(a, b), 0, 1e-9) << a.x << " " << a.y << " " << a.z;
}

TEST(Node3D, WorldPoseFollowsAtOnce) {
  Node3D hull;
  auto& turret = hull.add<Node3D>();
  auto& gun = turret.add<Node3D>();
  gun.set_position({0, 0, -2});
  turret.set_position({0, 1, 0});
  expect_near(gun.world_position(), {0, 1, -2});
  turret.set_yaw(90);  // −z turns to −x
  expect_near(gun.world_position(), {-2, 1, 0});
  hull.set_scale({1, 1, -3});
  hull.set_position({10, 0, 0});
  // In the hull's axes the gun has z = 0, so the mirrored scale does not move it, and −2 + 10
  // gives x = 8.
  expect_near(gun.world_position(), {8, 1, 0});
  expect_near(gun.relative_to(hull).origin, {-2, 1, 0});

  // To another parent, standing still; then on its own.
  Node3D hall(at({0, 5, 0}));
  // The hall stands at y = 5, so the gun's own position has to become {8, −4, 0}.
  ASSERT_TRUE(gun.move_to_in_place(hall));
  expect_near(gun.world_position(), {8, 1, 0});
  gun.set_follows_parent(false);
  hall.set_position({});
  expect_near(gun.world_position(), {8, 1, 0});
}

TEST(Node3D, PartsOfThePoseStayApart) {
  Node3D node;
  node.set_angles({10, 20, 30});
  node.set_scale({2, -1, 0.5});
  node.set_tilt(-15);
  EXPECT_EQ(node.scale(), Vec3(2, -1, 0.5));
  EXPECT_EQ(node.angles(), (Angles{-15, 20, 30}));

  Node3D other(node.pose());  // taken apart again: another way to write the same pose
  other.set_yaw(other.angles().yaw + 25);
  other.set_yaw(other.angles().yaw - 25);
  for (int axis = 0; axis < 3; ++axis) expect_near(other.pose().basis[axis], node.pose().basis[axis]);
}

// A body moved in steps is drawn on its way between the last two, its parts with it.
TEST(Node3D, DrawnBetweenSteps) {
  SceneTree tree;
  auto& body = tree.add<Node3D>();
  auto& wheel = body.add<Node3D>();
  wheel.set_position({0, 0, 1});
  body.set_smoothed(true);
  tree.before_step.connect([&] { body.set_position(body.position() + Vec3(6, 0, 0)); });
  // One step runs and half a step is left over, so drawing lies halfway from 0 to 6. A quarter
  // step more gives 0.75 · 6 = 4.5. Another half makes 2.25 steps, so the body moves to 12 and is
  // drawn at 6 + 0.25 · 6 = 7.5.
  tree.frame(1.5 * SceneTree::STEP);
  expect_near(body.world_position(), {6, 0, 0});
  expect_near(wheel.drawn_world().origin, {3, 0, 1});
  tree.frame(0.25 * SceneTree::STEP);
  expect_near(wheel.drawn_world().origin, {4.5, 0, 1});
  tree.frame(0.5 * SceneTree::STEP);
  expect_near(body.drawn_world().origin, {7.5, 0, 0});
  body.reset_smoothing();
  expect_near(wheel.drawn_world().origin, {12, 0, 1});
}

TEST(Node3D, CopiesAreIndependent) {
  SceneTree tree;
  auto& vehicle = tree.add<Node3D>("vehicle");
  auto& plate = vehicle.add<Node3D>("plate");
  plate.set_position({1, 2, 3});
  plate.marks().set("thickness", 0.08);
  plate.marks().set("owner", Handle<Node>(vehicle));
  auto copy = vehicle.copy_all();
  plate.set_position({});
  plate.marks().remove("thickness");
  auto* copied = copy->child<Node3D>("plate");
  ASSERT_TRUE(copied);
  expect_near(copied->world_position(), {1, 2, 3});
  EXPECT_EQ(copied->marks().real("thickness"), 0.08);
  // A handle in the marks is copied as it is: it still aims at the original vehicle, not at the
  // copy.
  EXPECT_EQ(*copied->marks().find<Handle<Node>>("owner"), &vehicle);
  EXPECT_FALSE(plate.marks().has("thickness"));
}

}  // namespace
}  // namespace tess
