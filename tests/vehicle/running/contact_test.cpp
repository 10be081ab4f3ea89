/*
 * Checks the contact arithmetic by feeding plain numbers into Contact's static functions and
 * comparing the results with hand-worked values. The functions share no state, but they form a
 * chain: a rate comes from the load and the available travel, the damping comes from that rate,
 * and both go into a Suspension that yields a spring and a damper force. One test closes that
 * chain into a small time-stepping simulation; the others check single links.
 */
#include "vehicle/running/contact.hpp"

#include <gtest/gtest.h>

#include <array>

namespace tess {
namespace {

TEST(Contact, SharesTheWeight) {
  const std::array<Vec3, 4> anchors{{{-1, 0, -2}, {1, 0, -2}, {-1, 0, 2}, {1, 0, 2}}};
  EXPECT_EQ(Contact::load_shares(anchors, Vec3(0.0)), std::vector(4, 0.25));
  // The centre of mass lies 0.5 forward of the middle with anchors 2 away, so the front shares
  // grow by 0.5 / 2 = a quarter, to 0.3125, and the rear ones shrink by as much, to 0.1875.
  const auto forward = Contact::load_shares(anchors, {0, 0, -0.5});
  EXPECT_DOUBLE_EQ(forward[0], 0.3125);
  EXPECT_DOUBLE_EQ(forward[3], 0.1875);
  // A centre far outside the anchors is limited: the rear pair keeps 0.24 against 2.8 in front, so
  // no share becomes negative.
  EXPECT_DOUBLE_EQ(Contact::load_shares(anchors, {0, 0, -90})[0], 2.8 / (2 * (2.8 + 0.24)));
  EXPECT_TRUE(Contact::load_shares({}, Vec3(0.0)).empty());
}

TEST(Contact, MakesSprings) {
  // The load of 2000 * 9.81 N has to rest at 62% of the 0.25 travel: 19620 / 0.155 = 126580.6.
  const double rate = Contact::track_rate(2000, 0.4, 0.15, 1);
  EXPECT_NEAR(rate, 126580.6, 0.1);
  // Twice the damping ratio times the root of rate times mass: 2 * 0.5 * sqrt(126580.6 * 2000) =
  // 15911.
  EXPECT_NEAR(Contact::damping_for(rate, 2000, 0.5), 15911, 1);
  EXPECT_NEAR(Contact::road_rate(1000, 0.3, 0.36, 0.17, 1), 9810 / 0.096, 1e-6);
  EXPECT_NEAR(Contact::spring_travel(0.15, 0.25, 0.15, 0.25), 0.25 + 0.85 * 0.02, 1e-12);
  EXPECT_NEAR(Contact::spring_travel(-1, 0.25, 0.15, 0.25), 0.25 + 0.85 * 0.0625, 1e-12);
}

// A wheel that falls on the ground comes to rest and is never thrown back faster than it came.
TEST(Contact, SettlesAFallingMass) {
  constexpr double MASS = 1500, STEP = 1 / 60.0, REST = 0.4, TRAVEL = 0.25;
  Contact::Suspension spring{.minimum = REST - TRAVEL, .travel = TRAVEL};
  spring.rate = Contact::track_rate(MASS, REST, spring.minimum, 1);
  spring.damping = Contact::damping_for(spring.rate, MASS, 0.88);
  // The arm is parallel to the push, so nothing turns and the mobility is simply one over the
  // mass.
  spring.step_mobility = STEP * Contact::mobility({0, -1, 0}, UP, Basis(1.0), MASS, MASS);
  double height = REST, speed = -2;
  for (int i = 0; i < 600; ++i) {
    spring.length = height;
    spring.compression = REST - clamp(height, spring.minimum, REST);
    spring.normal_speed = speed;
    const auto [push, damper] = Contact::suspension(spring);
    // The sum is cut off at zero because the ground can push but not pull. Speed is updated before
    // height, so the new speed already moves the mass in this step.
    speed += (std::max(0.0, push + damper) / MASS - Contact::GRAVITY) * STEP;
    height += speed * STEP;
    ASSERT_LT(speed, 2);
  }
  EXPECT_NEAR(speed, 0, 1e-6);
  EXPECT_NEAR(REST - height, 0.62 * TRAVEL, 1e-6);
}

TEST(Contact, FeelsTheSlope) {
  const Vec3 forward = normalized(Vec3(0, 1, -1)), normal = normalized(Vec3(0, 1, 1));
  const Vec3 pull = Contact::grade(forward, RIGHT, normal);
  // The result is in the axes of the slope, not of the world: x runs along forward, where gravity
  // pulls back, and z along the normal.
  EXPECT_NEAR(pull.x, -9.81 * std::sqrt(0.5), 1e-12);
  EXPECT_NEAR(pull.z, 9.81 * std::sqrt(0.5), 1e-12);
  // A force beside the centre of mass also turns the body.
  EXPECT_DOUBLE_EQ(Contact::mobility({2, 0, 0}, UP, Basis(0.001), 1000, 250), (1 + 1000 * 4 * 0.001) / 250);
  // The spring force is divided by 0.65 although the alignment is 0.5, so a steep contact can't
  // raise it without limit.
  const Contact::Suspension steep{.compression = 0.1, .travel = 0.2, .rate = 1000, .alignment = 0.5};
  EXPECT_NEAR(Contact::suspension(steep).spring, 1000 * (0.1 + 0.85 * 0.016) / 0.65, 1e-9);
}

}  // namespace
}  // namespace tess
