/*
 * Checks the armor, closed-solid and mass kernels against bodies whose answers are known
 * beforehand: cubes, boxes, a plate in two prisms and a few flat sheets. Small builders make
 * triangle lists, loops or planes, a seeded generator adds poses and points, and the tests compare
 * what the kernels return. Returned points and loops are compared exactly, so a kernel that
 * reorders or recomputes them fails, while measured distances and volumes get a small tolerance.
 * The tests share no state, since each builds its own input.
 */
#include "kernels/armor.hpp"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "kernels/closed_solid.hpp"
#include "kernels/core.hpp"
#include "kernels/mass_report.hpp"

namespace tess {
namespace {

// The fixed seed makes a failure come back on the next run. Adding or moving a draw shifts the
// values of all later draws from the same generator.
class Dice {
 public:
  explicit Dice(unsigned seed) : dice_(seed) {}
  double real(double low, double high) { return std::uniform_real_distribution<double>(low, high)(dice_); }
  Vec3 vector(double reach) { return {real(-reach, reach), real(-reach, reach), real(-reach, reach)}; }
  Transform pose() { return pose_at(vector(5), Angles{real(-90, 90), real(-180, 180), real(-180, 180)}); }

 private:
  std::mt19937 dice_;
};

// A cube of 2 m around the origin with `cuts` × `cuts` squares a side, two triangles each.
std::vector<Vec3> cube(int cuts) {
  std::vector<Vec3> list;
  for (int side = 0; side < 6; ++side) {
    // Sides pair up by axis: 0 and 1 are −x and +x, 2 and 3 are −y and +y, 4 and 5 are −z and +z.
    const int axis = side / 2;
    const double out = side % 2 ? 1 : -1;
    const auto corner = [&](int u, int v) {
      Vec3 p{0.0};
      p[axis] = out;
      p[(axis + 1) % 3] = 2.0 * u / cuts - 1;
      // Multiplying by `out` mirrors v on the negative sides. Without it those faces would wind
      // the other way, and the triangles would no longer all run counterclockwise as seen from
      // outside.
      p[(axis + 2) % 3] = (2.0 * v / cuts - 1) * out;
      return p;
    };
    for (int u = 0; u < cuts; ++u) {
      for (int v = 0; v < cuts; ++v) {
        const Vec3 a = corner(u, v), b = corner(u + 1, v), c = corner(u + 1, v + 1), d = corner(u, v + 1);
        list.insert(list.end(), {a, b, c, a, c, d});
      }
    }
  }
  return list;
}

std::vector<Vec3> moved(std::vector<Vec3> points, const Transform& pose) {
  for (Vec3& point : points) point = pose * point;
  return points;
}

TEST(Mass, ReportFollowsItsLaw) {
  const std::vector<Vec4> samples{{1, 0, -2, 20000}, {-1, 2, 4, 10000}};
  const auto report = Kernels::mass_report(samples, 300, 14);
  EXPECT_DOUBLE_EQ(report.mass, 30000);
  // Centre times mass is the sum of the moments: x is 20000 · 1 − 10000 · 1 = 10000, y is 10000 ·
  // 2 and z is −40000 + 40000 = 0.
  EXPECT_LT(distance(report.center * report.mass, {10000, 20000, 0}), 1e-6);
  // Power per tonne: 300 over 30 t.
  EXPECT_DOUBLE_EQ(report.power_weight, 10);
  EXPECT_NEAR(report.estimated_kph, 3.6 * 14, 1e-9) << "the gears limit it";
  EXPECT_NEAR(Kernels::mass_report(samples, 200, 14).estimated_kph, 43.818, 0.001) << "the engine limits it";
  EXPECT_NEAR(Kernels::mass_report(samples, 200, 14, 0.02).estimated_kph, 36.667, 0.001) << "and its tyres";
  EXPECT_EQ(Kernels::mass_report(samples, 0, 14).estimated_kph, 0);
  EXPECT_EQ(Kernels::mass_report({}, 300, 14).mass, 0);
  // Without samples the ratio has no mass to divide by and must come out as 0, not as infinity.
  EXPECT_EQ(Kernels::mass_report({}, 300, 14).power_weight, 0);
}

TEST(ArmorSolids, SurfacePointsAreInsideAndThoseBeyondAreNot) {
  Dice dice(1);
  // The odd number puts the middle of a face on the diagonal of its central square, so a probe
  // there meets an edge shared by two triangles.
  const auto shell = cube(21);  // 5,292 triangles
  for (int i = 0; i < 3; ++i) {
    const Transform pose = dice.pose();
    std::vector<Vec3> on, beyond;
    for (int k = 0; k < 27; ++k) {
      const Vec3 place{k % 3 - 1, k / 3 % 3 - 1, k / 9 - 1};  // corners, edges, faces and the middle
      // The middle has no direction to be pushed outward in, which leaves 26 places.
      if (place == Vec3{}) continue;
      on.push_back(pose * place);
      // A hundredth of a millimetre outward. Together with the turned, hence rounded, surface
      // points this brackets the tolerance: rounding must not put a point outside, but this step
      // must.
      beyond.push_back(pose * (place + normalized(place) * 0.00001));
    }
    for (int k = 0; k < 12; ++k) on.push_back(pose * dice.vector(1));
    const auto solid = moved(shell, pose);
    EXPECT_TRUE(Kernels::outside_armor_samples(solid, on).empty());
    EXPECT_EQ(Kernels::outside_armor_samples(solid, beyond), beyond);
  }
}

TEST(ArmorSolids, OutsideSamplesKeepOrderAndRepeats) {
  const std::vector<Vec3> points{{3, 0, 0}, {0, 0, 0}, {0, 5, 0}, {3, 0, 0}, {0.999, 0.999, 0.999}};
  EXPECT_EQ(Kernels::outside_armor_samples(cube(1), points),
            (std::vector<Vec3>{{3, 0, 0}, {0, 5, 0}, {3, 0, 0}}));
  // Inside out, and with a second body standing apart, it is still the same space.
  auto both = reversed_winding(cube(2));
  // The second cube spans x from 4 to 6, so the point at x = 3 lies in the gap between the bodies
  // and still counts as outside.
  const auto other = moved(reversed_winding(cube(1)), at({5, 0, 0}));
  both.insert(both.end(), other.begin(), other.end());
  EXPECT_EQ(Kernels::outside_armor_samples(both, points),
            (std::vector<Vec3>{{3, 0, 0}, {0, 5, 0}, {3, 0, 0}}));
  // A solid without triangles encloses nothing, so all the points come back.
  EXPECT_EQ(Kernels::outside_armor_samples({}, points).size(), points.size());
}

// Compares one prepared solid, asked again and again, with the plain box test as an independent
// answer. The two cubes leave a gap from x = 1 to 1.5 and are cut differently, so their triangles
// do not line up.
TEST(ArmorSolids, SortsThePointsOfManyBoxes) {
  Dice dice(7);
  const Box first{Vec3(-1), Vec3(1)}, second{{1.5, -1, -1}, {3.5, 1, 1}};
  auto triangles = cube(3);
  const auto other = moved(cube(5), at({2.5, 0, 0}));
  triangles.insert(triangles.end(), other.begin(), other.end());
  const Kernels::ClosedSolid solid(triangles);
  for (int i = 0; i < 2000; ++i) {
    // The second vector stays between 0.1 and 2.5 on each axis, so a box never gets an empty or
    // negative extent.
    const Box box = Box::around(Vec3(1.2, 0, 0) + dice.vector(2.4), Vec3(1.3) + dice.vector(1.2));
    std::vector<Vec3> points{box.center()}, beyond;
    for (const Vec3& corner : box.corners()) points.push_back(corner);
    for (const Vec3& point : points)
      if (!first.contains(point) && !second.contains(point)) beyond.push_back(point);
    // Stops at the first difference, since 2000 rounds could repeat the same failure.
    ASSERT_EQ(solid.outside(points), beyond);
  }
}

TEST(ArmorSolids, MomentsOfACube) {
  const auto found = Kernels::armor_volume_moments(moved(cube(3), at({1, 2, 3})));
  EXPECT_NEAR(found.volume, 8, 1e-12);
  EXPECT_LT(distance(found.center(), {1, 2, 3}), 1e-12);
}

// The edges that are not shared by two faces, in metres.
double open_length(std::span<const Vec3> positions, const std::vector<std::vector<int>>& loops) {
  std::map<std::pair<int, int>, int> uses;
  for (const auto& loop : loops) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const int a = loop[i], b = loop[(i + 1) % loop.size()];
      // The smaller index goes first, so two faces that run along an edge in opposite directions
      // count for the same edge. Corners are matched by index, not by place: two equal positions
      // with different indices do not close an edge.
      ++uses[{std::min(a, b), std::max(a, b)}];
    }
  }
  double sum = 0;
  // An edge with one face adds its length once, and so does one with three faces. The sum is
  // therefore 0 when each edge of some length has exactly two.
  for (const auto& [edge, count] : uses)
    sum += distance(positions[edge.first], positions[edge.second]) * std::abs(count - 2);
  return sum;
}

