/*
 * Runs the driving kernels in closed loops at 60 steps a second and checks how the motion comes
 * out. A small tank feeds the track, traction and brake kernels its own speed, sums the forces of
 * its contacts and integrates them, so errors that build up over many steps show. Wheel contact,
 * belt, tyre and turbine kernels are called directly with inputs worked out by hand. Most tests
 * let the motion settle first and measure afterwards.
 */
#include "kernels/driving.hpp"

#include <gtest/gtest.h>

#include <random>

namespace tess {
namespace {

constexpr double STEP = 1.0 / 60, GRAVITY = 9.81;

// A tracked vehicle of 30 t on a plane that rises toward its nose: it slides, rolls and
// turns on twelve contacts, and knows nothing but the kernels.
class Tank {
 public:
  explicit Tank(double slope = 0) : slope_(radians(slope)) {}

  void drive(double throttle, double steer) {
    constexpr double TOP_SPEED = 14, POWER = 500e3;
    const double speed = velocity_.x;
    const Vec2 demand = Kernels::track_demands(throttle, steer, speed, TOP_SPEED);
    // The floor of 3.5 m/s keeps power / speed finite at rest: at most about 143 kN, or 11.9 kN
    // for each of the twelve contacts. At 14 m/s it is 35.7 kN in all.
    const double motor = std::min(POWER / std::max(3.5, std::abs(speed)), 150e3) / 12;
    step([&](int side, const Vec2& motion) {
      const double limit = demand[side] >= 0 ? TOP_SPEED : 6;
      return Kernels::traction(demand[side], motion.x, motion.y, load(), motor, 0.75, limit);
    });
  }

  void brake() {
    // Gravity seen from the vehicle: along the nose, to the right, and into the ground. A rising
    // slope pulls backward, hence the minus.
    const Vec3 grade{-GRAVITY * std::sin(slope_), 0, GRAVITY * std::cos(slope_)};
    step([&](int, const Vec2& motion) {
      const auto force =
          Kernels::contact_brake(motion, grade, load(), MASS / 12, {0.8, 0.7}, MASS / 12 * GRAVITY, 0.92);
      // Each contact overwrites this, so after a step it holds the answer of the last one.
      holds = force.holds;
      return Vec2{force.along, force.lateral};
    });
  }

  Vec2 position{0.0};  // forward and right of the start, m
  double heading = 0;  // to the right, rad
  double turning = 0;  // rad/s
  double speed() const { return velocity_.x; }
  double drift() const { return length(velocity_); }
  bool holds = false;

 private:
  // The moment of inertia of a flat box of 6.5 by 3 m about its upright axis.
  static constexpr double MASS = 30000, INERTIA = MASS * (6.5 * 6.5 + 3 * 3) / 12;

  double load() const { return MASS / 12 * GRAVITY * std::cos(slope_); }

  template <class Contact>
  void step(Contact contact) {
    // The slope's pull acts at the centre of mass, so it adds no moment.
    Vec2 force{-MASS * GRAVITY * std::sin(slope_), 0};
    double moment = 0;
    for (int i = 0; i < 12; ++i) {
      // The integer division makes six rows from −2 to 2 m. Even contacts are on the left, odd
      // ones on the right, which matches the index into the demands.
      const Vec2 place{i / 2 * 0.8 - 2, i % 2 ? 1.3 : -1.3};  // forward and right
      // A contact away from the centre also moves with the turn. All twelve see the same velocity,
      // since it changes only after the loop.
      const Vec2 push = contact(i % 2, velocity_ + Vec2{-turning * place.y, turning * place.x});
      force += push;
      moment += place.x * push.y - place.y * push.x;
    }
    // The axes turn with the vehicle.
    velocity_ += (force / MASS + Vec2{velocity_.y, -velocity_.x} * turning) * STEP;
    // Turning is updated before heading, and velocity before position. This order damps small
    // oscillations that using the old values would feed.
    turning += moment / INERTIA * STEP;
    heading = wrap_radians(heading + turning * STEP);
    position += Vec2{velocity_.x * std::cos(heading) - velocity_.y * std::sin(heading),
                     velocity_.x * std::sin(heading) + velocity_.y * std::cos(heading)} *
                STEP;
  }

