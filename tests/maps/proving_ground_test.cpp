#include "maps/proving_ground.hpp"

#include <gtest/gtest.h>

#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "ground/surfaces.hpp"

namespace tess {
namespace {

using Way = std::vector<Vec3>;

TEST(RoadGraph, TakesTheCheapestWayThatIsWideEnough) {
  RoadGraph graph;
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
  EXPECT_EQ(graph.route({}, end, {.width = 3}, {10, 0, -1}), around) << "something stands on the short way";
  EXPECT_TRUE(graph.route({}, end, {.width = 8.5}).empty());
  EXPECT_EQ(graph.route({1, 0, 0}, {3, 0, 0}, {.width = 3}), (Way{{0, 0, 0}, {3, 0, 0}}));
  // A wheeled vehicle drives far to keep out of the mud and to turn gently.
  graph.add_point({10, 0, -13});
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
  EXPECT_EQ(field.target_of(*field.targets[3].body), &field.targets[3]);

  // What a ray and what a vehicle meet where the fence, a wall and the yard are.
  tree.frame(SceneTree::STEP);
  auto across = [](const Vec3& from, const Vec3& to, std::uint32_t mask) {
    RayHit hit;
    if (!World::current().cast({.from = from, .to = to, .mask = mask}, hit)) return std::string();
    return hit.body->name().substr(0, hit.body->name().find_last_not_of("0123456789") + 1);
  };
  EXPECT_EQ(across({-58, 1.02, 0}, {-63, 1.02, 0}, Layers::SHOT), "Fence rail");
  EXPECT_EQ(across({-58, 1.02, 0}, {-63, 1.02, 0}, Layers::SUPPORT), "");
  EXPECT_EQ(across({0, 1.4, 40}, {0, 1.4, -70}, Layers::SHOT), "Target ");
  EXPECT_EQ(across({0, 2, 90}, {0, 2, 110}, Layers::SUPPORT), "Boundary");

  EXPECT_EQ(field.spawn_pose(0, 1).origin, field.on_ground({-8.8, 88}));
  EXPECT_GT(field.spawn_pose(1, 2).direction(FORWARD).z, 0.999);
  const Vec3 north{0, 0, -120}, south{0, 0, 40};
  Way way = field.road_route(north, south, {.width = 3}, NOWHERE);
  const Way through{north,
                    field.on_ground({36.5, -99}),
                    field.on_ground({36.5, -66}),
                    field.on_ground({20.5, -57}),
                    field.on_ground({20.5, -37}),
                    south};
  EXPECT_EQ(way, through);
  way = field.road_route(south, north, {.width = 3}, NOWHERE);
  std::ranges::reverse(way);
  EXPECT_EQ(way, through);
  // Something stands in the way: past it, but never out of the field.
  way = field.road_route({124, 0, 0}, {124, 0, 40}, {.width = 3}, {124, 0, 20});
  ASSERT_EQ(way.size(), 3u);
  EXPECT_EQ(way[1], field.on_ground({117, 20}));
}

TEST(ProvingGround, HasAnObjectiveInBattlesOnly) {
  SceneTree tree;
  for (const bool enabled : {true, false}) {
    auto made = std::make_unique<ProvingGround>();
    made->staged_build = true;
    made->objective_enabled = enabled;
    auto& field = tree.top().add(std::move(made));
    EXPECT_TRUE(field.children().empty());
    for (int step = 0; step < field.build_steps; ++step) field.build_step(step);
    EXPECT_EQ(bool(field.objective), enabled);
    EXPECT_LT(distance(field.patrol_point(0, 1), field.patrol_point(1, 0)), 4)
        << "one follows the other around";
    EXPECT_LT(dot(field.corner_pose(3, {13, 22}).direction(FORWARD), Vec3(1, 0, 1)), 0);
    field.free();
  }
}

}  // namespace
}  // namespace tess
