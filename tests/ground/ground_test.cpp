/*
 * Checks how the marks on a body decide both what a shell strikes and what a vehicle drives on,
 * and how rain changes grip. One set of marks grows through the first test, so its steps depend on
 * their order.
 */
#include "ground/ground.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

// Zones and maps see this point from above as (3, 4), its x and z.
constexpr Vec3 FLAT{0, 1, 0}, HERE{3, 0, 4};

struct Found {
  SurfaceKind surface;
  TravelGround ground;
  bool operator==(const Found&) const = default;
};

// Asks both questions of a fresh body, so nothing but the marks carries over between calls.
Found found(const SurfaceMarks& marks, const Vec3& point = HERE, const Vec3& normal = FLAT) {
  StaticBody body("Body");
  surface_marks(body) = marks;
  return {Surfaces::at(body, point, normal), Ground::classify(body, point, normal)};
}

// Marks are added one by one, weakest first: each has to win over all before it.
TEST(Ground, TheStrongestMarkCounts) {
  using S = SurfaceKind;
  using T = TravelGround;
  SurfaceMarks marks;
  EXPECT_EQ(found(marks), (Found{S::SOIL, T::SOIL}));
  // The normal has length 1 and leans about 56 degrees from upright; such a steep face without
  // marks is no longer soil.
  EXPECT_EQ(found(marks, HERE, {0.8285, 0.56, 0}), (Found{S::MASONRY, T::COBBLES}));
  marks.surface = S::GRASS;
  EXPECT_EQ(found(marks), (Found{S::GRASS, T::GRASS}));
  marks.paved = true;
  EXPECT_EQ(found(marks), (Found{S::ROAD, T::ASPHALT}));
  // The point lies on the high edge of the water and the low edge of the sand, so sand wins.
  marks.zones = {{Rect::at({3, 0}, {1, 4}), S::WATER}, {Rect::at({3, 4}, {1, 1}), S::SAND}};
  EXPECT_EQ(found(marks), (Found{S::SAND, T::SAND}));
  EXPECT_EQ(found(marks, {4, 0, 4}).surface, S::ROAD) << "high edges lie outside";
  marks.mapped = [](const Vec2& point) { return point == Vec2(3, 4) ? S::ROAD : S::TIMBER; };
  EXPECT_EQ(found(marks), (Found{S::ROAD, T::COBBLES})) << "streets of a plan are cobbled";
  // A thickness of zero is still a mark that has been set.
  marks.armor = 0.0;
  EXPECT_EQ(found(marks), (Found{S::METAL, T::COBBLES}));

  marks.travel_zones = {{Rect::at({3, 4}, {1, 1}), T::GRAVEL}};
  EXPECT_EQ(found(marks), (Found{S::METAL, T::GRAVEL}));
  EXPECT_EQ(found(marks, {5, 0, 4}).ground, T::COBBLES) << "beyond the zones it goes by what shells strike";
  marks.travel_mapped = [](const Vec2&) { return T::WET_MUD; };
  EXPECT_EQ(found(marks).ground, T::WET_MUD);
  marks.travel = T::CONCRETE;
  EXPECT_EQ(found(marks).ground, T::CONCRETE);
}

TEST(Ground, RainTakesGrip) {
  auto track = Ground::grip_limits(TravelGround::GRAVEL, 0.76, 1, false);
  // Still grip is 1.12 times sliding grip here, 0.924 * 1.12 = 1.03488, and 1.15 times in the
  // tire's case below.
  EXPECT_NEAR(track.sliding, 0.924, 1e-12);
  EXPECT_NEAR(track.still, 1.03488, 1e-12);
  auto tire = Ground::grip_limits(TravelGround::SOIL, 1, 0.8, true);
  EXPECT_NEAR(tire.sliding, 0.568, 1e-12);
  EXPECT_NEAR(tire.still, 0.6532, 1e-12);
  // These are soaked without any rain, so full rain takes nothing more from them.
  for (auto soaked : {TravelGround::WET_MUD, TravelGround::PUDDLE}) {
    EXPECT_EQ(Ground::grip_limits(soaked, 1, 1, true).sliding, 1);
    EXPECT_EQ(Ground::moisture(soaked, 0), 1);
  }
  EXPECT_EQ(Ground::moisture(TravelGround::ASPHALT, 0), 0);
}

}  // namespace
}  // namespace tess
