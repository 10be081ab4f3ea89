#include "maps/shattered_frontline.hpp"

#include <gtest/gtest.h>

#include "engine/core/text.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

constexpr double WIDE = 4;  // m: no vehicle is wider

class Frontline : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    Graphics::tier = Graphics::ULTRA_LOW;
    tree = new SceneTree;
    front = &tree->add<ShatteredFrontline>("", FrontPlan::load());
  }
  static void TearDownTestSuite() {
    delete tree;
    Graphics::tier = Graphics::MEDIUM;
  }
  static std::string obstacle(const Vec2& point, const Vec3& forward, const Vec3& size) {
    const Vec3 middle = front->on_ground(point) + UP * (0.6 + size.y / 2);
    const Body* found = World::current().in_box(size, {facing(forward), middle}, Layers::SUPPORT);
    return found ? Text::format("%s at %.0f, %.0f", found->name(), point.x, point.y) : "";
  }

  static inline SceneTree* tree = nullptr;
  static inline ShatteredFrontline* front = nullptr;
};

TEST_F(Frontline, HasWaterInItsCraters) {
  const auto& plan = front->plan();
  ASSERT_GT(plan.puddles.size(), 10u);
  const auto* ground = front->child<StaticBody>("Frontline heightfield");
  for (const auto& puddle : plan.puddles) {
    const Vec3 middle = front->on_ground(puddle.at);
    EXPECT_EQ(Ground::classify(*ground, middle, UP), TravelGround::PUDDLE);
    EXPECT_EQ(Surfaces::at(*ground, middle, UP), SurfaceKind::WATER);
    EXPECT_GT(front->elevation(puddle.at + Vec2(2.2 * puddle.radius, 0)), middle.y + 0.1)
        << "it would run off";
  }
  auto& water = *front->child<MeshNode>("Crater water");
  front->set_weather_wetness(1);
  EXPECT_NEAR(water.scale().x, 1.21, 1e-9);
  front->set_weather_wetness(0);
  EXPECT_NEAR(water.scale().x, 1, 1e-9);
}

TEST_F(Frontline, LeavesRoomForTeamsAndForThoseWhoFightAlone) {
  const Vec3 tank{3.6, 1.6, 8};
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
  for (const Vec3& from : places)
    for (const Vec3& to : places) EXPECT_FALSE(front->road_route(from, to, {.width = WIDE}, NOWHERE).empty());
  for (const auto& route : plan.routes) {
    for (std::size_t i = 1; i < route.way.size(); ++i) {
      const Vec3 from = front->on_ground(plan.nodes[route.way[i - 1]]),
                 to = front->on_ground(plan.nodes[route.way[i]]);
      for (double t = 0; t <= 1; t += 2 / distance(from, to)) {
        const Vec3 point = lerp(from, to, t);
        EXPECT_EQ(obstacle({point.x, point.z}, to - from, {WIDE, 1.4, 1.5}), "");
      }
    }
  }
}

}  // namespace
}  // namespace tess
