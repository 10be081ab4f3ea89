/*
 * Checks the shattered frontline on one map, which is built at the lowest tier before the first
 * test and shared by all of them. What a test changes would be seen by the next, so those that
 * make the map wet dry it again. Rays compare the ground with the height the map tells of, and
 * boxes as large as vehicles look for obstacles at the starts and along the planned lanes. The
 * rest is about rain, puddles and the view between the teams.
 */
#include "maps/shattered_frontline.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

constexpr double WIDE = 4;  // m: no vehicle is wider

class Frontline : public testing::Test {
 protected:
  // GoogleTest calls this once, before the first test of the suite. The tier comes first, since
  // the map is built as soon as it is added.
  static void SetUpTestSuite() {
    Graphics::tier = Graphics::ULTRA_LOW;
    tree = new SceneTree;
    front = &tree->add<ShatteredFrontline>("", FrontPlan::load());
  }
  // The tree owns the map, so `front` points to nothing after this. The tier is static and would
  // otherwise stay low for other suites.
  static void TearDownTestSuite() {
    delete tree;
    Graphics::tier = Graphics::MEDIUM;
  }
  // Names what a box would touch, or returns an empty string if the place is free. Its underside
  // is 0.6 m above the ground: a box of 1.4 m reaches up to 2 m. The soil is left out, or slopes
  // would count as obstacles.
  static std::string obstacle(const Vec2& point, const Vec3& forward, const Vec3& size) {
    const Vec3 middle = front->on_ground(point) + UP * (0.6 + size.y / 2);
    const Body* found =
        World::current().in_box(size, {facing(forward), middle}, Layers::SUPPORT, front->soil);
    return found ? Text::format("%s at %.0f, %.0f", found->name(), point.x, point.y) : "";
  }

  static inline SceneTree* tree = nullptr;
  static inline ShatteredFrontline* front = nullptr;
};

TEST_F(Frontline, IsAsHighAsItSays) {
  Random random(31);
  const auto* ground = front->child<StaticBody>("Frontline heightfield");
  RayHit hit;
  for (int i = 0; i < 1000; ++i) {
    const Vec2 point(random.real(-120, 120), random.real(-144, 144));
    // Whatever is not the heightfield is excepted and the ray cast again, so wrecks or walls on a
    // point do not hide the ground from it.
    Ray down{.from = {point.x, 60, point.y}, .to = {point.x, -60, point.y}, .mask = Layers::SUPPORT};
    while (World::current().cast(down, hit) && hit.body.get() != ground) down.except.push_back(hit.body);
    ASSERT_TRUE(hit);
    ASSERT_NEAR(hit.point.y, front->elevation(point), 1e-3) << point.x << ", " << point.y;
  }
}

TEST_F(Frontline, DriesAfterRain) {
  // Colour and roughness of every material in use below the map. The address is the key, so a
  // material shared by many parts appears once.
  const auto look = [] {
    std::map<const Material*, std::pair<Color, double>> all;
    for (const auto* part : front->below<Drawable>())
      for (int i = 0; part->shown_mesh() && i < part->shown_mesh()->size(); ++i)
        if (const auto& material = part->active_material(i))
          all[material.get()] = {material->albedo, material->roughness};
    return all;
  };
  front->set_weather_wetness(0);
  const auto dry = look();
  front->set_weather_wetness(1);
  const auto wet = look();
  // Goes by green alone. `at` throws for a material that was not there when dry, so rain has to
  // change the materials in use and not put others in their place.
  const auto darker = std::ranges::count_if(
      wet, [&](const auto& one) { return one.second.first.g < dry.at(one.first).first.g; });
  EXPECT_GE(darker, 4) << "plaster, bricks, stone and timber";
  front->set_weather_wetness(0);
  // Compared exactly: drying has to bring back the very same numbers, without a trace of rounding.
  EXPECT_EQ(look(), dry);
}

TEST_F(Frontline, HidesTheTeamsFromEachOther) {
  RayHit hit;
  // All nine pairs of starts, each seen from 2.5 m above the ground of one to 2.5 m above that of
  // the other. The soil is not excepted, so a hill may hide them, too.
  for (int slot = 0; slot < 3; ++slot)
    for (int other = 0; other < 3; ++other)
      EXPECT_TRUE(World::current().cast({.from = front->spawn_pose(0, slot).origin + UP * 2.5,
                                         .to = front->spawn_pose(1, other).origin + UP * 2.5,
                                         .mask = Layers::SUPPORT},
                                        hit));
}

