/*
 * Checks that searches in a BoxTree reach the right items while asking few of them, and that equal
 * boxes and an empty tree do no harm.
 */
#include "engine/core/box_tree.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

TEST(BoxTree, AsksOnlyTheNeighbours) {
  std::vector<Vec3> places;
  // Fills each cell of a 10 x 10 x 10 grid once, in mixed order: 25 goes to (5, 7, 0). The boxes
  // are 0.5 wide, so none touch.
  for (int i = 0; i < 1000; ++i) places.emplace_back(i * 7 % 10, i * 3 / 10 % 10, i / 100);
  const BoxTree<Vec3> tree(places, [](const Vec3& at) { return Box::around(at, Vec3(0.5)); });
  EXPECT_EQ(tree.bounds(), Box::around(Vec3(4.5), Vec3(9.5)));
  for (const Vec3& wanted : places) {
    int asked = 0;
    const auto near = [&](const Box& box) { return box.contains(wanted); };
    ASSERT_TRUE(tree.any(near, [&](const Vec3& at) { return ++asked, at == wanted; }));
    ASSERT_LE(asked, 50);
  }

  // Items in one and the same place still make a tree.
  const BoxTree<int> heap(std::vector(100, 1), [](int) { return Box::around(Vec3(0.0), Vec3(1.0)); });
  // The items are all 1, so the sum counts the visits.
  int found = 0;
  heap.each([](const Box&) { return true; }, [&](int item) { found += item; });
  EXPECT_EQ(found, 100);
  EXPECT_FALSE(BoxTree<int>().any([](const Box&) { return true; }, [](int) { return true; }));
}

}  // namespace
}  // namespace tess
