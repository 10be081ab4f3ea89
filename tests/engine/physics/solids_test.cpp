/*
 * Counts how often a set of solids sorts its tree anew while all its members turn together about
 * one axis.
 */
#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "engine/physics/space.hpp"

namespace tess::bullet {
namespace {

// What turns with a turret costs as much as it is, also when somebody heaps hundreds at one place.
TEST(Solids, AreSortedOnceForAllThatMove) {
  constexpr int COUNT = 512, STEPS = 360;
  btBoxShape box(btVector3(0.1f, 0.1f, 0.1f));
  // A reach of 0 heaps all boxes on one point, where their places give no order to split them by.
  for (const double reach : {0.0, 3.0}) {
    Solids solids;
    Random random(3);
    std::vector<Vec3> places;
    for (int i = 0; i < COUNT; ++i) {
      places.push_back(Vec3(random.real(-1, 1), random.real(-1, 1), random.real(-1, 1)) * reach);
      solids.add(to_bullet(at(places.back())), box);
    }
    solids.settle();
    EXPECT_EQ(solids.sorted, 1);
    const btDbvtNode* root = solids.getDynamicAabbTree()->m_root;
    // 512 leaves need a depth of at least 9, while a chain of them would be hundreds deep.
    EXPECT_LT(btDbvt::maxdepth(root), 20) << "a list, and no tree";
    for (int step = 1; step <= STEPS; ++step) {
      const Transform turn = pose_at({}, {0, double(step), 0});
      // Each step turns the first places, so rounding errors do not add up.
      for (int i = 0; i < COUNT; ++i) solids.place(i, to_bullet(turn * at(places[std::size_t(i)])));
      solids.settle();
    }
    // The count includes the first sort; 360 / 5 allows fewer than 72.
    EXPECT_LT(solids.sorted, STEPS / 5) << "a turn leaves most of the order as it is";
  }
}

}  // namespace
}  // namespace tess::bullet
