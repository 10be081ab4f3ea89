/*
 * Checks the border town's ground, start places and roads against the physics world. The town is
 * built once for the whole suite and shared by the tests, which only read it. obstacle() is the
 * common probe: it asks whether a box of a vehicle's size would touch anything solid at a place.
 */
#include "maps/border_town.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "ground/ground.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

constexpr double WIDE = 4;  // m: no vehicle is wider

class Town : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // Set before the town is built, as building may depend on it; the teardown puts the medium
    // tier back for the suites that follow.
    Graphics::tier = Graphics::ULTRA_LOW;
    tree = new SceneTree;
    town = &tree->add<BorderTown>("", TownPlan::load());
  }
  static void TearDownTestSuite() {
    delete tree;
    Graphics::tier = Graphics::MEDIUM;
  }

  // What a vehicle there would stand in; empty when the place is free.
  static std::string obstacle(const Vec2& point, const Vec3& forward, const Vec3& size) {
    // The box begins 0.5 m above the ground, so low edges and slopes don't count. With a height of
    // 1.6 its middle is at 1.3 and it reaches from 0.5 to 2.1.
    const Vec3 middle = town->on_ground(point) + UP * (0.5 + size.y / 2);
    const Body* found = World::current().in_box(size, {facing(forward), middle}, Layers::SUPPORT);
    return found ? Text::format("%s of %s at %.0f, %.0f", found->name(), found->parent()->name(), point.x,
                                point.y)
                 : "";
  }

  static inline SceneTree* tree = nullptr;
  // Owned by the tree and gone with it.
  static inline BorderTown* town = nullptr;
};

TEST_F(Town, LooksAsItFeels) {
  // A fixed seed, so a failure comes back at the same points.
  Random random(7);
  const auto* ground = town->child<StaticBody>("Terrain");
  RayHit hit;
  for (int i = 0; i < 1000; ++i) {
    const Vec2 point(random.real(-122, 122), random.real(-123, 123));
    // Falls from 60 to -60. Whatever else it meets first is added to the exceptions and the ray is
    // cast again, until it hits the terrain or nothing.
    Ray down{.from = {point.x, 60, point.y}, .to = {point.x, -60, point.y}, .mask = Layers::SUPPORT};
    while (World::current().cast(down, hit) && hit.body.get() != ground) down.except.push_back(hit.body);
    ASSERT_TRUE(hit);
    ASSERT_NEAR(hit.point.y, town->elevation(point), 1e-4) << point.x << ", " << point.y;
  }
  const struct {
    Vec2 at;
    TravelGround ground;
  } places[] = {
      {{6, 4}, TravelGround::COBBLES}, {{-80, 5.6}, TravelGround::SOIL}, {{50, -100}, TravelGround::SOIL}};
  for (const auto& [at, kind] : places)
    EXPECT_EQ(Ground::classify(*ground, town->on_ground(at), UP), kind) << at.x << ", " << at.y;
}

TEST_F(Town, LeavesRoomForTeamsAndForThoseWhoFightAlone) {
  const Vec3 tank{3.6, 1.6, 8};
  for (int team = 0; team < 2; ++team) {
    for (int slot = 0; slot < 3; ++slot) {
      const Transform start = town->spawn_pose(team, slot);
      const Vec3 ahead = start.direction(FORWARD);
      // A positive product means less than 90 degrees between the way it faces and the way to the
      // middle.
      EXPECT_GT(dot(ahead, town->on_ground({0, 0}) - start.origin), 0) << "it faces into the map";
      // The tank is 8 m long, so the four boxes lie end to end, from 12 m behind the start to 20 m
      // ahead of it.
      for (const double along : {-8.0, 0.0, 8.0, 16.0}) {
        const Vec3 place = start.origin + ahead * along;
        const Vec2 point(place.x, place.z);
        EXPECT_EQ(obstacle(point, ahead, tank), "");
        EXPECT_NEAR(town->elevation(point), start.origin.y, 0.6) << "team " << team << ", slot " << slot;
        // Even the outer places keep 4 m from the edge of the map.
        EXPECT_TRUE(town->bounds.grown(-4).contains(point));
      }
    }
  }
  for (int player = 0; player < 4; ++player) {
    int free = 0;
    for (const double inset : {13.0, 22.0, 31.0, 40.0, 49.0}) {
      const Transform start = town->corner_pose(player, Vec2(inset));
      free += obstacle({start.origin.x, start.origin.z}, start.direction(FORWARD), tank).empty();
    }
    // Some places in a corner may be built over; three of the five have to be free.
    EXPECT_GE(free, 3) << "corner " << player;
  }
}

TEST_F(Town, HasRoadsThatLeadEverywhere) {
  std::vector<Vec3> places{town->objective->position(), town->support_point(0), town->support_point(1)};
  for (int team = 0; team < 2; ++team)
    for (int slot = 0; slot < 3; ++slot) places.push_back(town->spawn_pose(team, slot).origin);
  for (int player = 0; player < 4; ++player) places.push_back(town->patrol_point(player, 0));
  const Traveller who{.width = WIDE};
  // 3 points, 6 starts and 4 patrol points make 13 places, so 169 pairs, a place with itself
  // included.
  for (const Vec3& from : places)
    for (const Vec3& to : places) EXPECT_FALSE(town->road_route(from, to, who, NOWHERE).empty());

  // Nothing solid stands on them.
  const auto& plan = town->plan();
  for (const auto& road : plan.roads) {
    for (std::size_t i = 1; i < road.way.size(); ++i) {
      const Vec2 from = plan.junctions[road.way[i - 1]].at, to = plan.junctions[road.way[i]].at;
      const Vec3 way = town->on_ground(to) - town->on_ground(from);
      // Steps of 2 m, as t runs from 0 to 1 over the whole road: one of 50 m adds 0.04 each time.
      for (double t = 0; t <= 1; t += 2 / length(way)) {
        const Vec2 point = lerp(from, to, t);
        if (length(point - plan.market) < 5) continue;  // one drives around the fountain
        EXPECT_EQ(obstacle(point, way, {WIDE, 1.4, 1.5}), "");
      }
    }
  }
}

}  // namespace
}  // namespace tess
