/*
 * Checks the aiming solver by flying its answers: a solution must reach the target after the time
 * it states, and a time of 0 means there is none. The flight works without the solver, so an error
 * in one cannot hide in the other. Random shots cover flat and high arcs, and fixed ones the
 * limits of range and lifetime.
 */
#include "kernels/ballistics.hpp"

#include <gtest/gtest.h>

#include <random>

namespace tess {
namespace {

struct Gun {
  double speed, drag, gravity, lifetime;
};

// Flies a round in steps, as the game does, for exactly `time`.
Vec3 fly(Vec3 velocity, const Gun& gun, double time) {
  Vec3 place{0.0};
  const Vec3 down{0, -gun.gravity, 0};
  for (double left = time; left > 0; left -= 1.0 / 60) {
    const double t = std::min(left, 1.0 / 60), k = gun.drag;
    // The step solves linear drag exactly, so its length adds no error beyond rounding. Near zero
    // drag the quotients would turn into 0 / 0, and the formulas without drag take over.
    const double decay = k < 0.00001 ? 1 : std::exp(-k * t);
    const double reach = k < 0.00001 ? t : (1 - decay) / k, fall = k < 0.00001 ? t * t / 2 : (t - reach) / k;
    // Place comes first, because it needs the velocity from the start of the step.
    place += velocity * reach + down * fall;
    velocity = velocity * decay + down * reach;
  }
  return place;
}

TEST(Aiming, SolutionsHit) {
  std::mt19937 dice(4);
  const auto real = [&](double low, double high) { return std::uniform_real_distribution(low, high)(dice); };
  int solved[2] = {0, 0};
  for (int i = 0; solved[0] + solved[1] < 1000 && i < 10000; ++i) {
    const bool high = i % 2;
    const Gun gun{high ? real(40, 250) : real(80, 1700), i % 5 ? real(0, 0.3) : 0, 9.81 * real(0.2, 1), 40};
    const Vec3 carrier{real(-20, 20), real(-2, 2), real(-20, 20)};
    const Vec3 target{real(-600, 600), real(-40, 60), real(-600, 600)};
    const auto aim =
        Kernels::solve_game_trajectory(target, carrier, gun.speed, gun.drag, gun.gravity, gun.lifetime, high);
    if (aim.time == 0) {
      EXPECT_EQ(aim.velocity, Vec3{});
      continue;
    }
    ++solved[high];
    ASSERT_LE(aim.time, gun.lifetime);
    ASSERT_NEAR(length(aim.velocity), gun.speed, 1e-6);
    // The solved velocity is relative to the carrier, whose own motion is added for the flight.
    ASSERT_LT(distance(fly(aim.velocity + carrier, gun, aim.time), target), 0.001) << "shot " << i;
  }
  // Guards against a solver that passes by refusing nearly everything.
  EXPECT_GT(solved[0], 200);
  EXPECT_GT(solved[1], 200);
}

TEST(Aiming, RangeHasAnEnd) {
  // Without drag a round of 100 m/s flies 100² ÷ g at 45°.
  const double farthest = 100 * 100 / 9.81;
  const auto shoot = [](double far, double lifetime, bool high) {
    return Kernels::solve_game_trajectory({0, 0, -far}, {}, 100, 0, 9.81, lifetime, high);
  };
  for (const bool high : {false, true}) {
    // Just short of the limit both arcs are within about 0.05 m/s of 70.7 m/s upward.
    const auto aim = shoot(farthest * 0.999999, 60, high);
    EXPECT_NEAR(aim.velocity.y, 100 * std::sqrt(0.5), 0.2);
    EXPECT_EQ(shoot(farthest * 1.000001, 60, high).time, 0);
  }
  // At 500 m the angles are about 14.7° and 75.3°, which gives 25 and 97 m/s upward.
  const auto flat = shoot(500, 60, false), steep = shoot(500, 60, true);
  EXPECT_LT(flat.velocity.y, 30);
  EXPECT_GT(steep.velocity.y, 95);
  EXPECT_EQ(shoot(500, steep.time - 0.1, true).time, 0) << "only the flat one is quick enough";
  EXPECT_GT(shoot(500, steep.time - 0.1, false).time, 0);
  EXPECT_EQ(Kernels::solve_game_trajectory({}, {}, 100, 0, 9.81, 10, false).time, 0);
  EXPECT_GT(Kernels::solve_game_trajectory({0, -50, 0}, {}, 100, 0, 9.81, 10, false).time, 0)
      << "straight down";
}

}  // namespace
}  // namespace tess
