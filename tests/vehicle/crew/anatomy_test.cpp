/*
 * Pins down the measures of the crew's bodies and the contact tests built on them.
 * Anatomy::neutral gives the body of a posture at the origin, Anatomy::body the same one under a
 * transform, and joints the frames from which points on it are reckoned. A contact query answers
 * with a point where the two meet, or with nothing. The tests therefore check both whether there
 * is an answer and where its point lies.
 */
#include "vehicle/crew/anatomy.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

void expect_near(const Vec3& found, const Vec3& expected, double tolerance) {
  EXPECT_LT(length(found - expected), tolerance)
      << found.x << ", " << found.y << ", " << found.z << " instead of " << expected.x << ", " << expected.y
      << ", " << expected.z;
}

TEST(Anatomy, PosturesTakeTheirRoom) {
  // One row for each posture, the low corner first and then the high one, indexed by the posture
  // number in the loop below.
  const std::array<Box, 4> expected{{{{-0.235, -0.619, -0.524}, {0.235, 0.654, 0.122}},
                                     {{-0.235, -0.854, -0.184}, {0.235, 0.765, 0.132}},
                                     {{-0.235, -0.599, -0.438}, {0.235, 0.565, 0.122}},
                                     {{-0.235, -0.397, -0.810}, {0.235, 0.408, 0.532}}}};
  for (int posture = 0; posture < 4; ++posture) {
    expect_near(Anatomy::neutral(posture).bounds.low, expected[posture].low, 0.0009);
    expect_near(Anatomy::neutral(posture).bounds.high, expected[posture].high, 0.0009);
  }
  const auto seated = Anatomy::joints(0);
  expect_near(seated[1].origin, {0, 0.05, 0}, 0.0001);
  expect_near(seated[2].origin, {0, 0.4385, -0.034}, 0.0001);
  expect_near(seated[8].origin, {-0.0809, -0.2067, -0.3874}, 0.0001);
}

TEST(Anatomy, ProfilesAreClosedAndConvex) {
  for (int i = 0; i < 7; ++i) {
    const Anatomy::Model& model = Anatomy::model(Anatomy::Profile(i));
    const std::size_t corners = model.points.size(), faces = model.planes.size();
    // Corners and faces together exceed the edges by two on any closed convex solid: a cube has 8
    // + 6 = 12 + 2. A hole or a doubled edge would upset the count.
    EXPECT_EQ(corners + faces, model.edges.size() + 2);  // Euler
    for (const Vec3& point : model.points) EXPECT_TRUE(inside(model.planes, point, 1e-9));
    // Equal volumes mean that the profile's triangles enclose just what the hull of its points
    // does, so no face is dented.
    EXPECT_NEAR(moments(model.triangles).volume, moments(convex_hull(model.points)).volume, 1e-9);
  }
  const Anatomy::Body& body = Anatomy::neutral(1);
  EXPECT_EQ(body.points.size(), 544u);
  std::size_t samples = 0;
  for (const auto& piece : body.pieces) samples += Anatomy::samples(body, piece, true).size();
  EXPECT_EQ(samples, 1504u);
}

TEST(Anatomy, BodiesMeet) {
  // A tilted and turned seat, so that contact is also tried away from the axes.
  const Transform seat = pose_at({0.4, 1.2, -0.3}, {.tilt = 5, .yaw = 70});
  const Anatomy::Body sitting = Anatomy::body(0, seat);
  EXPECT_FALSE(Anatomy::contact(sitting, Anatomy::body(0, seat.moved({0.9, 0, 0}))));
  const auto meeting = Anatomy::contact(sitting, Anatomy::body(1, seat.moved({0.1, 0.05, 0.1})));
  ASSERT_TRUE(meeting);
  EXPECT_TRUE(sitting.bounds.contains(*meeting));

  // Shoulder to shoulder: the boxes share 18 mm, which is not enough, then 30.
  const double width = Anatomy::neutral(0).bounds.size().x;
  const auto beside = [&](double overlap) {
    // The second body is shifted by the width less the overlap: with a width of about 0.47, an
    // overlap of 0.03 puts it 0.44 to the side.
    return Anatomy::contact(Anatomy::neutral(0), Anatomy::body(0, at({width - overlap, 0, 0})));
  };
  EXPECT_FALSE(beside(0.0179));
  EXPECT_TRUE(beside(0.03));
}

TEST(Anatomy, BoxesMeetBodies) {
  const Anatomy::Body& standing = Anatomy::neutral(1);
  const Vec3 chest = Anatomy::joints(1)[1] * Anatomy::PIECES[0].center;

  // Wholly inside the jacket: one of the box's own corners.
  const auto swallowed = Anatomy::box_contact(standing, Box::around(chest, Vec3(0.05)));
  ASSERT_TRUE(swallowed);
  // The point lies within the box but outside one a trifle smaller, which puts it on the box's
  // surface.
  EXPECT_LT(Box::around(chest, Vec3(0.05)).distance(*swallowed), 1e-9);
  EXPECT_GT(Box::around(chest, Vec3(0.0499)).distance(*swallowed), 0);

  // A plank through the calves has no corner inside them, nor they in it.
  const Vec3 knee = Anatomy::joints(1)[8].origin;
  // Centred 0.15 below the knee and 3 long across the body, so its ends stick out far on both
  // sides.
  const Box plank = Box::around(knee - Vec3(0, 0.15, 0), {3, 0.05, 0.05});
  const auto crossed = Anatomy::box_contact(standing, plank);
  ASSERT_TRUE(crossed);
  EXPECT_LT(plank.distance(*crossed), 1e-9);

  // Beside the neck: inside the body's bounds, yet free.
  EXPECT_FALSE(Anatomy::box_contact(standing, Box::around({0.2, 0.62, 0}, Vec3(0.1))));
  // The box is now given in its own frame, whose origin is the spot tested above, so the small one
  // stays free although it is turned.
  const Transform turned = pose_at({0.2, 0.62, 0}, {.tilt = 20, .yaw = 45});
  EXPECT_FALSE(Anatomy::box_contact(standing, Box::around(Vec3(0.0), Vec3(0.1)), turned));
  // Larger and shifted by -0.2 along the turned frame's x, the box reaches the body.
  EXPECT_TRUE(Anatomy::box_contact(standing, Box::around({-0.2, 0, 0}, Vec3(0.3)), turned));
}

}  // namespace
}  // namespace tess
