/*
 * Checks that what is written to one instance can be read back, also through a flat list of
 * numbers, and that the bounds of a node drawing the set follow it. The node asks its shared set
 * anew, so changes to the set show without a call on the node.
 */
#include "engine/render/instance_set.hpp"

#include <gtest/gtest.h>

#include "engine/render/drawable.hpp"
#include "engine/render/shapes.hpp"

namespace tess {
namespace {

TEST(InstanceSet, KeepsPosesColoursAndNumbers) {
  auto set = InstanceSet::make(Mesh::make(Shapes::box({1, 1, 1})));
  set->resize(3);
  const Transform turned = pose_at({4, 0, 0}, {0, 90, 0}) * scaled({2, 1, -1});
  set->set_pose(1, turned);
  set->set_color(1, {0.25, 0.5, 0.75, 0.5});
  set->set_custom(1, {1, 2, 3, 4});
  EXPECT_TRUE(about_equal(set->pose(1) * Vec3(1, 1, 1), turned * Vec3(1, 1, 1)));
  EXPECT_EQ(set->color(1), Color(0.25, 0.5, 0.75, 0.5));
  EXPECT_EQ(set->custom(1), Vec4(1, 2, 3, 4));

  auto numbers = set->numbers(true);
  // Three instances of 16 numbers each, so the second starts at 16.
  ASSERT_EQ(numbers.size(), 48u);
  EXPECT_EQ(numbers[16 + 3], 4);  // the first row's shift
  auto twin = InstanceSet::make();
  twin->load(numbers, true);
  EXPECT_EQ(twin->numbers(true), numbers);
}

TEST(InstanceSet, IsBoundedByWhatIsDrawn) {
  auto set = InstanceSet::make(Mesh::make(Shapes::box({1, 1, 1})));
  set->resize(2);
  set->set_pose(1, at({10, 0, 0}));
  BatchNode node(set);
  EXPECT_NEAR(node.bounds().high.x, 10.5, 1e-6);
  set->set_drawn(1);
  EXPECT_NEAR(node.bounds().high.x, 0.5, 1e-6);
  set->mesh = Mesh::make(Shapes::box({4, 1, 1}));
  EXPECT_NEAR(node.bounds().high.x, 2, 1e-6);
  node.cull_box = Box::around({0, 0, 0}, {8, 8, 8});
  set->set_drawn(-1);
  // Half of the cull box's 8, where both instances together would reach 10 + 2 = 12.
  EXPECT_EQ(node.bounds().high.x, 4);
}

}  // namespace
}  // namespace tess
