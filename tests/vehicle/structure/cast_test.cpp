/*
 * Tries cast turrets, whose shells grow out of a form, a few sliders and shifted control points.
 * cast_turret() makes a plain one, random_turret() distorts it within the limits. Cast::shell()
 * turns the design into a closed solid, outer or inner, which is then checked for its geometry,
 * its refusal of bad values and its answers to rays. Edits pass can_edit() before set_points()
 * stores them.
 */
#include "vehicle/structure/cast.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

Dict cast_turret(int form = 5) {
  // The dimensions are listed from the first cast form on, so the form's number needs shifting.
  const Vec3 size = Cast::DIMENSIONS[form - Cast::FIRST];
  return {{"form", form},     {"width", 1.8 * size.x},         {"length", 1.8 * size.z},
          {"height", size.y}, {"plating", Armor::initial(80)}, {"cast", Cast::defaults(form)}};
}

// Sliders anywhere, each control point pulled about.
Dict random_turret(Random& random) {
  const Dict turret = cast_turret(int(random.whole(5, 8)));
  for (const auto& field : Cast::FIELDS)
    turret.dict("cast").set(field.key, random.real(field.low, field.high));
  for (int station = 0; station < 4; ++station) {
    std::vector<Vec2> points = Cast::edit_points(turret, station);
    for (Vec2& point : points) point += Vec2(random.real(-0.05, 0.05), random.real(-0.05, 0.05));
    // A pull that goes too far is dropped, so the turret stays valid whatever the numbers are.
    if (Cast::can_edit(turret, station, points)) Cast::set_points(turret, station, points);
  }
  return turret;
}

TEST(Cast, ShellsAreClosedAndFaceOutward) {
  Random random(7);
  for (int i = 0; i < 1000; ++i) {
    const Dict turret = random_turret(random);
    ASSERT_TRUE(Cast::valid(turret));
    const auto outer = Cast::shell(turret), inner = Cast::shell(turret, ArmorSide::INNER);
    for (const auto& shell : {outer, inner}) {
      // The area vectors of a closed surface add up to zero; a missing or reversed face would
      // leave a remainder.
      Vec3 gap{0.0};
      for (const ArmorFace& face : shell->faces) gap += area_vector(face.points);
      ASSERT_LT(length(gap), 1e-9);
    }
    for (const ArmorFace& face : outer->faces) {
      const Vec3 normal = outer->planes[face.index].normal,
                 middle = (face.points[0] + face.points[1] + face.points[2]) / 3.0;
      const Vec3 out = normalized(Vec3(middle.x, 0, middle.z));
      // Planes 0 and 1 are left out. The others must look away from the axis, or upward where the
      // shell leans in.
      if (face.index > 1) {
        ASSERT_GT(dot(normal, out) + std::max(0.0, normal.y), 0);
      }
    }
    EXPECT_GT(Hull::moments(*outer).volume, Hull::moments(*inner).volume);
  }
}

TEST(Cast, SharesKnownShapes) {
  const Dict first = cast_turret();
  const auto shell = Cast::shell(first);
  // An equal design must yield the very same shell, not just an equal one.
  EXPECT_EQ(shell, Cast::shell(first.copy()));
  Armor::set_plate(first, 4, 90);
  EXPECT_NE(shell, Cast::shell(first));  // the front is thicker
}

TEST(Cast, RefusesShapesOutOfRange) {
  Dict turret = cast_turret();
  EXPECT_TRUE(Cast::valid(turret));
  Array offsets;
  // Eight shifts for one station, just inside the reach of 0.2.
  for (int i = 0; i < 8; ++i) offsets.push(numbers(Vec2(0.19, -0.19)));
  turret.dict("cast").set("edits", Dict{{"2", offsets}});
  EXPECT_TRUE(Cast::valid(turret));

  const auto refused = [&](std::string_view key, const Value& value) {
    // Each attempt spoils a copy of its own, so one refusal can't cause the next.
    const Dict other = turret.copy();
    other.dict("cast").set(key, value);
    return !Cast::valid(other);
  };
  EXPECT_TRUE(refused("dome", 0.78));
  EXPECT_TRUE(refused("bias", INF));
  EXPECT_TRUE(refused("front", "0.5"));
  // Stations run from 0 to 3 and their keys are text, so neither "4" nor the number 2 will do.
  EXPECT_TRUE(refused("edits", Dict{{"4", offsets}}));
  EXPECT_TRUE(refused("edits", Dict{{2, offsets}}));
  // The turret shares this array, so changing it here changes the turret: first a shift out of
  // reach, then seven entries instead of eight.
  offsets.set(3, Array{0.2, 0.0});
  EXPECT_FALSE(Cast::valid(turret));
  offsets.remove(3);
  EXPECT_FALSE(Cast::valid(turret));
}

TEST(Cast, HoldsEditsWithinReach) {
  const Dict turret = cast_turret();
  const std::vector<Vec2> base = Cast::edit_points(turret, 1);
  const auto moved = [&](int point, Vec2 by) {
    std::vector<Vec2> points = base;
    points[point] += by;
    return Cast::can_edit(turret, 1, points);
  };
  EXPECT_TRUE(moved(0, {0.17, 0}));
  EXPECT_FALSE(moved(0, {0.18, 0}));
  EXPECT_FALSE(moved(0, {0, 0.17}));  // round the axis by more than 18°
  // Comparisons with this value are all false, so a limit has to be written to refuse it.
  EXPECT_FALSE(moved(0, {NOT_A_NUMBER, 0}));

  std::vector<Vec2> points = base;
  points[1] += Vec2(0.05, 0.02);
  Cast::set_points(turret, 1, points);
  EXPECT_LT(distance(Cast::edit_points(turret, 1)[1], points[1]), 1e-9);
  const double radius = Cast::floor_radius(*Cast::shell(turret));
  Cast::mirror(turret);
  // Mirroring swaps point 1 with point 3 and turns the sign of x.
  const Vec2 mirrored = Cast::edit_points(turret, 1)[3];
  EXPECT_LT(distance(mirrored, {-points[1].x, points[1].y}), 1e-9);
  EXPECT_NEAR(Cast::floor_radius(*Cast::shell(turret)), radius, 1e-9);
}

TEST(Cast, TakesHitsLikeAnyTurret) {
  const Dict turret = cast_turret(6);
  const ArmorSolids solids{Hull::turret_solid(turret)};
  const auto side = Hull::skin_hit(solids, {5, 0.3, 0.02}, -RIGHT);
  ASSERT_TRUE(side && side->smooth);
  EXPECT_EQ(side->panel, 3);
  // The smooth normal rounds off the facets but stays within some 18° of the flat one.
  EXPECT_GT(dot(side->normal, *side->smooth), 0.95);
  EXPECT_EQ(Hull::skin_hit(solids, {0.1, 5, 0.1}, -UP)->zone, 0);
  Armor::set_present(turret, 3, false);
  // With the plate gone the ray goes through. The far wall is met only from behind, which is no
  // hit.
  EXPECT_FALSE(Hull::skin_hit(solids, {5, 0.3, 0.02}, -RIGHT, turret));

  const auto planes = Hull::turret_planes(turret, ArmorSide::OUTER);
  EXPECT_EQ(planes.size(), 34u);
  for (const Vec3& point : solids[0]->points) ASSERT_TRUE(inside(planes, point, 1e-9));
}

}  // namespace
}  // namespace tess
