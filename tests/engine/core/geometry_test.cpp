/*
 * Tests the geometry mostly by what must hold for any shape: volumes, areas that add up, closed
 * surfaces, and different methods that agree. Dice supplies random shapes and poses from a fixed
 * seed for each test, and box_planes() describes a box as a region for comparison with other forms
 * of it. A few hand-made cases cover what chance hardly meets, such as empty boxes, points on a
 * line and singular matrices.
 */
#include "engine/core/geometry.hpp"

#include <gtest/gtest.h>

#include <random>

namespace tess {
namespace {

// The seed makes runs repeat, but standard libraries may turn it into different numbers, so tests
// must hold for any draw.
class Dice {
 public:
  explicit Dice(unsigned seed) : dice_(seed) {}
  double real(double low, double high) { return std::uniform_real_distribution<double>(low, high)(dice_); }
  // Braces evaluate from left to right, so x, y and z are drawn in a fixed order.
  Vec3 vector(double reach) { return {real(-reach, reach), real(-reach, reach), real(-reach, reach)}; }
  Basis turn() { return rotation(Angles{real(-90, 90), real(-180, 180), real(-180, 180)}); }

 private:
  std::mt19937 dice_;
};

// The normals point outwards and the size is the full one, so each plane lies half of it from the
// centre. Inside is where all distances are negative.
std::vector<Plane> box_planes(const Vec3& size, const Transform& pose) {
  std::vector<Plane> planes;
  for (int axis = 0; axis < 3; ++axis) {
    Vec3 normal{0.0};
    normal[axis] = 1;
    planes.push_back(transformed(Plane{normal, size[axis] / 2}, pose));
    planes.push_back(transformed(Plane{-normal, size[axis] / 2}, pose));
  }
  return planes;
}

// For flat polygons only: in a bent one, parts that face different ways would partly cancel.
double area(std::span<const Vec3> polygon) {
  return length(area_vector(polygon));
}

TEST(Box, TouchingAndOverlappingDiffer) {
  const Box box{{0, 0, 0}, {1, 2, 3}}, beside{{1, 0, 0}, {2, 2, 3}}, apart{{1.1, 0, 0}, {2, 2, 3}};
  EXPECT_TRUE(box.touches(beside));
  EXPECT_FALSE(box.overlaps(beside));
  EXPECT_FALSE(box.touches(apart));
  EXPECT_FALSE(box.touches(Box{}));
  // z is a tie here, and the higher side wins it.
  EXPECT_EQ(box.support({-1, 1, 0}), (Vec3{0, 2, 3}));
  // The point is 3 beyond the box in x, 4 in y and level with it in z, which gives 5.
  EXPECT_DOUBLE_EQ(box.distance({4, 6, 1}), 5);
  double edges = 0;
  for (const auto& [a, b] : box.edges()) edges += distance(a, b);
  // Four edges in each direction: 4 * (1 + 2 + 3).
  EXPECT_DOUBLE_EQ(edges, 24);

  Box sum;
  EXPECT_TRUE(sum.empty());
  // An empty box adds nothing, not even its place, so the first real box is taken over unchanged.
  sum.add(Box{});
  EXPECT_TRUE(sum.empty());
  sum.add(box);
  EXPECT_EQ(sum, box);
}

TEST(Box, SegmentsEnterIt) {
  const Box box{{-1, -1, -1}, {1, 1, 1}};
  // The result is a share of the segment: of 4 m, the box begins after 2.
  EXPECT_EQ(box.entry({-3, 0, 0}, {1, 0, 0}), 0.5);
  EXPECT_EQ(box.entry({0.5, 0, 0}, {9, 0, 0}), 0.0) << "starting inside is a hit";
  EXPECT_EQ(box.entry({0, 0, 0}, {0, 0, 0}), 0.0);
  EXPECT_FALSE(box.entry({-3, 0, 0}, {-1.5, 0, 0})) << "it ends too early";
  EXPECT_FALSE(box.entry({-3, 2, 0}, {3, 2, 0}));
  EXPECT_FALSE(box.entry({3, 0, 0}, {9, 0, 0})) << "the box lies behind";
}

TEST(Box, TurnedBoxStaysEnclosed) {
  Dice dice(1);
  for (int i = 0; i < 200; ++i) {
    const Box box = Box::around(dice.vector(3), {dice.real(0, 2), dice.real(0, 2), dice.real(0, 2)});
    Transform pose{dice.turn(), dice.vector(5)};
    // The negative scale mirrors z, which swaps the low and high sides of the box.
    pose = pose * scaled({1, 2, -0.5});
    const Box around = transformed(box, pose);
    Box exact;
    // The tightest box around the eight moved corners is the measure, so a merely large enough one
    // fails.
    for (const Vec3& corner : box.corners()) exact.add(pose * corner);
    EXPECT_LT(distance(around.low, exact.low) + distance(around.high, exact.high), 1e-12);
  }
  EXPECT_TRUE(transformed(Box{}, at({1, 1, 1})).empty());
}

TEST(Planes, FollowTheirPoints) {
  Dice dice(2);
  for (int i = 0; i < 200; ++i) {
    const Vec3 a = dice.vector(2), b = dice.vector(2), c = dice.vector(2), off = dice.vector(2);
    // Under uneven scaling a normal does not turn like the points of its plane and loses its
    // length, so both are checked.
    const Transform pose = Transform{dice.turn(), dice.vector(5)} * scaled({2, 0.5, 1});
    const Plane plane = Plane::through(a, b, c), moved = transformed(plane, pose);
    EXPECT_NEAR(moved.distance(pose * b), 0, 1e-9);
    EXPECT_NEAR(length(moved.normal), 1, 1e-12);
    EXPECT_EQ(moved.distance(pose * off) > 0, plane.distance(off) > 0);
  }
}

TEST(Regions, WallsOfASolidWithFourPlanesThroughOnePoint) {
  Dice dice(3);
  for (int i = 0; i < 100; ++i) {
    const Transform pose{dice.turn(), dice.vector(20)};
    auto planes = box_planes({2, 3, 4}, pose);
    // A pyramid's point, where four planes meet.
    for (const double yaw : {0.0, 90.0, 180.0, 270.0}) {
      // Each slope falls by 45 degrees from the middle of the box's top.
      const Vec3 slope = rotation(Angles{0, yaw, 0}) * normalized(Vec3{0, 1, 1});
      planes.push_back(transformed(Plane::through({0, 1.5, 0}, slope), pose));
    }
    std::vector<Vec3> triangles;
    int pointed = 0;
    for (const Plane& plane : planes) {
      const std::vector<Vec3> wall = wall_of(planes, plane);
      for (std::size_t j = 2; j < wall.size(); ++j)
        triangles.insert(triangles.end(), {wall[0], wall[j - 1], wall[j]});
      pointed += std::ranges::any_of(wall, [&](const Vec3& point) {
        return distance(point, pose * Vec3{0, 1.5, 0}) < 1e-9;
      });
    }
    // The box's own top touches the solid in this point only and must give no wall, or there would
    // be five.
    EXPECT_EQ(pointed, 4);
    // The slopes take max(|x|, |z|) off the height, over 2 x 4 m in all 26 / 3 of the 24. A
    // missing or reversed wall would change the sum.
    EXPECT_NEAR(moments(triangles).volume, 24 - 26.0 / 3, 1e-6);
  }
}

TEST(Rays, BoxRegionAndTrianglesAgree) {
  Dice dice(4);
  int hits = 0;
  for (int i = 0; i < 2000; ++i) {
    const Vec3 size{dice.real(0.1, 2), dice.real(0.1, 2), dice.real(0.1, 2)};
    const Transform pose{dice.turn(), dice.vector(3)};
    // Aiming near the box's centre gives plenty of both hits and misses.
    const Vec3 from = dice.vector(4), way = (pose.origin + dice.vector(2) - from) * dice.real(0.1, 2);
    const auto box = ray_turned_box(from, way, size, pose);
    const auto region = ray_region(from, way, box_planes(size, pose));
    ASSERT_EQ(bool(box), bool(region));

    std::vector<Vec3> shell;
    for (const Vec3& corner : Box::around({}, size).corners()) shell.push_back(pose * corner);
    shell = convex_hull(shell);
    double nearest = INF;
    for (std::size_t t = 0; t < shell.size(); t += 3) {
      nearest =
          std::min(nearest, ray_triangle(from, way, shell[t], shell[t + 1], shell[t + 2]).value_or(INF));
    }
    ASSERT_EQ(bool(box), nearest < INF);
    if (!box) continue;
    ++hits;
    EXPECT_NEAR(box->entry, region->entry, 1e-9);
    EXPECT_NEAR(box->exit, region->exit, 1e-9);
    // Triangles tell only what lies ahead. A ray that starts inside has its entry behind it, at a
    // negative value, and meets the exit first.
    EXPECT_NEAR(nearest, box->entry < 0 ? box->exit : box->entry, 1e-9);
    EXPECT_LT(distance(box->normal, region->normal), 1e-9);
    EXPECT_LT(dot(box->normal, way), 0);
  }
  // Without enough hits the comparisons above would prove little.
  EXPECT_GT(hits, 100);
}

TEST(Rays, NoneSlipsBetweenTwoTriangles) {
  Dice dice(5);
  for (int i = 0; i < 2000; ++i) {
    // The fourth corner makes a parallelogram that the edge from b to c splits into two triangles.
    const Vec3 a = dice.vector(2), b = dice.vector(2), c = dice.vector(2), d = b + c - a;
    const Vec3 target = lerp(b, c, dice.real(0.01, 0.99)), from = dice.vector(8);
    // The ray aims right at the shared edge, where rounding may push it to either side. At least
    // one triangle has to take it, though they name the edge in opposite directions.
    EXPECT_TRUE(ray_triangle(from, target - from, a, b, c) || ray_triangle(from, target - from, c, b, d));
  }
}

TEST(Triangle, PlacesAreSharesOfItsCorners) {
  const Vec3 a{0, -1, 0}, b{2, 1, 0}, c{0, 1, 2};
  const Vec3 weights = barycentric(a * 0.2 + b * 0.3 + c * 0.5, a, b, c);
  EXPECT_LT(distance(weights, {0.2, 0.3, 0.5}), 1e-12);
  // A segment without length must not lead to a division by zero.
  EXPECT_EQ(nearest_on_segment(Vec3{5, 5, 5}, a, a), a);
}

TEST(Clipping, TwoSidesMakeTheWhole) {
  Dice dice(8);
  for (int i = 0; i < 1000; ++i) {
    const Transform pose{dice.turn(), dice.vector(3)};
    std::vector<Vec3> star;
    for (int k = 0; k < 9; ++k) {
      const double angle = TAU * k / 9;
      star.push_back(pose * (Vec3{std::cos(angle), 0, std::sin(angle)} * dice.real(0.2, 2)));
    }
    const Plane plane = Plane::through(pose.origin + dice.vector(0.5), normalized(dice.vector(1)));
    const auto below = clip(star, plane, 1e-6), above = clip(star, plane.flipped(), 1e-6);
    // The star is not convex, so a piece may run back and forth along the cut. Such stretches
    // enclose no area, and the sums still match.
    EXPECT_LT(length(area_vector(below) + area_vector(above) - area_vector(star)), 1e-5);
    for (const Vec3& point : below)
      if (std::abs(plane.distance(point)) < 1e-9) {
        // count() compares exactly, since corners that differ in the last bit would leave cracks
        // between the pieces.
        EXPECT_TRUE(std::ranges::count(above, point)) << "both sides have the same corners on the cut";
      }
  }
}

TEST(Clipping, ToleranceKeepsPointsAndDropsSlivers) {
  const std::vector<Vec3> square{{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1}};
  // The right side sticks out by 1e-7, less than the tolerance, so nothing is cut. In the next
  // line only a strip of that width would remain, and it is dropped.
  EXPECT_EQ(clip(square, Plane{RIGHT, 1 - 1e-7}, 1e-6), square);
  EXPECT_TRUE(clip(square, Plane{RIGHT, 1e-7}, 1e-6).empty());
  EXPECT_NEAR(area(clip(square, Plane{RIGHT, 0.25}, 1e-6)), 0.25, 1e-12);
  const std::vector<Vec3> slope{{0, 0, 5}, {2, 0, 7}, {2, 2, 7}, {0, 2, 5}};
  // The cut looks at x and y alone, and new corners get their height from the slope: 5.5 at x =
  // 0.5.
  for (const Vec3& point : clip_flat(slope, {1, 0}, 0.5, 1e-6)) EXPECT_DOUBLE_EQ(point.z, 5 + point.x);
}

TEST(ConvexHull, ClosesAroundAwkwardPoints) {
  Dice dice(9);
  for (int i = 0; i < 300; ++i) {
    // A grid of points on and in a turned box: corners, edges, faces, all repeated.
    const Vec3 size{dice.real(0.2, 3), dice.real(0.2, 3), dice.real(0.2, 3)};
    // Every third box stays unturned, so its points lie exactly in common planes.
    const Transform pose{i % 3 ? dice.turn() : Basis{1.0}, dice.vector(4)};
    std::vector<Vec3> points;
    for (int k = 0; k < 54; ++k)
      points.push_back(pose * (size * Vec3{k % 3 - 1, k / 3 % 3 - 1, k / 9 % 3 - 1} * 0.5));
    for (std::size_t k = points.size() - 1; k > 0; --k)
      std::swap(points[k], points[std::size_t(dice.real(0, double(k)))]);
    const auto hull = convex_hull(points);
    const Moments found = moments(hull);
    ASSERT_NEAR(found.volume, size.x * size.y * size.z, 1e-5);
    ASSERT_LT(distance(found.center(), pose.origin), 1e-6);
    Vec3 open{0.0};
    // The area vectors of a closed surface cancel out. A hole or a triangle turned inside out
    // leaves a rest.
    for (std::size_t t = 0; t < hull.size(); t += 3) open += area_vector(std::span(hull).subspan(t, 3));
    ASSERT_LT(length(open), 1e-9) << "the surface is closed";
  }
}

TEST(ConvexHull, FlatPointsGiveASheet) {
  std::vector<Vec3> points;
  for (int k = 0; k < 12; ++k) points.push_back({std::cos(k * PI / 6), 0, std::sin(k * PI / 6)});
  // The centre lies within the outline and must not change the sheet.
  points.insert(points.begin() + 3, {0, 0, 0});
  const auto sheet = convex_hull(points);
  double both_sides = 0;
  for (std::size_t t = 0; t < sheet.size(); t += 3) both_sides += area(std::span(sheet).subspan(t, 3));
  // Twelve triangles of 0.5 * sin(30°) = 0.25 make 3, counted once for each side.
  EXPECT_NEAR(both_sides, 2 * 3, 1e-9);
  EXPECT_TRUE(convex_hull(std::vector<Vec3>{{0, 0, 0}, {1, 1, 1}, {2, 2, 2}, {1, 1, 1}}).empty());
}

TEST(Solve, ReportsSingularMatrices) {
  const Basis matrix{{2, 1, 0}, {0, 1, 3}, {1, 0, 1}};
  const Vec3 wanted{1, -2, 3};
  const auto found = solve(matrix, matrix * wanted);
  ASSERT_TRUE(found);
  EXPECT_LT(distance(*found, wanted), 1e-12);
  // One row or column is twice another, so there is no single solution. The result is then empty
  // rather than full of infinities.
  EXPECT_FALSE(solve(Basis{{1, 2, 3}, {2, 4, 6}, {0, 1, 0}}, wanted));
  EXPECT_FALSE(solve(Basis{0.0}, wanted));
}

}  // namespace
}  // namespace tess
