/*
 * Checks that the city district offers solid ground, free start places and lanes wide enough for
 * any vehicle. One district is built for the whole suite and only read by the tests. It stands in
 * a bare scene tree with no stage, so the tests work with bodies and routes alone.
 */
#include "maps/greybay_district.hpp"

#include <gtest/gtest.h>

#include "engine/core/text.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "ground/ground.hpp"

namespace tess {
namespace {

constexpr double WIDE = 4;  // m: no vehicle is wider

class District : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    tree = new SceneTree;
    city = &tree->add<GreybayDistrict>("", CityPlan::load());
  }
  static void TearDownTestSuite() { delete tree; }

  static bool is_free(const Transform& place, const Vec3& size) {
    // The box is turned and moved with the pose. It begins 0.3 m above it: at a height of 1.6 the
    // middle is at 1.1 and the top at 1.9.
    return !World::current().in_box(size, place * at({0, 0.3 + size.y / 2, 0}), Layers::SUPPORT);
  }

  static inline SceneTree* tree = nullptr;
  static inline GreybayDistrict* city = nullptr;
};

TEST_F(District, IsOnlyWhatOneCanTouchWhenNobodyLooks) {
  // Nothing to draw may be made here, while the ground below must still be a body that can be
  // classified.
  EXPECT_TRUE(city->below<MeshNode>().empty());
  EXPECT_TRUE(city->below<BatchNode>().empty());
  const auto* ground = city->child<StaticBody>("City ground");
  EXPECT_EQ(Ground::classify(*ground, {2, 0, -30}, UP), TravelGround::ASPHALT);
  EXPECT_EQ(Ground::classify(*ground, {27, 0, 14}, UP), TravelGround::CONCRETE);
  EXPECT_EQ(Surfaces::at(*ground, {2, 0, -30}, UP), SurfaceKind::ROAD);
}

TEST_F(District, LeavesRoomForTeamsAndForThoseWhoFightAlone) {
  const Vec3 tank{3.6, 1.6, 8};
  for (int team = 0; team < 2; ++team)
    for (int slot = 0; slot < 3; ++slot)
      for (const double along : {-8.0, 0.0, 8.0, 16.0})
        EXPECT_TRUE(is_free(city->spawn_pose(team, slot) * at(FORWARD * along), tank))
            << "team " << team << ", slot " << slot << ", " << along << " m ahead";
  for (int player = 0; player < 4; ++player) {
    EXPECT_TRUE(is_free(city->corner_pose(player, {13, 13}), tank)) << player;
    EXPECT_TRUE(is_free(city->corner_pose(player, {13, 31}), tank)) << player;
    // From the corner to the middle of the map; the vehicle must face less than 90 degrees away
    // from it.
    const Vec3 way = city->on_ground({0, 0}) - city->corner_pose(player, {13, 13}).origin;
    EXPECT_GT(dot(city->corner_pose(player, {13, 13}).direction(FORWARD), way), 0);
  }
}

TEST_F(District, HasLanesThatLeadEverywhere) {
  std::vector<Vec3> places{city->objective->position(), city->support_point(0), city->support_point(1)};
  for (int team = 0; team < 2; ++team)
    for (int slot = 0; slot < 3; ++slot) places.push_back(city->spawn_pose(team, slot).origin);
  for (int player = 0; player < 4; ++player) {
    places.push_back(city->patrol_point(player, 0));
    // Corners count as well: 3 points, 6 starts and two places for each of 4 players make 17, so
    // 289 pairs.
    places.push_back(city->corner_pose(player, {13, 13}).origin);
  }
  const Traveller who{.width = WIDE};
  for (const Vec3& from : places) {
    for (const Vec3& to : places) {
      const auto way = city->road_route(from, to, who, NOWHERE);
      ASSERT_FALSE(way.empty()) << from.x << ", " << from.z << " to " << to.x << ", " << to.z;
      // Every leg is checked, beginning with the one from the place itself to the first point of
      // the route. A route that exists but is too narrow somewhere for 4 m fails here.
      Vec3 last = from;
      for (const Vec3& next : way) {
        EXPECT_TRUE(city->passage_open(last, next, WIDE))
            << last.x << ", " << last.z << " to " << next.x << ", " << next.z;
        last = next;
      }
    }
  }
  // The third point of player 0's round is the first of player 3's.
  EXPECT_EQ(city->patrol_point(3, 0), city->patrol_point(0, 2)) << "they drive around the same ring";
  // Near and in plain view: straight there, but not through something that stands in the way.
  const Vec3 here{0, 0, -100}, there{0, 0, -75};
  // The two are 25 m apart with nothing between them, so the route is just the goal, with no
  // detour over the lanes.
  EXPECT_EQ(city->road_route(here, there, who, NOWHERE), std::vector{there});
  // The obstacle is 1 m off the line, inside the 2 m that a width of 4 takes up on either side.
  EXPECT_FALSE(city->passage_open(here, there, WIDE, {1, 0, -88}));
  EXPECT_FALSE(city->passage_open({-40, 0, -60}, {0, 0, -60}, WIDE)) << "houses stand between them";
}

}  // namespace
}  // namespace tess
