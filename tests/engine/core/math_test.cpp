/*
 * Tests scalar helpers at the edges of their ranges, then rotations and transforms by the
 * properties they must have. Most rotation tests go there and back, or apply a result and see
 * where a known direction lands, over a shared list of angles that begins with the awkward ones.
 * The random sources have fixed seeds, so a failure comes back on the next run.
 */
#include "engine/core/math.hpp"

#include <gtest/gtest.h>

#include <random>

namespace tess {
namespace {

double difference(const Basis& a, const Basis& b) {
  double most = 0;
  for (int i = 0; i < 3; ++i) most = std::max(most, length(a[i] - b[i]));
  return most;
}

std::vector<Angles> many_angles() {
  std::mt19937 dice(5);
  std::uniform_real_distribution<double> turn(-180, 180);
  // At a tilt of ±90 degrees yaw and the third angle turn about the same line, so many pairs of
  // them give one rotation.
  std::vector<Angles> list{{90, 30, 0}, {-90, 30, 0}, {90, 170, 60}, {-90, -100, 45}, {0, 180, 0}};
  for (int i = 0; i < 1000; ++i) list.push_back({turn(dice) / 2, turn(dice), turn(dice)});
  return list;
}

TEST(Scalars, EdgesOfTheirRanges) {
  // Equal edges make a plain step, where the usual formula would divide by zero.
  EXPECT_EQ(smoothstep(2, 2, 1.999), 0);
  EXPECT_EQ(smoothstep(2, 2, 2), 1);
  EXPECT_EQ(move_toward(1, 3, 5), 3);
  EXPECT_EQ(move_toward(1, -3, 0.5), 0.5);
  EXPECT_EQ(round_half_up(-0.5), 0);
  EXPECT_EQ(cell(-0.1, 0.5), -1);
  EXPECT_EQ(cell(0.5, 0.5), 1);
  EXPECT_EQ(remainder(-0.25, 1), 0.75);
  // -1e-20 + 360 rounds to 360 in a double, which a range that ends below 360 must not contain.
  EXPECT_LT(remainder(-1e-20, 360), 360);
  EXPECT_NEAR(wrap_degrees(540 + 10), -170, 1e-9);
  EXPECT_NEAR(lerp_angle(radians(170), radians(-170), 0.5), PI, 1e-12);
  // The tolerance grows with the numbers: 9 beside a million passes, 0.00002 beside zero does not.
  // INF - INF is NaN, so a difference alone could not find infinities equal.
  EXPECT_TRUE(about_equal(1e6, 1e6 + 9));
  EXPECT_FALSE(about_equal(0, 0.00002));
  EXPECT_TRUE(about_equal(INF, INF));
}

TEST(Rotations, AnglesComeBack) {
  for (const Angles& angles : many_angles()) {
    const Basis turn = rotation(angles);
    // Rotations are compared instead of angles, since different angles can stand for one rotation.
    ASSERT_LT(difference(rotation(angles_of(turn)), turn), 1e-12);
    const Basis mirror = mirrored(turn);
    ASSERT_LT(difference(rotation(angles_of(mirror)), mirror), 1e-12);
    ASSERT_LT(difference(rotation(quaternion(turn)), turn), 1e-12);
    // Near a vertical tilt the yaw is poorly determined, so it is left out there. Elsewhere
    // mirroring negates it, and wrapping lets 180 + 180 count as 0.
    if (std::abs(angles.tilt) < 89) {
      ASSERT_NEAR(wrap_degrees(angles_of(mirror).yaw + angles.yaw), 0, 1e-9);
    }
  }
  // Column 2 points backwards. A tilt of -37 lifts it to y = sin 37° = 0.6018, so a negative tilt
  // looks down.
  const Vec3 back = rotation(Angles{-37, 129, 0})[2];
  EXPECT_LT(distance(back, {0.6207, 0.6018, -0.5026}), 0.0001);
  EXPECT_LT(distance(rotation(Angles{0, 30, 0}) * FORWARD, {-0.5, 0, -std::sqrt(0.75)}), 1e-12);
}

TEST(Rotations, FromDirections) {
  std::mt19937 dice(6);
  std::uniform_real_distribution<double> unit(-1, 1);
  for (int i = 0; i < 500; ++i) {
    Vec3 a{unit(dice), unit(dice), unit(dice)}, b{unit(dice), unit(dice), unit(dice)};
    if (i % 5 == 0) a = UP * sign(a.y);  // along the hint
    // For opposite directions the cross product is zero and names no axis, so shortest_turn and
    // slerp have to find one themselves.
    if (i % 7 == 0) b = -a;              // the opposite way
    a = normalized(a);
    b = normalized(b);
    EXPECT_LT(distance(shortest_turn(a, b) * a, b), 1e-12);
    EXPECT_LT(distance(facing(a) * FORWARD, a), 1e-12);
    EXPECT_NEAR(glm::determinant(facing(a)), 1, 1e-12);
    EXPECT_NEAR(standing_on(a)[0].y, 0, 1e-12);
    EXPECT_LT(distance(standing_on(a) * UP, a), 1e-12);
    EXPECT_NEAR(length(slerp(a, b, 0.3)), 1, 1e-9);
    EXPECT_NEAR(angle_between(a, slerp(a, b, 0.3)), angle_between(a, b) * 0.3, 1e-9);
  }
  EXPECT_EQ(angle_between({}, UP), 0);
  EXPECT_NEAR(signed_angle(FORWARD, RIGHT, UP), -PI / 2, 1e-12);
}

TEST(Rotations, SlerpGoesTheShortWay) {
  const auto list = many_angles();
  for (std::size_t i = 1; i < list.size(); ++i) {
    const Basis a = rotation(list[i - 1]), b = rotation(list[i]);
    const Basis half = slerp(a, b, 0.5);
    ASSERT_LT(difference(slerp(a, b, 1), b), 1e-9);
    const Basis first = glm::transpose(a) * half, second = glm::transpose(half) * b;
    ASSERT_LT(difference(first, second), 1e-9);
    // w is the cosine of half the turn, and √0.5 belongs to 45 degrees, so w at or above it means
    // 90 degrees at most.
    ASSERT_GE(quaternion(first).w, std::sqrt(0.5) - 1e-9) << "never more than a quarter turn a half";
  }
  EXPECT_LT(difference(slerp(Basis{1.0}, Basis{1.0}, 0.5), Basis{1.0}), 1e-15);
}

TEST(Transforms, UndoAndCarryNormals) {
  for (const Angles& angles : many_angles()) {
    const Transform pose = pose_at({1, 2, 3}, angles) * scaled({2, -0.5, 3});
    EXPECT_TRUE(pose.mirrors());
    const Vec3 a{0.3, -2, 1}, along{1, 1, 0}, normal{1, -1, 0};
    EXPECT_LT(distance(pose.inverse() * (pose * a), a), 1e-12);
    // Under uneven scale a normal cannot be carried like a direction: before the turn, (1, -1, 0)
    // would become (2, 0.5, 0), whose product with (2, -0.5, 0) is 3.75. Dividing by the scale
    // gives (0.5, 2, 0), and the product is 0.
    EXPECT_NEAR(dot(pose.normal(normal), pose.direction(along)), 0, 1e-12);
    const Transform rigid = pose_at({1, 2, 3}, angles);
    EXPECT_LT(distance(rigid.rigid_inverse() * (rigid * a), a), 1e-12);
  }
}

}  // namespace
}  // namespace tess
