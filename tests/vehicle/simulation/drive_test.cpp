// Sample vehicles on a flat floor: they stand, drive, stop and turn.

#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

TEST(Vehicle, DrivesAsItsReportSaysAndStops) {
  for (const std::string_view stem : {"offensive_tank", "security_tank_a", "utility_assault_tank_bvm"}) {
    SCOPED_TRACE(stem);
    Field field;
    Vehicle& vehicle = field.place(sample(stem));
    // Time to settle on the ground; without the engine or the brake the vehicle has to come to
    // rest by itself.
    field.run(3);
    const Vec3 start = vehicle.position();
    EXPECT_TRUE(vehicle.is_parked());

    ASSERT_TRUE(vehicle.set_engine(true));
    // The first control steers and the second drives. A minute at full drive is long enough to
    // reach the top speed, which may differ from the report by 10%.
    vehicle.controls = {0, 1};
    field.run(60);
    EXPECT_NEAR(vehicle.speed_kph, vehicle.report.estimated_kph, vehicle.report.estimated_kph * 0.1);
    const Vec3 way = vehicle.position() - start;
    // Forward is negative z.
    EXPECT_LT(way.z, -300);
    EXPECT_LT(std::abs(way.x), -way.z / 20);  // nearly straight: no vehicle is quite balanced

    vehicle.controls = {0, 0};
    vehicle.braking = true;
    field.run(10);
    EXPECT_TRUE(vehicle.is_parked());
  }
}

TEST(Vehicle, KeepsItsWayAcrossASlope) {
  // Builds its own tree because Field comes with a level floor. The box is 2 thick and lowered by
  // 1, so that its upper face passes through the origin of the tilted space.
  SceneTree tree;
  tree.add<StaticBody>("Hillside")
      .add_shape(Shape::box({400, 2, 400}), pose_at({}, {0, 0, 15}) * at({0, -1, 0}));
  const Blueprint blueprint = Compiler::compile(sample("offensive_tank"));
  Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
  // The spawn height is applied after the tilt, so the vehicle stands off at right angles to the
  // slope.
  vehicle.set_pose(pose_at({}, {0, 0, 15}) * at(UP * blueprint.report->spawn));
  const auto run = [&](int seconds) {
    // Advances the tree by whole fixed steps, as many as make up the given seconds.
    for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i) tree.frame(SceneTree::STEP);
  };
  run(2);
  ASSERT_TRUE(vehicle.set_engine(true, true));
  vehicle.controls = {0, 0.4};
  // The start is measured after the vehicle has got going, so that the first jolt doesn't count as
  // drift.
  run(3);
  const Vec3 start = vehicle.position();
  const double heading = vehicle.angles().yaw;
  run(8);
  const Vec3 way = vehicle.position() - start;
  // Without a real distance the limits below would hold for a vehicle that stands still.
  ASSERT_GT(length(way), 15);
  EXPECT_LT(std::abs(wrap_degrees(vehicle.angles().yaw - heading)), 8);
  // Compares the way with the vehicle's own side axis: over 15 m it may slip 0.6 m.
  EXPECT_LT(std::abs(dot(way, vehicle.world().basis[0])), 0.04 * length(way)) << "it slides downhill";
}

TEST(Vehicle, TurnsWithoutStopping) {
  for (const double slope : {0.0, 8.0}) {
    SCOPED_TRACE(slope);
    const Transform ground = pose_at({}, {slope, 0, 0});
    SceneTree tree;
    tree.add<StaticBody>("Hillside").add_shape(Shape::box({800, 2, 800}), ground * at({0, -1, 0}));
    const Blueprint blueprint = Compiler::compile(sample("heavy_assault_tank"));
    Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
    vehicle.set_pose(ground * pose_at(UP * blueprint.report->spawn, {0, 40, 0}));
    const auto run = [&](int seconds) {
      for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i) tree.frame(SceneTree::STEP);
    };
    // The brake holds the vehicle while it settles, as it would otherwise roll on the slope before
    // the engine runs.
    vehicle.braking = true;
    run(2);
    vehicle.braking = false;
    ASSERT_TRUE(vehicle.set_engine(true, true));
    vehicle.controls = {0, 1};
    // On the level it gets up to speed first; on the slope it has one second, so the turn begins
    // almost from a standstill.
    run(slope > 0 ? 1 : 15);
    const double before = vehicle.speed_kph;
    // A stick held diagonally: both parts are 0.707, so that together they have length 1.
    vehicle.controls = {std::sqrt(0.5), std::sqrt(0.5)};
    run(4);
    // On the level the turn may cost at most 30% of the speed; uphill it must still make more than
    // 4 km/h. A negative rate about y is a turn to the right.
    EXPECT_GT(vehicle.speed_kph, slope > 0 ? 4 : before * 0.7);
    EXPECT_LT(vehicle.angular_velocity().y, -radians(8)) << "to the right";
  }
}

TEST(Vehicle, SlidesAlongAWallThatItMeetsAtASlant) {
  for (const std::string_view stem : {"heavy_assault_tank", "assault_tank", "security_tank_b"}) {
    SCOPED_TRACE(stem);
    Field field;
    // The wall is 8 wide around x = 8, so its face is at x = 4, seven to the right of where the
    // vehicle starts. It is 200 long, so there is no way around its end within the test.
    field.tree.add<StaticBody>("House").add_shape(Shape::box({8, 12, 200}), at({8, 6, 0}));
    Vehicle& vehicle = field.place(sample(stem), {-3, 0, 50});
    // Turned 50 degrees to the right, towards the wall.
    vehicle.set_pose(pose_at(vehicle.position(), {0, -50, 0}));
    field.run(2);
    ASSERT_TRUE(vehicle.set_engine(true, true));
    vehicle.controls = {0, 1};
    field.run(12);
    EXPECT_LT(vehicle.position().z, 36) << "it stays where it met the house";
    // The wall runs along z, so a yaw near zero means that the vehicle has swung parallel to it.
    EXPECT_LT(std::abs(wrap_degrees(vehicle.angles().yaw)), 10);
  }
}

