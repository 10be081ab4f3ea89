#include "engine/core/inertia.hpp"

#include <gtest/gtest.h>

#include "engine/core/geometry.hpp"

namespace tess {
namespace {

double difference(const Basis& a, const Basis& b) {
  double most = 0;
  for (int i = 0; i < 3; ++i) most = std::max(most, length(a[i] - b[i]));
  return most;
}

// An L in the plane x–y: 4 × 1 × 1 m lying from x = 0, and 1 × 2 × 1 m standing on its left end.
const Vec3 LYING{4, 1, 1}, STANDING{1, 2, 1};
const Vec3 LYING_AT{2, 0.5, 0}, STANDING_AT{0.5, 2, 0};

std::vector<MassShape> as_boxes() {
  return {{Spread::box(LYING), at(LYING_AT)}, {Spread::box(STANDING), at(STANDING_AT)}};
}
std::vector<MassShape> as_hulls() {
  return {{Spread::hull(Box::around(LYING_AT, LYING).corners()), {}},
          {Spread::hull(Box::around({}, STANDING).corners()), at(STANDING_AT)}};
}

TEST(Inertia, OfAnLIsTheHandWorkedTensor) {
  // 600 kg over 6 m³ about the point (1, 0, 2), so 400 kg lying and 200 kg standing,
  // their centres at (1, 0.5, −2) and (−0.5, 2, −2) from it.
  const double xx = 400 * (2 / 12.0 + 4.25) + 200 * (5 / 12.0 + 8);
  const double yy = 400 * (17 / 12.0 + 5) + 200 * (2 / 12.0 + 4.25);
  const double zz = 400 * (17 / 12.0 + 1.25) + 200 * (5 / 12.0 + 4.25);
  const double xy = -(400 * 0.5 + 200 * -1.0), xz = -(400 * -2.0 + 200 * 1.0);
  const double yz = -(400 * -1.0 + 200 * -4.0);
  const Basis wanted{{xx, xy, xz}, {xy, yy, yz}, {xz, yz, zz}};
  const Vec3 about{1, 0, 2};
  EXPECT_LT(difference(inertia_from_shapes(as_boxes(), 600, about), wanted), 1e-9);
  EXPECT_LT(difference(inertia_from_shapes(as_hulls(), 600, about), wanted), 1e-9);

  const Transform pose = tess::pose({3, -7, 20}, {25, 130, -70});
  for (auto shapes : {as_boxes(), as_hulls()}) {
    for (MassShape& shape : shapes) shape.pose = pose * shape.pose;
    const Basis turned = pose.basis * wanted * glm::transpose(pose.basis);
    EXPECT_LT(difference(inertia_from_shapes(shapes, 600, pose * about), turned), 1e-8);
  }
}

TEST(Inertia, RoundShapesMatchTheirHulls) {
  std::vector<Vec3> drum, ball;
  for (int i = 0; i < 48; ++i) {
    const double angle = TAU * i / 48;
    drum.push_back({std::cos(angle), -1.5, std::sin(angle)});
    drum.push_back({std::cos(angle), 1.5, std::sin(angle)});
    for (int k = -5; k <= 5; ++k) {
      const double height = std::sin(PI / 12 * k), ring = std::cos(PI / 12 * k);
      if (i % 2 == 0) ball.push_back({ring * std::cos(angle), height, ring * std::sin(angle)});
    }
  }
  const Basis cylinder = Spread::cylinder(1, 3).inertia(1, {}), sphere = Spread::sphere(1).inertia(1, {});
  EXPECT_DOUBLE_EQ(cylinder[1].y, 0.5);
  EXPECT_DOUBLE_EQ(cylinder[0].x, (3 + 9) / 12.0);
  EXPECT_DOUBLE_EQ(sphere[2].z, 0.4);
  EXPECT_LT(difference(Spread::hull(drum).inertia(1, {}), cylinder), 0.01);
  EXPECT_LT(difference(Spread::hull(ball).inertia(1, {}), sphere), 0.02);
}

TEST(Inertia, WithoutShapesIsZeroAndStaysSo) {
  const Basis none = inertia_from_shapes({}, 1000, {});
  EXPECT_EQ(none, Basis{0.0});
  EXPECT_EQ(inverse_inertia(none), Basis{0.0});
  const Basis some = Spread::box({1, 2, 3}).inertia(100, {0.3, 0, 1});
  EXPECT_LT(difference(inverse_inertia(some) * some, Basis{1.0}), 1e-12);
}

}  // namespace
}  // namespace tess
