/*
 * Checks how much of the sky a point on a surface sees, near 1 in the open and near 0 under cover.
 * Shapes are added first and look() follows, after which at() answers for one point and normal,
 * and baked() returns a finer mesh with the light in its vertex colours.
 */
#include <gtest/gtest.h>

#include <map>

#include "engine/render/shapes.hpp"
#include "vehicle/model/paint/openness.hpp"

namespace tess {
namespace {

// A low table that stands on a large deck.
struct OpennessTest : testing::Test {
  OpennessTest() {
    light.add(deck, {});
    // Spans y 0.35 to 0.45, so the point asked for at 0.45 lies on the table's top.
    light.add(Shapes::box({2, 0.1, 2}), at({0, 0.4, 0}));
    light.look();
  }
  MeshSurface deck = Shapes::plane({8, 8});
  Openness light;
};

TEST_F(OpennessTest, IsDarkWhereTheSkyIsHidden) {
  const double free = light.at({3.5, 0, 3.5}, UP), beside = light.at({1.3, 0, 0}, UP),
               below = light.at({0, 0, 0}, UP), top = light.at({0, 0.45, 0}, UP);
  EXPECT_GT(free, 0.95);
  EXPECT_GT(top, 0.95);
  EXPECT_LT(below, 0.2);
  EXPECT_GT(beside, below + 0.2);
  EXPECT_LT(beside, free - 0.1);
}

TEST_F(OpennessTest, CutsFinerWithoutGaps) {
  const MeshSurface lit = light.baked(deck, {});
  EXPECT_GT(lit.corner_count(), 10 * deck.corner_count());
  double area = 0, darkest = 1;
  std::map<std::pair<std::uint32_t, std::uint32_t>, int> sides;  // each way round
  std::map<std::array<double, 3>, std::uint32_t> first;          // of the vertices in one place
  // Corners are matched by exact position, so triangles with separate vertices in one place still
  // count as neighbours.
  const auto same = [&](std::uint32_t corner) {
    const Vec3& at = lit.positions[corner];
    return first.try_emplace({at.x, at.y, at.z}, corner).first->second;
  };
  for (std::size_t i = 0; i < lit.corner_count(); i += 3) {
    const std::uint32_t corner[] = {same(lit.corner(i)), same(lit.corner(i + 1)), same(lit.corner(i + 2))};
    area += length(cross(lit.positions[corner[1]] - lit.positions[corner[0]],
                         lit.positions[corner[2]] - lit.positions[corner[0]])) /
            2;
    for (int k = 0; k < 3; ++k) {
      ++sides[{corner[k], corner[(k + 1) % 3]}];
      darkest = std::min(darkest, lit.colors[corner[k]].g);
    }
  }
  EXPECT_NEAR(area, 64, 1e-6);
  EXPECT_LT(darkest, 0.25);
  double rim = 0;  // of sides that no neighbour shares
  for (const auto& [side, count] : sides) {
    // A side met twice in the same direction would mean doubled or flipped triangles.
    EXPECT_EQ(count, 1);
    if (!sides.contains({side.second, side.first}))
      rim += distance(lit.positions[side.first], lit.positions[side.second]);
  }
  // Only the deck's outline, 4 * 8 = 32, may lack neighbours. A vertex in the middle of a
  // neighbour's side would add to it.
  EXPECT_NEAR(rim, 32, 1e-6);
}

// A beam over the deck that turns shades a ring, wherever it points right now.
TEST(Openness, SuitsAllPositionsOfWhatTurns) {
  Openness light;
  const Transform ring = at({0, 0.3, 0});
  light.add(Shapes::plane({8, 8}), {});
  light.add(Shapes::box({1, 0.2, 3}), at({0, 0.3, 2}), ring);
  light.look();
  const double ahead = light.at({0, 0, 2}, UP), behind = light.at({0, 0, -2}, UP);
  // The beam covers z 0.5 to 3.5 only, yet the deck at z -2 must be about as dark.
  EXPECT_NEAR(ahead, behind, 0.12);
  EXPECT_LT(ahead, light.at({3.9, 0, 3.9}, UP) - 0.03);
}

}  // namespace
}  // namespace tess