TEST(Vehicle, TurnsAwayFromTheWallThatItPushesAgainst) {
  for (const std::string_view stem : {"heavy_assault_tank", "assault_tank", "security_tank_b"}) {
    SCOPED_TRACE(stem);
    Field field;
    // The near face is at z = -8, straight ahead of the vehicle.
    field.tree.add<StaticBody>("House").add_shape(Shape::box({200, 12, 8}), at({0, 6, -12}));
    Vehicle& vehicle = field.place(sample(stem));
    field.run(2);
    ASSERT_TRUE(vehicle.set_engine(true, true));
    vehicle.controls = {0, 1};
    field.run(4);
    // After four seconds of pushing squarely it also steers, and has to swing round by more than
    // 45 degrees while still pressing forward.
    vehicle.controls = {std::sqrt(0.5), std::sqrt(0.5)};
    field.run(6);
    EXPECT_GT(std::abs(vehicle.angles().yaw), 45);
  }
}

TEST(Vehicle, TurnsOnItsSpotOnASlope) {
  const Transform slope = pose_at({}, {12, 0, 0});
  SceneTree tree;
  tree.add<StaticBody>("Hillside").add_shape(Shape::box({400, 2, 400}), slope * at({0, -1, 0}));
  const Blueprint blueprint = Compiler::compile(sample("offensive_tank"));
  Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
  vehicle.set_pose(slope * pose_at(UP * blueprint.report->spawn, {0, 60, 0}));
  const auto run = [&](int seconds) {
    for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i) tree.frame(SceneTree::STEP);
  };
  run(2);
  ASSERT_TRUE(vehicle.set_engine(true, true));
  // Full steering to the left without any drive, on a slope of 12 degrees.
  vehicle.controls = {-1, 0};
  // Taken before the turn starts, so all drift during the twelve seconds counts.
  const Vec3 spot = vehicle.position();
  run(12);
  EXPECT_GT(vehicle.angular_velocity().y, radians(12));
  EXPECT_LT(distance(vehicle.position(), spot), 2.5) << "it slides downhill";
}

// A sample without its tracks.
Dict on_tires(int axles) {
  Dict design = sample("security_tank_a");
  // The chassis is laid out for the sample's own hull. Its running gear is then replaced by that
  // of a blank design, so no tracks remain beside the wheels.
  design.set("road", RoadLayout::quick(design.dict("hull"), axles));
  for (const char* key : {"wheels", "tracks", "suspension"}) design.set(key, Design::blank()[key]);
  return design;
}

TEST(Vehicle, RollsOnTires) {
  for (const int axles : {2, 4}) {
    SCOPED_TRACE(axles);
    Field field;
    // Marks the floor as asphalt before the vehicle is placed, so it meets a hard road from the
    // start.
    surface_marks(*field.tree.top().child<StaticBody>("Floor")).travel = TravelGround::ASPHALT;
    Vehicle& vehicle = field.place(on_tires(axles));
    ASSERT_TRUE(vehicle.road);
    field.run(3);
    EXPECT_TRUE(vehicle.is_parked());
    // Two wheels on every axle, and all of them touch the ground.
    EXPECT_EQ(vehicle.road->contacts.size(), 2u * axles);
    ASSERT_TRUE(vehicle.set_engine(true));
    vehicle.controls = {0, 1};
    field.run(20);
    EXPECT_GT(vehicle.speed_kph, 55);
    EXPECT_LT(vehicle.speed_kph, vehicle.report.estimated_kph * 1.05);
    vehicle.braking = true;
    // Four seconds must be enough to stop from more than 55 km/h.
    field.run(4);
    EXPECT_TRUE(vehicle.is_parked());
    vehicle.braking = false;

    // Slowly round and round: about the circle that the report names. Inner wheels can't turn
    // as far as they should, and axles that don't steer scrub.
    vehicle.controls = {1, 0.08};
    field.run(12);
    // Radius is speed over turning rate. The speed becomes m/s, and the sign is turned because a
    // right turn has a negative rate: 9 km/h at -0.25 rad/s gives 2.5 / 0.25 = 10 m.
    const auto circle = [&] { return vehicle.speed_kph / 3.6 / -vehicle.angular_velocity().y; };
    const double radius = vehicle.report.road->turn.radius;
    EXPECT_GT(circle(), radius * 0.9);
    EXPECT_LT(circle(), radius * 1.4);

    // Without its steering joints it hardly turns any more.
    for (const auto& wheel : vehicle.road->wheels)
      if (wheel.steering.limit != 0) vehicle.condition.set_health(wheel.joint, 0);
    // Wheels with a steering limit of zero are left alone, since they don't steer anyway. The wait
    // lets the vehicle leave its old circle before it is measured.
    field.run(5);
    // Without steering it may drift to either side, so the sign of the circle no longer matters.
    EXPECT_GT(std::abs(circle()), radius * 3);
    EXPECT_EQ(vehicle.road->steering_health(vehicle.condition), 0);
    EXPECT_EQ(vehicle.combat_status(), "机动失能");
  }
}

}  // namespace
}  // namespace tess
