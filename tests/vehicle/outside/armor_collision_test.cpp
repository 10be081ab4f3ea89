#include "vehicle/outside/armor_collision.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

using Volumes = std::vector<ArmorCollision::Volume>;

Volumes cells(std::initializer_list<Vec2> corners) {
  Volumes made;
  for (const Vec2& at : corners) {
    ArmorCollision::Volume cell;
    for (const double z : {0.0, 0.05}) {
      for (const Vec2& to : {Vec2(0, 0), Vec2(0.1, 0), Vec2(0.1, 0.1), Vec2(0, 0.1)}) {
        cell.emplace_back(at + to, z);
      }
    }
    made.push_back(cell);
  }
  return made;
}

TEST(ArmorCollision, JoinsCompositeCellsWithinATile) {
  const auto patches = [](std::initializer_list<Vec2> corners) {
    Composite::Run run;
    run.convexes = cells(corners);
    EXPECT_EQ(*ArmorCollision::composite_volumes(run, false), run.convexes);
    const auto compact = ArmorCollision::composite_volumes(run, true);
    EXPECT_EQ(compact, ArmorCollision::composite_volumes(run, true));
    return compact->size();
  };
  EXPECT_EQ(patches({{0, 0}, {0.1, 0}, {0, 0.1}, {0.1, 0.1}}), 1u);
  EXPECT_EQ(patches({{0, 0}, {0.1, 0}, {0, 0.1}}), 2u);  // an L
  EXPECT_EQ(patches({{0, 0}, {0.1, 0.1}}), 2u);          // a common corner
  EXPECT_EQ(patches({{0.35, 0}, {0.45, 0}}), 2u);        // two tiles
}

}  // namespace
}  // namespace tess
