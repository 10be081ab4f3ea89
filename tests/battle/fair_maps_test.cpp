/*
 * Builds the real battle maps and measures whether their starts are fair: ways to the objective of
 * about the same length, and no enemy in view from a start. Both tests lower the static graphics
 * tier before they build a map and set it to MEDIUM at the end, as it would otherwise stay for
 * later tests.
 */
#include <gtest/gtest.h>

#include "battle/crews/level.hpp"
#include "battle/crews/open_ground.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "ground/surfaces.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

// As the crews drive: by road, and round what stands on it.
double way_to_objective(const Battlefield& map, const OpenGround& ground, int team, int slot) {
  const Vec3 objective = map.objective->world_position();
  Vec3 here = map.spawn_pose(team, slot).origin;
  double length = 0;
  // The route's width of 3.6 leaves out streets too narrow for a tank.
  for (const Vec3& corner : map.road_route(here, objective, {.width = 3.6})) {
    // Drives straight to the corner if nothing stands between, otherwise by the points that lead
    // round it.
    const auto leg = ground.straight(here, corner) ? std::vector<Vec3>{corner} : ground.way(here, corner);
    for (const Vec3& next : leg) {
      // The way ends at the edge of the objective's circle, not at its centre: 50 m before the
      // centre of a circle of 20 m, 30 m are still added.
      if (flat_distance(next, objective) < map.objective_radius())
        return length + flat_distance(here, objective) - map.objective_radius();
      length += flat_distance(here, next);
      here = next;
    }
  }
  // No point of the route lies within the circle. The infinite length then fails the limit in the
  // test.
  return INF;
}

// One car too many on a street closes it for tanks.
TEST(FairMaps, LeadBothSidesToTheObjectiveOnEquallyLongWays) {
  Graphics::tier = Graphics::ULTRA_LOW;
  join_maps();
  for (const char* id : {"town", "city", "frontline"}) {
    SCOPED_TRACE(id);
    // A new tree for each map, so that nothing of the one before stands in the way.
    SceneTree tree;
    auto& map = tree.top().add(Loader::take<MapScene>(BattleMaps::find(id)->scene())->make());
    OpenGround ground;
    ground.survey(map);
    for (int slot = 0; slot < 3; ++slot) {
      const double one = way_to_objective(map, ground, 0, slot),
                   other = way_to_objective(map, ground, 1, slot);
      // Both limits are needed: equal ways could both be long detours, and two short enough could
      // still differ too much.
      EXPECT_LT(std::max(one, other), 190) << "slot " << slot;
      EXPECT_NEAR(one, other, 10) << "slot " << slot;
    }
  }
  Graphics::tier = Graphics::MEDIUM;
}

// Who still looks at his controls must not be shot at.
TEST(FairMaps, LetNobodySeeAnEnemyFromHisStart) {
  Graphics::tier = Graphics::ULTRA_LOW;
  join_maps();
  constexpr double EYES = 2.4, HULL = 1;  // m above the ground: a high sight, and what it would see
  for (const char* id : {"town", "city", "frontline", "range"}) {
    SceneTree tree;
    const auto& map = tree.top().add(Loader::take<MapScene>(BattleMaps::find(id)->scene())->make());
    const auto sees = [](const Vec3& from, const Vec3& to) {
      RayHit hit;
      // The cast reports whether something stops the ray, so a free line means seen.
      return !World::current().cast({.from = from + UP * EYES, .to = to + UP * HULL, .mask = Layers::SIGHT},
                                    hit);
    };
    for (int one = 0; one < 3; ++one) {
      for (int other = 0; other < 3; ++other) {
        const Vec3 here = map.spawn_pose(0, one).origin, there = map.spawn_pose(1, other).origin;
        // Asked both ways, because the ray starts at 2.4 m and ends at 1 m: a low wall near one
        // side can hide one and not the other.
        EXPECT_FALSE(sees(here, there) || sees(there, here)) << id << ", starts " << one << " and " << other;
      }
    }
    if (id != std::string_view("city")) continue;  // only there the streets lead from corner to corner
    for (int one = 0; one < 4; ++one) {
      for (int other = 0; other < 4; ++other) {
        const Vec3 here = map.corner_pose(one, Vec2(13)).origin,
                   there = map.corner_pose(other, Vec2(13)).origin;
        // The loops meet each pair of corners in both orders, so one ray per turn is enough; a
        // corner is not tested against itself.
        EXPECT_FALSE(one != other && sees(here, there)) << "corners " << one << " and " << other;
      }
    }
  }
  Graphics::tier = Graphics::MEDIUM;
}

}  // namespace
}  // namespace tess
