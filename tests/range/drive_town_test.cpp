// A tank follows the roads of the border town from one team's start to the other's.

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "maps/border_town.hpp"
#include "settings/graphics.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {
namespace {

TEST(BorderTown, IsCrossedWithoutGettingStuck) {
  Graphics::tier = Graphics::ULTRA_LOW;
  SceneTree tree;
  auto& town = tree.add<BorderTown>("", TownPlan::load());
  const auto sample = std::ranges::find(Samples::SAMPLES, "heavy_assault_tank", &Samples::Sample::stem);
  const Blueprint blueprint = Compiler::compile(Samples::read(sample->id)->design);
  const Transform start = town.spawn_pose(0, 0);
  const Vec3 goal = town.spawn_pose(1, 0).origin;
  auto prepared = Vehicle::prepare(blueprint, start.origin);
  // Takes the heading from the spawn but keeps the position that prepare() has chosen.
  prepared->set_pose({start.basis, prepared->position()});
  auto& tank = tree.top().add(std::move(prepared));
  tank.set_engine(true, true);

  const double width = 4;
  const auto way = town.road_route(start.origin, goal, {.width = width}, NOWHERE);
  ASSERT_GT(way.size(), 5u);
  std::size_t next = 0;
  double seconds = 0, since = 0;
  Vec3 last = tank.position();
  for (; next < way.size() && seconds < 120; seconds += SceneTree::STEP) {
    const Vec3 away = way[next] - tank.position();
    // Measured on the plan, so a difference in height cannot keep a point from counting as
    // reached. Several close points may be passed without a frame between them.
    if (length(Vec2(away.x, away.z)) < 6) {
      ++next;
      continue;
    }
    // Steering is proportional to the angle and against its sign: full lock from about 0.56 rad
    // (32°). Beyond 0.9 rad (52°) the throttle drops to 0.25, so the tank turns before it runs on.
    const double turn = signed_angle(tank.world().direction(FORWARD), {away.x, 0, away.z}, UP);
    tank.controls = {clamp(-1.8 * turn, -1, 1), std::abs(turn) > 0.9 ? 0.25 : 0.85};
    tree.frame(SceneTree::STEP);
    // Progress is judged every 6 s by the straight distance from the last place, so turning on the
    // spot or rocking to and fro counts as hanging.
    if ((since += SceneTree::STEP) < 6) continue;
    ASSERT_GT(distance(tank.position(), last), 3) << "it hangs at " << last.x << ", " << last.z;
    last = tank.position();
    since = 0;
  }
  EXPECT_EQ(next, way.size()) << "after " << seconds << " s";
  // Still upright at the end: 0.9 allows a lean of about 26°.
  EXPECT_GT(tank.world().direction(UP).y, 0.9);
  Graphics::tier = Graphics::MEDIUM;
}

}  // namespace
}  // namespace tess
