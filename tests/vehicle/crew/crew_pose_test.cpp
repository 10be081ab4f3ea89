/*
 * Checks how working postures move the body and that shots meet the body as it is posed. A
 * CrewPose names the work, its weight and the time in its cycle, and Anatomy::joints turns that
 * into frames. Hands are followed as a point in the forearm's frame, since no joint stands for
 * them. Anatomy::struck takes such joints or, given null, the resting body.
 */
#include "vehicle/crew/crew_pose.hpp"

#include <gtest/gtest.h>

#include "vehicle/crew/staffing.hpp"

namespace tess {
namespace {

TEST(CrewPose, TakesUpItsWorkByDegrees) {
  const Anatomy::Joints rest = Anatomy::joints(0);
  const auto hand = [](const CrewPose& pose) { return Anatomy::joints(pose)[6] * Vec3(0, -0.25, 0); };
  // A weight below zero counts as zero and one above 1 as 1, so a caller that overshoots while
  // blending gets no exaggerated pose.
  for (const double weight : {0.0, -1.0})
    EXPECT_LT(distance(hand({.work = CrewActivity::LOAD, .weight = weight}), rest[6] * Vec3(0, -0.25, 0)),
              1e-9);
  const CrewPose all{.work = CrewActivity::LOAD, .weight = 1, .time = 0.3};
  CrewPose more = all, half = all;
  more.weight = 1.7;
  half.weight = 0.5;
  EXPECT_EQ(hand(more), hand(all));
  EXPECT_GT(distance(hand(half), hand(all)), 0.02);
  // It turns to one side after a quarter of the cycle and comes round again.
  EXPECT_NEAR(angles_of(rest[1].rigid_inverse().basis * Anatomy::joints(all)[1].basis).yaw, 25, 0.5);
  CrewPose later = all;
  later.time += 1.2;
  EXPECT_LT(distance(hand(later), hand(all)), 1e-9);
}

TEST(CrewPose, HandsSteerAheadOfTheChestInEveryPosture) {
  for (std::size_t posture = 0; posture < Staffing::POSES.size(); ++posture) {
    for (const double time : {0.0, 0.3, 0.6, 0.9}) {
      const Anatomy::Joints joints =
          Anatomy::joints({.posture = int(posture), .work = CrewActivity::DRIVE, .weight = 1, .time = time});
      for (const int forearm : {4, 6}) {
        const Vec3 hand = joints[forearm] * Vec3(0, -0.25, 0);
        EXPECT_LT(hand.y, joints[2].origin.y) << "below the chin";
        // Ahead is negative z, so the hands must be at least 0.2 in front of the chest joint.
        EXPECT_LT(hand.z, joints[1].origin.z - 0.2);
      }
    }
  }
}

TEST(CrewPose, IsStruckWhereTheBodyIs) {
  const Vec3 ahead{0, 0.2, -5}, way = BACK;
  const auto chest = Anatomy::struck(0, nullptr, ahead, way, 0, 10);
  ASSERT_TRUE(chest);
  // The ray starts at z = -5 and runs towards positive z, so it enters the chest after about 4.9.
  EXPECT_NEAR((ahead + way * chest->first).z, -0.1, 0.05);
  EXPECT_GT(chest->second, chest->first + 0.1);
  EXPECT_FALSE(Anatomy::struck(0, nullptr, ahead, way, 0, chest->first - 0.01));
  const auto from_within = Anatomy::struck(0, nullptr, ahead, way, chest->first + 0.05, 10);
  ASSERT_TRUE(from_within);
  // A ray that begins inside the body reports its own start as the entry, not the surface behind
  // it.
  EXPECT_EQ(from_within->first, chest->first + 0.05);
  EXPECT_FALSE(Anatomy::struck(0, nullptr, {0.6, 0.2, -5}, way, 0, 10)) << "beside him";

  // A raised arm is met where it is now.
  const Anatomy::Joints loading = Anatomy::joints({.work = CrewActivity::LOAD, .weight = 1});
  const Vec3 hand = loading[6] * Vec3(0, -0.23, 0), beside = hand + RIGHT * 3.0;
  EXPECT_TRUE(Anatomy::struck(0, &loading, beside, -RIGHT, 0, 3));
  // The same ray misses the resting body, so the hit above is owed to the raised arm alone.
  EXPECT_FALSE(Anatomy::struck(0, nullptr, beside, -RIGHT, 0, 3));
}

}  // namespace
}  // namespace tess