  Vec2 velocity_{0.0};  // along the nose and to the right, m/s
  const double slope_;
};

// At 25° the slope pulls with 0.47 of the load, less than the 0.8 and 0.7 given to the brake; at
// 45° it pulls with all of it, so the tank must slide.
TEST(Driving, HoldsOnASlope) {
  for (const double slope : {25.0, -25.0, 0.0}) {
    Tank tank(slope);
    // Two seconds to come to rest, so that the ten seconds after them measure creeping alone.
    for (int i = 0; i < 120; ++i) tank.brake();
    const Vec2 before = tank.position;
    for (int i = 0; i < 600; ++i) tank.brake();
    EXPECT_TRUE(tank.holds);
    EXPECT_LT(distance(tank.position, before) / 10, 0.001) << "drift in m/s on " << slope;
  }
  Tank slipping(45);
  for (int i = 0; i < 120; ++i) slipping.brake();
  EXPECT_FALSE(slipping.holds);
  EXPECT_GT(slipping.drift(), 0.5);
}

TEST(Driving, StopsWithoutRocking) {
  Tank tank;
  for (int i = 0; i < 600; ++i) tank.drive(1, 0);
  EXPECT_GT(tank.speed(), 8);
  for (int i = 0; i < 300; ++i) tank.brake();
  const Vec2 before = tank.position;
  // The peak of the speed, because rocking back and forth could end where it began and pass the
  // check on distance.
  double most = 0;
  for (int i = 0; i < 120; ++i) {
    tank.brake();
    most = std::max(most, tank.drift());
  }
  EXPECT_LT(most, 0.001);
  EXPECT_LT(distance(tank.position, before), 0.001);
}

TEST(Driving, TurnsToTheSideItSteers) {
  for (const double steer : {1.0, -1.0}) {
    for (const double throttle : {0.0, 1.0, -1.0}) {
      Tank tank;
      for (int i = 0; i < 240; ++i) tank.drive(throttle, steer);
      double sum = 0;
      for (int i = 0; i < 240; ++i) {
        tank.drive(throttle, steer);
        sum += tank.turning;
      }
      // Multiplying by the steering makes both sides positive. Steering right must turn right even
      // in reverse.
      EXPECT_GT(sum / 240 * steer, throttle == 0 ? 0.3 : 0.2) << "throttle " << throttle;
      // At full throttle this asks for at least 1 m/s in the chosen direction; without throttle it
      // is 0 ≥ 0.
      EXPECT_GE(tank.speed() * throttle, std::abs(throttle));
    }
  }
}

TEST(Driving, HalfThrottleIsHalfSpeed) {
  Tank tank;
  for (int i = 0; i < 1800; ++i) tank.drive(0.5, 0);
  EXPECT_NEAR(tank.speed(), 7, 0.6);
  for (int i = 0; i < 60 * 40; ++i) tank.drive(0, 0);
  EXPECT_LT(tank.speed(), 0.01);
  EXPECT_GE(tank.speed(), 0) << "drag does not push it back";
}

TEST(Driving, ComputerDriverReachesAGoalBehindIt) {
  Tank tank;
  // Half a metre off the axis, the goal is nearly straight behind yet clearly to the right, so the
  // first error is about 3.13 and not at the jump between π and −π.
  const Vec2 goal{-60, 0.5};
  double seconds = 0;
  // The time limit ends the loop for a driver that never arrives.
  while (distance(tank.position, goal) > 3.5 && seconds < 60) {
    const Vec2 way = goal - tank.position;
    const double error = wrap_radians(std::atan2(way.y, way.x) - tank.heading);
    const Vec2 controls = Kernels::battle_drive(error, tank.speed(), 9, 1);
    ASSERT_LE(length(controls), 1 + 1e-12);
    tank.drive(controls.y, controls.x);
    seconds += STEP;
  }
  EXPECT_LT(seconds, 25);
}

struct Ground {
  // Being explicit, it lets a result be tested for a hit without turning into a number elsewhere.
  explicit operator bool() const { return hit; }
  bool hit = false;
  Vec3 point{0.0}, normal{0.0};
  int body = 0;
};

// Flat ground at height 0, from z = `edge` on toward the back raised by `rise`.
auto steps(double edge, double rise) {
  return [=](const Vec3& from, const Vec3& to) -> Ground {
    // The height is taken at the start of the probe alone, so the answer holds for upright probes.
    const double height = from.z > edge ? rise : 0;
    // A probe that starts below the ground or ends above it meets nothing.
    if (from.y < height || to.y > height) return {};
    return {true, {from.x, height, from.z}, UP, height > 0 ? 2 : 1};
  };
}

TEST(WheelContact, FindsTheHighestGroundUnderTheWheel) {
  const Vec3 start{1, 1, 0};
  const auto flat = Kernels::tracked_wheel_contact(steps(9, 0), start, UP, FORWARD, 0.4, 0.7);
  ASSERT_TRUE(flat);
  // The start is 1 m up and the radius takes 0.4 m, which leaves 0.6; a limit of 0.59 is then too
  // short.
  EXPECT_NEAR(flat->extension, 0.6, 1e-12);
  EXPECT_EQ(flat->hit.point, (Vec3{1, 0, 0}));
  EXPECT_FALSE(Kernels::tracked_wheel_contact(steps(9, 0), start, UP, FORWARD, 0.4, 0.59));

  const auto stair = Kernels::tracked_wheel_contact(steps(0.1, 0.2), start, UP, FORWARD, 0.4, 0.7);
  ASSERT_TRUE(stair);
  // At 0.24 m off its centre a wheel of 0.4 m reaches down √(0.4² − 0.24²) = 0.32. The stair
  // leaves 0.48, less than the 0.6 straight below, and the shorter one counts.
  EXPECT_NEAR(stair->extension, 1 - 0.2 - 0.32, 1e-12) << "the wheel's flank rests on the stair";
  EXPECT_EQ(stair->hit.body, 2);

  const auto bottomed = Kernels::tracked_wheel_contact(steps(-1, 0.75), start, UP, FORWARD, 0.4, 0.7);
  ASSERT_TRUE(bottomed);
  EXPECT_NEAR(bottomed->extension, -0.15, 1e-12) << "ground above the shortest length still counts";

  // Reports a hit for any probe, but with a level normal, which must not carry a wheel.
  const auto wall = [](const Vec3& from, const Vec3&) { return Ground{true, from, BACK, 3}; };
  EXPECT_FALSE(Kernels::tracked_wheel_contact(wall, start, UP, FORWARD, 0.4, 0.7));
}

TEST(Belt, FollowsTheGroundAndSpinsWithoutGrip) {
  double belt = 0;
  for (int i = 0; i < 120; ++i) belt = Kernels::belt_speed(belt, 1, 14, 3, 20e3, 30e3, STEP);
  EXPECT_NEAR(belt, 3, 1e-6);
  // The belt goes on from the 3 m/s reached above.
  for (int i = 0; i < 120; ++i) belt = Kernels::belt_speed(belt, 1, 14, 3, 20e3, 0, STEP);
  EXPECT_NEAR(belt, 14, 1e-5) << "a side that hangs free";
  EXPECT_EQ(Kernels::belt_speed(0, 1, 14, 0, 0, 0, STEP), 0) << "without force nothing spins";
}

TEST(Tires, RollDriveAndLock) {
  const Kernels::TireGrip grip{.load = 20000, .mass = 2000, .grip = 0.8, .lateral_grip = 0.73};
  constexpr double INERTIA = 20, RADIUS = 0.5;
  // One wheel carries its 2 t: pushed sideways at first, driven, then braked.
  double speed = 0, lateral = 1, spin = 0;
  // Speed, sideways motion and spin live outside the lambda, so the three runs are stages of one
  // journey and their order matters.
  const auto run = [&](double drive, double brake, int steps) {
    Kernels::TireStep result;
    for (int i = 0; i < steps; ++i) {
      result =
          Kernels::road_tire_step({speed, lateral, spin, RADIUS}, grip, {drive, brake, INERTIA, 0.01}, STEP);
      // Along and sideways forces share one ellipse of grip; the kernel may overshoot it by 2 %.
      EXPECT_LE(length(Vec2{result.lateral / 0.73, result.along / 0.8}), grip.load * 1.02);
      speed += result.along / grip.mass * STEP;
      lateral += result.lateral / grip.mass * STEP;
      spin = result.spin;
    }
    return result;
  };
  EXPECT_LT(run(2000, 0, 300).slip, 0.1);
  // 4000 N of drive less 200 N of rolling resistance move 2000 kg plus 80 kg for the wheel's
  // inertia: 1.83 m/s², or 9.1 m/s after 5 s.
  EXPECT_NEAR(speed, 5 * (2000 / RADIUS - 0.01 * 20000) / (2000 + INERTIA / 0.25), 0.3);
  EXPECT_NEAR(spin * RADIUS, speed, 0.05) << "it rolls";
  EXPECT_NEAR(lateral, 0, 1e-6);
  // The brake's 40 kN at the rim exceed the 16 kN the ground can give, so the wheel falls behind
  // the road.
  run(0, 20000, 3);
  EXPECT_LT(spin * RADIUS, speed / 2) << "the brake is stronger than the ground";
  run(0, 0, 60 * 200);
  EXPECT_NEAR(speed, 0, 0.05);

  const auto air = Kernels::road_tire_step({0, 0, 10, RADIUS}, {}, {400, 0, INERTIA, 0}, STEP);
  EXPECT_NEAR(air.spin, 10 + 400 * STEP / INERTIA, 1e-12);
  EXPECT_EQ(air.along, 0);
  // The brake could take 7.5 rad/s in this step but finds only 3, so the spin ends at 0.
  EXPECT_EQ(Kernels::road_tire_step({0, 0, -3, RADIUS}, {}, {0, 9000, INERTIA, 0}, STEP).spin, 0)
      << "a brake stops and never turns back";
}

TEST(Turbine, ResponseRisesWithTheRotor) {
  // A rate of 2 over half a second gives the exponent 1.
  EXPECT_NEAR(Kernels::turbine_response(0, 1, 2, 0.4, 0.5).rotor, 1 - std::exp(-1), 1e-12);
  // With rotor and target equal the rotor stays put, and the response curve is seen alone: 0.8 of
  // the rotor at 0.2 and 0.4, and all of it at 1.
  EXPECT_NEAR(Kernels::turbine_response(0.4, 0.4, 2, 0.4, STEP).response, 0.32, 1e-12);
  EXPECT_NEAR(Kernels::turbine_response(0.2, 0.2, 2, 0.4, STEP).response, 0.16, 1e-12);
  EXPECT_NEAR(Kernels::turbine_response(0.675, 0.675, 2, 0.4, STEP).response, 0.66, 1e-12);
  EXPECT_EQ(Kernels::turbine_response(1, 1, 2, 0.4, STEP).response, 1);
}

}  // namespace
}  // namespace tess
