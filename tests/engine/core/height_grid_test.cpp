/*
 * Checks the heights a HeightGrid gives at its points, between them and beyond its edge.
 */
#include "engine/core/height_grid.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

TEST(HeightGrid, IsTheTwoTrianglesOfEachCell) {
  // Two rows of three heights, 2 apart in x and 4 in y, starting at (10, -20).
  const HeightGrid grid{{10, -20}, {2, 4}, 3, 2, {0, 1, 5, 3, 8, -2}};
  EXPECT_EQ(grid.at({12, -20}), 1);
  EXPECT_EQ(grid.at({14, -16}), -2);
  EXPECT_EQ(grid.at({11, -18}), 2) << "the middle lies on the diagonal between (1, 0) and (0, 1)";
  EXPECT_EQ(grid.at({10.5, -19}), 1);
  EXPECT_EQ(grid.at({11.5, -17}), (8 + 2) / 2.0);
  EXPECT_EQ(grid.at({0, -99}), 0);
  // Places outside take the nearest edge: halfway between 5 and -2.
  EXPECT_EQ(grid.at({99, -18}), 1.5);
}

}  // namespace
}  // namespace tess
