/*
 * Tests the range as a whole on its usual map: gunnery, collisions, rescue from below the ground
 * and the fleet's limits. A Visit supplies the range and moves its time, and the checks read the
 * range's state and the last line it told. The fleet test also takes everything down in order and
 * counts the nodes left over.
 */
#include "maps/proving_ground.hpp"
#include "range/visit.hpp"

namespace tess {
namespace {

TEST(TestRange, AShotHitsWhereTheMarkerIs) {
  Visit visit;
  visit.run(1);
  auto& field = dynamic_cast<ProvingGround&>(visit.range->battlefield());
  // Up, until the marker leaves the ground before the target and is well on its plate: the
  // vehicle still sways a little.
  auto on_target = [&] {
    // The plate stands at z = -44. The marker must be within 0.5 of it and above 0.6, which a
    // marker still lying on the ground before it is not.
    const auto& expected = visit.range->driving.predicted_impact();
    return expected && std::abs(expected->point.z + 44) < 0.5 && expected->point.y > 0.6;
  };
  // A tap lasts one frame: run() with half a step still does a whole one. The 0.3 s after it let
  // the gun and the marker settle before they are judged, and 100 taps are the limit.
  for (int i = 0; i < 100 && !on_target(); ++i) {
    visit.press(KeyCode::UP, true);
    visit.run(SceneTree::STEP / 2);
    visit.press(KeyCode::UP, false);
    visit.run(0.3);
  }
  ASSERT_TRUE(on_target());
  visit.press(KeyCode::SPACE, true);
  visit.press(KeyCode::SPACE, false);
  visit.run(1.5);
  EXPECT_TRUE(field.targets[2].hit);
  EXPECT_LT(field.targets[2].health, 100);
  EXPECT_EQ(visit.range->impacts.shots_hit, 1);
  EXPECT_NE(visit.last_line.find("靶标"), std::string::npos) << visit.last_line;
}

TEST(TestRange, WallsHurtTheCrewButNotTheEndOfTheMap) {
  Visit visit;
  visit.run(0.5);
  Vehicle& vehicle = *visit.range->driven();
  int crashes = 0;
  vehicle.combat_event.connect(
      [&](const CombatResult& result) { crashes += result.type == CombatResult::Type::COLLISION; });
  // Each run starts from rest and with a fresh count, so neither speed nor crashes carry over from
  // the one before. The vehicle is set at its spawn height above the given ground, pushed off, and
  // watched for 1.5 s.
  const auto run_into = [&](const Vec3& from, const Vec3& velocity) {
    crashes = 0;
    vehicle.halt_motion();
    vehicle.set_pose(at(from + UP * vehicle.report.spawn));
    vehicle.set_linear_velocity(velocity);
    visit.run(1.5);
    return crashes;
  };
  // From z = 90 at 9 per second, 1.5 s would carry it past the edge. The check on z shows that it
  // came near enough for the lack of a crash to mean something.
  EXPECT_EQ(run_into(visit.range->battlefield().on_ground({0, 90}), {0, 0, 9}), 0);
  EXPECT_GT(vehicle.position().z, 94) << "it got there";
  EXPECT_GT(run_into({12.8, 0, 24}, {0, 0, -9}), 0);
}

TEST(TestRange, BringsBackWhoFellOutOfTheWorld) {
  Visit visit;
  visit.run(0.5);
  Vehicle& vehicle = *visit.range->driven();
  const Battlefield& field = visit.range->battlefield();
  // Both beyond the side of the map and 40 below zero. Within 2 s it has to be back inside the
  // bounds, about its spawn height above the ground there.
  vehicle.set_pose(at({300, -40, -10}));
  visit.run(2);
  const Vec3 now = vehicle.position();
  EXPECT_TRUE(field.bounds.contains({now.x, now.z})) << now.x << ", " << now.z;
  EXPECT_NEAR(now.y - field.elevation({now.x, now.z}), vehicle.report.spawn, 0.6);
}

TEST(TestRange, HoldsEightVehiclesOfWhichOneIsDriven) {
  // Taken before anything is built. The block below ends the Visit, so the count at the end must
  // be the same or something was left behind.
  const std::size_t before = Node::living();
  {
    Visit visit;
    visit.run(0.5);
    Fleet& fleet = visit.range->fleet;
    const int first = fleet.driver_id;
    auto deploy = [&](Fleet::Role role) {
      // A row with 9 between neighbours, placed by the number already there: with one vehicle x is
      // -36, with seven it is 18. So none is refused for overlapping.
      return fleet.deploy(visit.source, role, {9.0 * double(fleet.items().size()) - 45, 70}, 0.4);
    };
    EXPECT_EQ(fleet.deploy(visit.source, Fleet::Role::TARGET, {0, 40}, 0), "该位置与其他车辆或设施重叠。");
    EXPECT_EQ(fleet.deploy(visit.source, Fleet::Role::TARGET, {-500, 0}, 0),
              "这个位置无法平稳部署，请选择开阔地面。");
    EXPECT_EQ(fleet.deploy(visit.source, Fleet::Role::TARGET, {-21.5, -11.7}, 0),
              "这个位置无法平稳部署，请选择开阔地面。")
        << "half of it beside the ramp";
    EXPECT_EQ(fleet.deploy(visit.source, Fleet::Role::TARGET, {61, 10}, 0), "该位置与其他车辆或设施重叠。")
        << "in the fence";
    while (fleet.items().size() < Fleet::LIMIT) {
      ASSERT_EQ(deploy(Fleet::Role::TARGET), "");
      visit.run(0.05);
    }
    EXPECT_EQ(deploy(Fleet::Role::TARGET), "场上已达到 8 辆车。请先移除一辆。");

    const int last = fleet.items().back().id;
    fleet.drive(last);
    EXPECT_EQ(visit.range->driven(), fleet.find(last)->vehicle.get());
    EXPECT_TRUE(fleet.find(first)->vehicle->frozen());
    // Nothing is drawn here, so the signal that brings the name tags up to date is sent by hand.
    visit.tree.before_draw.emit();
    EXPECT_TRUE(fleet.find(first)->tag->visible());
    EXPECT_FALSE(fleet.find(last)->tag->visible()) << "the driver knows his own name";
    // Follows the vehicle without keeping it alive. rebuild() keeps the id but replaces the
    // vehicle, so the handle must turn empty while find() gives the new one.
    const Handle<Vehicle> old = fleet.find(last)->vehicle;
    fleet.rebuild(last, true);
    visit.run(0.05);
    EXPECT_FALSE(old);
    EXPECT_EQ(visit.range->driven(), fleet.find(last)->vehicle.get()) << "the fresh one is driven at once";
    EXPECT_TRUE(fleet.remove(last));
    EXPECT_EQ(fleet.driver_id, first) << "the oldest takes over";
    while (fleet.items().size() > 1) fleet.remove(fleet.items().back().id);
    // The last vehicle cannot be removed, so there is always one to drive.
    EXPECT_FALSE(fleet.remove(first));

    // Order matters: the range first gives up its vehicles, these are freed, and only then the
    // range itself.
    visit.range->begin_shutdown();
    for (const auto& vehicle : visit.range->shutdown_vehicles()) vehicle->free();
    visit.range->free();
  }
  EXPECT_EQ(Node::living(), before);
}

}  // namespace
}  // namespace tess