TEST_F(Frontline, HasWaterInItsCraters) {
  const auto& plan = front->plan();
  ASSERT_GT(plan.puddles.size(), 10u);
  const auto* ground = front->child<StaticBody>("Frontline heightfield");
  for (const auto& puddle : plan.puddles) {
    const Vec3 middle = front->on_ground(puddle.at);
    EXPECT_EQ(Ground::classify(*ground, middle, UP), TravelGround::PUDDLE);
    EXPECT_EQ(Surfaces::at(*ground, middle, UP), SurfaceKind::WATER);
    // Looks at the rim every 30 degrees, at one and a half times the radius: 3 m from the middle
    // of a puddle of 2 m. Everywhere it must be over 12 cm higher than the middle.
    for (double turn = 0; turn < TAU; turn += TAU / 12)
      EXPECT_GT(front->elevation(puddle.at + Vec2(std::cos(turn), std::sin(turn)) * 1.5 * puddle.radius),
                middle.y + 0.12)
          << "it would run off";
  }
  auto& water = *front->child<MeshNode>("Crater water");
  front->set_weather_wetness(1);
  EXPECT_NEAR(water.scale().x, 1.21, 1e-9);
  // Also leaves the shared map dry for the tests that follow.
  front->set_weather_wetness(0);
  EXPECT_NEAR(water.scale().x, 1, 1e-9);
}

TEST_F(Frontline, LeavesRoomForTeamsAndForThoseWhoFightAlone) {
  const Vec3 tank{3.6, 1.6, 8};
  // A tank's box is 8 m long, so the distances from -8 to 16 below join without a gap and keep a
  // start free from 12 m behind it to 20 m ahead.
  const auto free = [&](const Transform& start, double along) {
    const Vec3 ahead = start.direction(FORWARD), place = start.origin + ahead * along;
    return obstacle({place.x, place.z}, ahead, tank);
  };
  for (int team = 0; team < 2; ++team)
    for (int slot = 0; slot < 3; ++slot)
      for (const double along : {-8.0, 0.0, 8.0, 16.0})
        EXPECT_EQ(free(front->spawn_pose(team, slot), along), "");
  for (int player = 0; player < 4; ++player) EXPECT_EQ(free(front->corner_pose(player, Vec2(13)), 0), "");
}

TEST_F(Frontline, HasWaysThatLeadEverywhere) {
  const auto& plan = front->plan();
  std::vector<Vec3> places{front->objective->position(), front->support_point(0), front->support_point(1)};
  for (int team = 0; team < 2; ++team)
    for (int slot = 0; slot < 3; ++slot) places.push_back(front->spawn_pose(team, slot).origin);
  for (int player = 0; player < 4; ++player) places.push_back(front->corner_pose(player, Vec2(13)).origin);
  // All 169 pairs of the 13 places, each also with itself; here it matters only that there is a
  // way.
  for (const Vec3& from : places)
    for (const Vec3& to : places) EXPECT_FALSE(front->road_route(from, to, {.width = WIDE}, NOWHERE).empty());
  const Vec3 start = front->on_ground({0, -110});
  // The two points are about 8.2 m apart, and the way is a single point.
  EXPECT_EQ(front->road_route(start, front->on_ground({-2, -118}), {.width = WIDE}, NOWHERE).size(), 1u)
      << "it is near, and nothing stands in between";
  for (const auto& route : plan.lanes.routes) {
    for (std::size_t i = 1; i < route.way.size(); ++i) {
      const Vec3 from = front->on_ground(plan.lanes.nodes[route.way[i - 1]]),
                 to = front->on_ground(plan.lanes.nodes[route.way[i]]);
      Vec3 last = from;
      // A step is 1.5 m, as a share of the leg: 0.05 for one of 30 m. The boxes below are 1.5 m
      // long, so they join.
      for (double t = 0; t <= 1; t += 1.5 / distance(from, to)) {
        const Vec3 way = lerp(from, to, t), point = front->on_ground({way.x, way.z});
        // Height is taken from the ground at each step, not from the straight line between the
        // nodes. 0.49 m in 1.5 m is a slope of about 18 degrees.
        EXPECT_LT(std::abs(point.y - last.y), 0.49) << "steep at " << point.x << ", " << point.z;
        last = point;
        EXPECT_EQ(obstacle({point.x, point.z}, to - from, {WIDE, 1.4, 1.5}), "");
      }
    }
  }
}

}  // namespace
}  // namespace tess
