/*
 * Visits two maps in turn to check what stays loaded: the town's plan must outlive its scene, with
 * one owner left, and go once another map is taken.
 */
#include "maps/map_scenes.hpp"

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "maps/battle_maps.hpp"
#include "maps/town_plan.hpp"
#include "world/battlefield.hpp"

namespace tess {
namespace {

void visit(const char* map) {
  SceneTree tree;
  tree.top().add(Loader::take<MapScene>(BattleMaps::find(map)->scene())->make());
}

TEST(MapScenes, KeepOnlyWhatTheLastMapIsMadeFrom) {
  join_maps();
  visit("town");
  const std::weak_ptr<const TownPlan> plan = TownPlan::load();
  EXPECT_EQ(plan.use_count(), 1);  // it may come again
  visit("range");
  EXPECT_TRUE(plan.expired());
}

}  // namespace
}  // namespace tess
