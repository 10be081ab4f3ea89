/*
 * Checks how roads are chosen on a small graph made by hand, and then the proving ground itself:
 * what stands where, what stops a ray on which layer, and where its routes lead. The map is built
 * either at once, by adding it to a tree, or in steps, for which `staged_build` is set before it
 * is added and each step is then run in order. FieldOfBattle does the latter for the last two
 * tests, which compare the ground with the height the map tells of and push vehicle-sized boxes
 * along starts and routes.
 */
#include "maps/proving_ground.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "ground/surfaces.hpp"

namespace tess {
namespace {

using Way = std::vector<Vec3>;

// Widths are tried on both sides of each limit: a road of 6 m takes 5.35 but not 5.5, and one of 9
// m takes 5.5 but not 8.5. So a road must be more than half a metre wider than the vehicle.
TEST(RoadGraph, TakesTheCheapestWayThatIsWideEnough) {
  RoadGraph graph;
  // Points are numbered in the order they are added, and `connect` goes by these numbers. Over
  // point 1 it is 20 m to the end, over point 3 about 31.2 m.
  for (const Vec3& at : {Vec3(0.0), Vec3(10, 0, 0), Vec3(20, 0, 0), Vec3(10, 0, 12)}) graph.add_point(at);
  graph.connect(0, 1, 6);
  graph.connect(1, 2, 6);
  graph.connect(0, 3, 9, true);
  graph.connect(3, 2, 9, true);
  const Vec3 end{20, 0, 0};
  const Way straight{{0, 0, 0}, {10, 0, 0}, end}, around{{0, 0, 0}, {10, 0, 12}, end};

  EXPECT_EQ(graph.route({}, end, {.width = 3}), straight);
  EXPECT_EQ(graph.route({}, end, {.width = 5.35}), straight);
  EXPECT_EQ(graph.route({}, end, {.width = 5.5}), around) << "too wide for the short way";
  // The fourth argument is a place that is blocked; it lies 1 m from the middle point of the short
  // way.
  EXPECT_EQ(graph.route({}, end, {.width = 3}, {10, 0, -1}), around) << "something stands on the short way";
  // No road is wide enough, and an empty way says so.
  EXPECT_TRUE(graph.route({}, end, {.width = 8.5}).empty());
  // Both ends lie along the same road, so the way leads from one to the other without a detour to
  // a point of the graph.
  EXPECT_EQ(graph.route({1, 0, 0}, {3, 0, 0}, {.width = 3}), (Way{{0, 0, 0}, {3, 0, 0}}));
  // A wheeled vehicle drives far to keep out of the mud and to turn gently.
  graph.add_point({10, 0, -13});
  // Over the new point it is about 32.8 m, 1.6 m more than over point 3, and both are wide enough.
  // Length alone would not choose it, so the turn radius and the grip must.
  graph.connect(0, 4, 9);
  graph.connect(4, 2, 9);
  EXPECT_EQ(graph.route({}, end, {.width = 5.5, .turn_radius = 6, .field_grip = 0.4})[1].z, -13);
}

TEST(ProvingGround, IsBuiltAtOnceOrInStepsAndKnowsItsPlaces) {
  SceneTree tree;
  auto& field = tree.add<ProvingGround>();
  EXPECT_EQ(field.name(), "试车场");
  EXPECT_FALSE(field.objective) << "nobody fights for it in free driving";
  ASSERT_EQ(field.targets.size(), 5u);
  // The point is given in the target's own space and turned into the world's. The answer is
  // compared by address, so it must point into `targets` itself.
  EXPECT_EQ(field.target_at(field.targets[3].body->world() * Vec3(-1.3, 1, 0.1)), &field.targets[3]);

  // What a ray and what a vehicle meet where the fence, a wall and the yard are.
  tree.frame(SceneTree::STEP);
  // Names what a ray meets first, without the number at its end: "Target 3" becomes "Target ", its
  // space kept. A ray that meets nothing gives an empty string.
  auto across = [](const Vec3& from, const Vec3& to, std::uint32_t mask) {
    RayHit hit;
    if (!World::current().cast({.from = from, .to = to, .mask = mask}, hit)) return std::string();
    return hit.body->name().substr(0, hit.body->name().find_last_not_of("0123456789") + 1);
  };
  // The same ray twice: the rail stops a shot, but is not there for what asks for support.
  EXPECT_EQ(across({-58, 1.02, 0}, {-63, 1.02, 0}, Layers::SHOT), "Fence rail");
  EXPECT_EQ(across({-58, 1.02, 0}, {-63, 1.02, 0}, Layers::SUPPORT), "");
  EXPECT_EQ(across({0, 1.4, 40}, {0, 1.4, -70}, Layers::SHOT), "Target ");
  EXPECT_EQ(across({0, 2, 90}, {0, 2, 110}, Layers::BORDER), "Border");
  EXPECT_EQ(across({0, 2, 90}, {0, 2, 110}, Layers::SIGHT), "") << "shells and eyes pass it";

  EXPECT_EQ(field.spawn_pose(0, 1).origin, field.on_ground({-8.8, 88}));
  const Transform second = field.spawn_pose(1, 2);
  // Takes the height of the start, so that only the heading counts. A dot product above 0.99
  // allows about 8 degrees beside the middle.
  const Vec3 middle(field.bounds.center().x, second.origin.y, field.bounds.center().y);
  EXPECT_GT(dot(second.direction(FORWARD), normalized(middle - second.origin)), 0.99);
  const Vec3 north{0, 0, -120}, south{0, 0, 40};
  Way way = field.road_route(north, south, {.width = 3}, NOWHERE);
  const Way through{north,
                    field.on_ground({36.5, -99}),
                    field.on_ground({36.5, -66}),
                    field.on_ground({20.5, -57}),
                    field.on_ground({20.5, -37}),
                    south};
  EXPECT_EQ(way, through);
  // The way back must be the same points in reverse, so no road may cost more in one direction
  // than in the other.
  way = field.road_route(south, north, {.width = 3}, NOWHERE);
  std::ranges::reverse(way);
  EXPECT_EQ(way, through);
  // Something stands in the way: past it, but never out of the field.
  way = field.road_route({124, 0, 0}, {124, 0, 40}, {.width = 3}, {124, 0, 20});
  ASSERT_EQ(way.size(), 3u);
  // It passes 7 m beside the blocked place, on the side of the middle of the field.
  EXPECT_EQ(way[1], field.on_ground({117, 20}));
}

TEST(ProvingGround, HasAnObjectiveInBattlesOnly) {
  SceneTree tree;
  for (const bool enabled : {true, false}) {
    auto made = std::make_unique<ProvingGround>();
    // Must be set before the map joins the tree, where it would otherwise be built at once; the
    // check for children below relies on that.
    made->staged_build = true;
    made->objective_enabled = enabled;
    auto& field = tree.top().add(std::move(made));
    EXPECT_TRUE(field.children().empty());
    for (int step = 0; step < field.build_steps; ++step) field.build_step(step);
    EXPECT_EQ(bool(field.objective), enabled);
    EXPECT_LT(distance(field.patrol_point(0, 1), field.patrol_point(1, 0)), 4)
        << "one follows the other around";
    EXPECT_LT(dot(field.corner_pose(3, {13, 22}).direction(FORWARD), Vec3(1, 0, 1)), 0);
    // Both rounds use the same tree, so the first field goes before the second comes.
    field.free();
  }
}

// As it is built for a battle.
class FieldOfBattle : public testing::Test {
 protected:
  // `objective_enabled` is left as it is by default; the test of the ways needs the objective that
  // this gives.
  FieldOfBattle() {
    auto made = std::make_unique<ProvingGround>();
    made->staged_build = true;
    field = &tree.top().add(std::move(made));
    for (int step = 0; step < field->build_steps; ++step) field->build_step(step);
  }
  // Names what a box of this size would touch at a place, or returns an empty string if it is
  // free. The height of `place` is ignored: the box stands 0.5 m above the ground, so one 1.6 m
  // high reaches from 0.5 to 2.1 m. The soil is left out.
  std::string obstacle(const Vec3& place, const Vec3& forward, const Vec3& size) const {
    const Vec3 middle = field->on_ground({place.x, place.z}) + UP * (0.5 + size.y / 2);
    const Body* found =
        World::current().in_box(size, {facing(forward), middle}, Layers::SUPPORT, field->soil);
    return found ? Text::format("%s at %.0f, %.0f", found->name(), place.x, place.z) : "";
  }
  SceneTree tree;
  // Owned by the tree.
  ProvingGround* field = nullptr;
};

TEST_F(FieldOfBattle, IsAsHighAsItSays) {
  Random random(31);
  ASSERT_EQ(field->soil.size(), 1u);
  RayHit hit;
  for (int i = 0; i < 1000; ++i) {
    const Vec2 point(random.real(-128, 128), random.real(-138, 98));
    // Falls through whatever stands on the ground: each body met that is not earth is excepted and
    // the ray cast again. The backstop counts as earth because `elevation` includes it.
    Ray down{.from = {point.x, 60, point.y}, .to = {point.x, -60, point.y}, .mask = Layers::SUPPORT};
    const auto is_earth = [&] { return hit.body == field->soil[0] || hit.body->name() == "Earth backstop"; };
    while (World::current().cast(down, hit) && !is_earth()) down.except.push_back(hit.body);
    ASSERT_TRUE(hit);
    ASSERT_NEAR(hit.point.y, field->elevation(point), 1e-3) << point.x << ", " << point.y;
  }
}

TEST_F(FieldOfBattle, HasWaysPastEverythingThatStandsThere) {
  constexpr double WIDE = 4;  // m: no vehicle is wider
  const Vec3 tank{3.6, 1.6, 8};
  std::vector<Vec3> places{field->objective->position(), field->support_point(0), field->support_point(1)};
  // Notes a start as a place for the routes below and checks that a tank fits there. Its box is 8
  // m long, so steps of 8 m leave no gap: 0, 8 and 16 cover from 4 m behind the start to 20 m
  // ahead.
  const auto starts_at = [&](const Transform& start, std::initializer_list<double> free) {
    places.push_back(start.origin);
    const Vec3 ahead = start.direction(FORWARD);
    for (const double along : free) EXPECT_EQ(obstacle(start.origin + ahead * along, ahead, tank), "");
  };
  for (int team = 0; team < 2; ++team)
    for (int slot = 0; slot < 3; ++slot) starts_at(field->spawn_pose(team, slot), {0, 8, 16});
  for (int player = 0; player < 4; ++player) starts_at(field->corner_pose(player, Vec2(13)), {0, 8});

  // 13 places make 169 pairs, each also with itself. Such a way must have two points as well, but
  // a leg without length is not walked.
  for (const Vec3& from : places) {
    for (const Vec3& to : places) {
      const Way way = field->road_route(from, to, {.width = WIDE}, NOWHERE);
      ASSERT_GE(way.size(), 2u);
      for (std::size_t i = 1; i < way.size(); ++i)
        for (double along = 0, all = distance(way[i - 1], way[i]); along < all; along += 1.5)
          ASSERT_EQ(obstacle(lerp(way[i - 1], way[i], along / all), way[i] - way[i - 1], {WIDE, 1.4, 1.5}),
                    "")
              << from.x << ", " << from.z << " to " << to.x << ", " << to.z;
    }
  }
}

}  // namespace
}  // namespace tess