TEST(ArmorEdges, ACutFaceIsClosedAgain) {
  Dice dice(2);
  // A cube whose top is cut into strips: its sides know nothing of the new corners.
  constexpr int STRIPS = 30;
  std::vector<Vec3> positions{{-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1}};
  std::vector<std::vector<int>> loops{{0, 1, 2, 3}};
  for (int i = 0; i <= STRIPS; ++i) {
    // The two end rows stay exact because they are also the corners of the side walls.
    const double z = 2.0 * i / STRIPS - 1, off = i % STRIPS ? 0.0001 : 0;  // a little beside the edge
    positions.push_back({-1 + dice.real(-off, off), 1, z});
    positions.push_back({1, 1 + dice.real(-off, off), z});
  }
  // Row i holds vertices 4 + 2i on the left and 5 + 2i on the right, so a strip joins row i to row
  // i + 1.
  for (int i = 0; i < STRIPS; ++i) loops.push_back({4 + 2 * i, 6 + 2 * i, 7 + 2 * i, 5 + 2 * i});
  const int back = 4 + 2 * STRIPS;
  // The last two loops are the left and right walls. Each spans the whole length with one edge,
  // where the strips have 30.
  loops.insert(loops.end(), {{0, 4, 5, 1}, {3, 2, back + 1, back}, {0, 3, back, 4}, {1, 5, back + 1, 2}});
  // About 8 m are open: on both sides the wall's 2 m edge and the 2 m of strip ends beside it have
  // one face each.
  ASSERT_GT(open_length(positions, loops), 1);

  const auto stitched = Kernels::stitch_armor_edges(positions, loops);
  ASSERT_EQ(stitched.size(), loops.size());
  EXPECT_EQ(open_length(positions, stitched), 0);
  EXPECT_EQ(stitched[0], loops[0]) << "nothing lies on the floor's edges";
  // The left wall takes in the 29 inner rows between its two corners, which makes 33 vertices.
  EXPECT_EQ(stitched[loops.size() - 2].size(), 4u + STRIPS - 1);
  EXPECT_EQ(Kernels::stitch_armor_edges(positions, stitched), stitched) << "it changes nothing twice";
}

