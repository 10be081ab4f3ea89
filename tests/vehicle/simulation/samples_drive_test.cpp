// All vehicles that come with the game drive as their reports say, and keep their feet.

#include "vehicle/simulation/field.hpp"
#include "vehicle/simulation/rough_ground.hpp"

namespace tess {
namespace {

// Runs its tests once for each sample. Each test compiles the design anew, so that none depends on
// what another did to its vehicle.
class EverySample : public testing::TestWithParam<Samples::Sample> {
 protected:
  Blueprint blueprint() const { return Compiler::compile(Samples::read(GetParam().id)->design); }
};

TEST_P(EverySample, ReachesItsSpeedStopsAndTurns) {
  Field field;
  // The marks must be on the floor before the vehicle drives: the speed is compared with the
  // report's estimate, and the ground matters to it.
  surface_marks(*field.tree.top().child<StaticBody>("Floor")).travel = TravelGround::ASPHALT;
  Vehicle& vehicle = field.tree.top().add(Vehicle::prepare(blueprint()));
  field.run(2);
  ASSERT_TRUE(vehicle.set_engine(true, true));
  vehicle.controls = {0, 1};
  field.run(45);
  EXPECT_NEAR(vehicle.speed_kph, vehicle.report.estimated_kph, vehicle.report.estimated_kph * 0.1);

  vehicle.controls = {0, 0};
  vehicle.braking = true;
  field.run(6);
  EXPECT_TRUE(vehicle.is_parked());
  vehicle.braking = false;

  const Vec3 spot = vehicle.position();
  // Tracks turn on the spot, but wheels have to roll to turn, so those vehicles get a little
  // throttle.
  vehicle.controls = {1, vehicle.road ? 0.08 : 0};
  field.run(8);
  // A positive turn about Y is to the left, hence the minus.
  const double turning = -vehicle.angular_velocity().y;
  if (!vehicle.road) {
    EXPECT_GT(turning, radians(10)) << "to the right";
    EXPECT_LT(distance(vehicle.position(), spot), 1.5);
    return;
  }
  // The report's circle is that of the wheels inside the turn: they can't be turned farther.
  const RoadLayout::Turning& best = vehicle.report.road->turn;
  // Radius is speed over rate of turn: 18 km/h are 5 m/s, and at 0.5 rad/s that makes 10 m.
  const double circle = vehicle.speed_kph / 3.6 / turning;
  // From the circle of the vehicle's origin to that of the inner wheels. With a circle of 10, a
  // reference of 3 and wheels 1.2 m from the middle, the root is 9.54 and the inside 8.34 m.
  const double inside = std::sqrt(circle * circle - best.reference * best.reference) -
                        std::abs(vehicle.road->wheels[0].anchor.x);
  EXPECT_NEAR(inside, best.radius, best.radius * 0.1);
}

// There the road and the air hold it, not its gears.
TEST(WheeledVehicle, ReachesItsSpeedInLongGearsToo) {
  const Dict design = sample("security_tank_b").copy();
  design.dict("running").set("gear", 6);
  Field field;
  surface_marks(*field.tree.top().child<StaticBody>("Floor")).travel = TravelGround::ASPHALT;
  Vehicle& vehicle = field.place(design);
  field.run(2);
  ASSERT_TRUE(vehicle.set_engine(true, true));
  vehicle.controls = {0, 1};
  field.run(45);
  // First makes sure that the case is the intended one: the estimate has to be well below what the
  // gears would allow, or the next line would test the gears again.
  EXPECT_LT(vehicle.report.estimated_kph, 0.8 * 3.6 * vehicle.report.drive.speed);
  EXPECT_NEAR(vehicle.speed_kph, vehicle.report.estimated_kph, vehicle.report.estimated_kph * 0.06);
}

TEST_P(EverySample, StandsOnASteepSlope) {
  const Transform slope = pose_at({}, {25, 0, 0});
  SceneTree tree;
  HeightGrid hillside{Vec2{-40}, Vec2{80}, 2, 2, {}};
  const float high = float(40 * std::tan(radians(25)));
  // Four corners, 80 m apart, make one plane. The row at z = -40 comes first and is the high one,
  // about 18.7 m up, so a heading of 0 looks uphill.
  hillside.heights = {high, high, -high, -high};
  tree.add<StaticBody>("Hillside").add_shape(Shape::field(hillside));
  const Blueprint made = blueprint();
  std::vector<std::pair<Vehicle*, Vec3>> parked;  // one looks uphill, one across
  for (const double heading : {0.0, 90.0}) {
    Vehicle& vehicle = tree.top().add(Vehicle::prepare(made));
    // The pose is given in the slope's own axes, so spawn is measured square to the ground. A
    // heading of 90 also moves the second vehicle 15 m aside, clear of the first.
    vehicle.set_pose(slope * pose_at({heading / 6, made.report->spawn, 0}, {0, heading, 0}));
    vehicle.braking = true;
    parked.emplace_back(&vehicle, Vec3(0.0));
  }
  const auto run = [&](int seconds) {
    for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i) tree.frame(SceneTree::STEP);
  };
  // The brakes hold them while they settle. Only then are they let go and their places noted, so
  // that settling isn't taken for sliding.
  run(3);
  for (auto& [vehicle, place] : parked) {
    vehicle->braking = false;
    place = vehicle->position();
  }
  run(20);
  // 1 cm in 20 s, with no brake and no engine.
  for (const auto& [vehicle, place] : parked) EXPECT_LT(distance(vehicle->position(), place), 0.01);
}

TEST_P(EverySample, ClimbsAGentleSlopeWhenDamaged) {
  const Transform slope = pose_at({}, {8, 0, 0});
  SceneTree tree;
  // The box is lowered by half its height along the slope's own upright, so its top passes through
  // the origin.
  tree.add<StaticBody>("Hillside").add_shape(Shape::box({400, 2, 400}), slope * at({0, -1, 0}));
  const Blueprint made = blueprint();
  Vehicle& vehicle = tree.top().add(Vehicle::prepare(made));
  vehicle.set_pose(slope * at({0, made.report->spawn, 0}));
  ASSERT_TRUE(vehicle.set_engine(true, true));
  for (const PartKey& part : {PartKey{PartKind::TRACK, 0}, PartKey{PartKind::TRACK, 1},
                              module_key(made.report->engine_index), module_key(made.report->gearbox_index)})
    vehicle.condition.set_health(part, 0.75);
  vehicle.controls = {0, 1};
  for (int i = 0; i < 8 * SceneTree::STEPS_PER_SECOND; ++i) tree.frame(SceneTree::STEP);
  // Minus Z of the slope is uphill, so sliding back or sideways gains nothing here.
  EXPECT_GT(dot(vehicle.position(), -slope.basis[2]), 5);
}

TEST_P(EverySample, KeepsItsFeetOnRoughGround) {
  constexpr int SECONDS = 30;
  SceneTree tree;
  const HeightGrid ground = rough_ground(450);
  tree.add<StaticBody>("Ground").add_shape(Shape::field(ground));
  Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint(), {0, ground.at({0, 0}) + 0.3, 0}));
  ASSERT_TRUE(vehicle.set_engine(true, true));
  Random random(3);
  double upright = 1, lowest = INF, highest = -INF, jolt = 0, way = 0;
  for (int step = 0; step < SECONDS * SceneTree::STEPS_PER_SECOND; ++step) {
    // Copies from before the step, for the way and the jolt that this step adds.
    const Vec3 before = vehicle.position(), speed = vehicle.linear_velocity();
    // New orders every 150 steps. The generator's seed is fixed, so a failure can be repeated.
    if (step % 150 == 0) {
      vehicle.controls = {random.real(-1, 1), random.chance(0.25) ? -1.0 : 1.0};
      vehicle.braking = random.chance(0.1);
      // Back to the middle before the ground ends.
      if (std::max(std::abs(before.x), std::abs(before.z)) > 150) {
        // If the place lies to the left of the middle as the vehicle sees it, the product is
        // negative and the middle is to its right, so it steers right.
        vehicle.controls = {dot(vehicle.world().basis[0], before) < 0 ? 0.8 : -0.8, 0.7};
        vehicle.braking = false;
      }
    }
    tree.frame(SceneTree::STEP);
    if (step < 2 * SceneTree::STEPS_PER_SECOND) continue;  // it settles
    const Vec3& place = vehicle.position();
    // Height over the ground right below, less the height at which it was set down: about 0 when
    // it stands as it should.
    const double above = place.y - ground.at({place.x, place.z}) - vehicle.report.spawn;
    // The upright part of its own up axis: 1 when level, and 0.8 at a tilt of about 37°.
    upright = std::min(upright, vehicle.world().basis[1].y);
    lowest = std::min(lowest, above);
    highest = std::max(highest, above);
    // The change of velocity within a single step, in m/s. Braking and slopes spread theirs over
    // many steps, a collision doesn't.
    jolt = std::max(jolt, length(vehicle.linear_velocity() - speed));
    way += distance(place, before);
  }
  EXPECT_GT(way, 10);
  EXPECT_GT(upright, 0.8) << "it tips";
  EXPECT_GT(lowest, -0.5) << "it sinks in";
  EXPECT_LT(highest, 0.7) << "it flies";
  EXPECT_LT(jolt, 2.5) << "gentle ground stops it as a wall would";
  EXPECT_EQ(vehicle.combat_status(), "功能正常");
}

// The stem becomes part of the test's name, so stems must be unique and hold only letters, digits
// and underscores.
INSTANTIATE_TEST_SUITE_P(Samples, EverySample, testing::ValuesIn(Samples::SAMPLES),
                         [](const auto& sample) { return std::string(sample.param.stem); });

}  // namespace
}  // namespace tess
