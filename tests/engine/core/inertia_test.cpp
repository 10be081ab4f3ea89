/*
 * Checks the inertia tensors of solids against values worked out by hand. An L of two bars is
 * built twice, from primitive boxes and from closed lists of triangles, and both must give the
 * same tensor. The same shape is then posed in space, and a cylinder is held against the textbook
 * formulas.
 */
#include "engine/core/inertia.hpp"

#include <gtest/gtest.h>

#include <vector>

using namespace tess;

namespace {

void expect_equal(const Basis& got, const Basis& wanted) {
  // The tolerance is a share of the wanted xx entry, so a wanted tensor of zeros asks for exact
  // zeros.
  for (int column = 0; column < 3; ++column)
    for (int row = 0; row < 3; ++row)
      EXPECT_NEAR(got[column][row], wanted[column][row], 1e-9 * std::abs(wanted[0][0])) << column << row;
}

std::vector<Vec3> box_triangles(const Vec3& size) {
  std::vector<Vec3> list;
  for (int axis = 0; axis < 3; ++axis) {
    for (const double side : {-0.5, 0.5}) {
      Vec3 out{0.0}, u{0.0}, v{0.0};
      // v changes sign with the side, so u × v points out of the box on both faces: along +axis at
      // 0.5, along -axis at -0.5.
      out[axis] = side, u[(axis + 1) % 3] = 0.5, v[(axis + 2) % 3] = side > 0 ? 0.5 : -0.5;
      for (const Vec3& corner :
           {out - u - v, out + u - v, out + u + v, out - u - v, out + u + v, out - u + v})
        list.push_back(corner * size);
    }
  }
  return list;
}

}  // namespace

// An L of two bars, 3 × 1 × 1 along x and 1 × 2 × 1 standing on its end, worked by hand.
TEST(Inertia, OfAnLEqualsTheClosedFormula) {
  const Vec3 lying{3, 1, 1}, standing{1, 2, 1};
  const Transform lower = at({1.5, 0.5, 0.5}), upper = at({2.5, 2, 0.5});
  const double mass = 10;  // 6 kg lie, 4 kg stand
  // About the origin: m·(b² + c²)/12 + m·(y² + z²) and so on for each bar.
  const double xx = 6 * (2 / 12.0 + 0.5) + 4 * (5 / 12.0 + 4.25);
  const double yy = 6 * (10 / 12.0 + 2.5) + 4 * (2 / 12.0 + 6.5);
  const double zz = 6 * (10 / 12.0 + 2.5) + 4 * (5 / 12.0 + 10.25);
  const double xy = -(6 * 1.5 * 0.5 + 4 * 2.5 * 2), xz = -(6 * 1.5 * 0.5 + 4 * 2.5 * 0.5);
  const double yz = -(6 * 0.5 * 0.5 + 4 * 2 * 0.5);
  const Basis wanted{Vec3{xx, xy, xz}, Vec3{xy, yy, yz}, Vec3{xz, yz, zz}};

  const std::vector boxes{transformed(Solid::box(lying), lower), transformed(Solid::box(standing), upper)};
  const std::vector hulls{transformed(Solid::closed(box_triangles(lying)), lower),
                          transformed(Solid::closed(box_triangles(standing)), upper)};
  expect_equal((boxes[0] + boxes[1]).inertia(mass, Vec3{}), wanted);
  expect_equal((hulls[0] + hulls[1]).inertia(mass, Vec3{}), wanted);

  const Transform turn = pose_at({3, -2, 7}, {20, 130, -40});
  // One bar of each kind shows that they mix. The pose carries the old origin to turn.origin, so
  // about that point the tensor is the wanted one with its axes turned, R · I · Rᵀ.
  const Solid turned = transformed(boxes[0], turn) + transformed(hulls[1], turn);
  expect_equal(turned.inertia(mass, turn.origin), turn.basis * wanted * glm::transpose(turn.basis));
  expect_equal(Solid().inertia(mass, Vec3{}), Basis{0.0});
}

TEST(Inertia, OfRoundSolids) {
  const Basis cylinder = Solid::cylinder(0.5, 3).inertia(12, Vec3{});
  // The cylinder's axis is y: about it m·r²/2 = 1.5, across it m·(3r² + h²)/12 = 9.75.
  EXPECT_NEAR(cylinder[1][1], 12 * 0.25 / 2, 1e-12);
  EXPECT_NEAR(cylinder[0][0], 12 * (3 * 0.25 + 9) / 12, 1e-12);
}