// A square plate, `thickness` deep behind its front z = 0, cut along its diagonal into two prisms.
std::vector<Plane> square_plate(double thickness) {
  const double slope = std::sqrt(0.5);
  const Plane front{{0, 0, 1}, 0}, rear{{0, 0, -1}, thickness}, seam{{-slope, slope, 0}, 0};
  // Five planes in a row describe one prism. Normals point outward, and a point is inside where
  // normal · point ≤ d for all five; the flipped seam puts the second prism on the other side of
  // the diagonal.
  return {front, rear, {{1, 0, 0}, 1},  {{0, -1, 0}, 1}, seam,
          front, rear, {{-1, 0, 0}, 1}, {{0, 1, 0}, 1},  seam.flipped()};
}

// A shot that crosses from one prism into the other must report one stretch with the front's
// normal, never the seam's.
TEST(ArmorCells, PiecesOfOnePlateCountAsOne) {
  constexpr double THICKNESS = 0.08;
  const auto plate = square_plate(THICKNESS);
  const Vec3 across = normalized(Vec3{-1, 1, 0}), along = normalized(Vec3{1, 1, 0});
  Dice dice(3);
  int shots = 0;
  for (const Vec3& side : {across, -across, along, -along}) {
    for (const double angle : {0.0, 30.0, 60.0}) {
      for (const double place : {0.0, 0.1, -0.3, dice.real(-0.5, 0.5)}) {
        // At the diagonal itself, and at a point that lets the shot pass it inside.
        for (const double beside : {0.0, -0.02}) {
          // The target lies on the front face, 3 m down the path from the start, which is why the
          // entry is expected at 3.
          const Vec3 target = along * place + across * beside;
          const Vec3 way = normalized(side * std::tan(radians(angle)) - Vec3{0, 0, 1});
          const auto stretches = Kernels::trace_armor_cells(plate, target - way * 3.0, way, 100);
          ASSERT_EQ(stretches.size(), 1u) << angle << " at " << place;
          EXPECT_EQ(stretches[0].normal, (Vec3{0, 0, 1})) << angle << " at " << place;
          EXPECT_NEAR(stretches[0].entry, 3, 1e-9);
          // A slanted path is longer by 1 / cos: at 60° the 0.08 m become 0.16 m.
          EXPECT_NEAR(stretches[0].exit - stretches[0].entry, THICKNESS / std::cos(radians(angle)), 1e-9);
          ++shots;
        }
      }
    }
  }
  EXPECT_EQ(shots, 96);
}

TEST(ArmorCells, ReachAndStart) {
  auto plates = square_plate(0.1);
  for (Plane plane : square_plate(0.1)) {
    // Moving a plane by a vector adds normal · vector to d. The front gets d = −1, the rear 1.1,
    // and the upright planes keep theirs.
    plane.d += plane.normal.z * -1;  // the same plate 1 m behind
    plates.push_back(plane);
  }
  const Vec3 way{0, 0, -1}, from{0.3, -0.2, 2};
  const auto both = Kernels::trace_armor_cells(plates, from, way, 10);
  ASSERT_EQ(both.size(), 2u);
  EXPECT_NEAR(both[1].entry, 3, 1e-12);
  // The fronts are met at 2 and 3 m, so a reach of 2.5 finds one plate and 1.9 none.
  EXPECT_EQ(Kernels::trace_armor_cells(plates, from, way, 2.5).size(), 1u);
  EXPECT_TRUE(Kernels::trace_armor_cells(plates, from, way, 1.9).empty());
  EXPECT_TRUE(Kernels::trace_armor_cells(plates, from, -way, 10).empty());
  EXPECT_TRUE(Kernels::trace_armor_cells(plates, from + Vec3{1, 0, 0}, way, 10).empty());
  // Starting 0.04 m below the front, the entry lies behind the start and is negative. It is not
  // cut to 0, so exit minus entry remains the full 0.1 m.
  const auto within = Kernels::trace_armor_cells(plates, {0.3, -0.2, -0.04}, way, 0.5);
  ASSERT_EQ(within.size(), 1u);
  EXPECT_NEAR(within[0].entry, -0.04, 1e-12);
  EXPECT_NEAR(within[0].exit, 0.06, 1e-12);
}

TEST(Panels, NearestFacingTriangleIsMet) {
  // Three sheets facing +z at 0, −1 and 0 again, and one at 0.5 that faces away.
  std::vector<Vec3> points, normals;
  // x is the height of the sheet and y the sign of its normal.
  for (const Vec2& sheet : {Vec2{-1, 1}, Vec2{0, 1}, Vec2{0.5, -1}, Vec2{0, 1}}) {
    points.insert(points.end(), {{-1, -1, sheet.x}, {1, -1, sheet.x}, {0, 1, sheet.x}});
    normals.insert(normals.end(), 3, Vec3{0, 0, sheet.y});
  }
  const auto hit = Kernels::trace_external_panel(points, normals, {0, 0, 2}, {0, 0, -0.5}, 100);
  // The index counts vertices, not triangles: 3 is the first corner of the second sheet.
  EXPECT_EQ(hit.index, 3) << "of equals the first";
  EXPECT_DOUBLE_EQ(hit.distance, 4) << "in multiples of the direction";
  EXPECT_EQ(Kernels::trace_external_panel(points, normals, {0, 0, 2}, {0, 0, -0.5}, 3.9).index, -1);
  // From below, the sheet at 0.5 is the one whose normal points against the ray.
  EXPECT_EQ(Kernels::trace_external_panel(points, normals, {0, 0, -2}, {0, 0, 1}, 100).index, 6);
  EXPECT_EQ(Kernels::trace_external_panel(points, normals, {3, 0, 2}, {0, 0, -1}, 100).index, -1);
}

}  // namespace
}  // namespace tess
