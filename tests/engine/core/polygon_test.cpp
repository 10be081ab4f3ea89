/*
 * Tests triangulation, union, intersection, offset and small queries on flat polygons, mainly
 * through areas, which do not depend on where a result starts or how it is divided. Signed area
 * carries the winding: holes run against their outline, so adding up the loops subtracts them.
 * Random outlines from random_polygon feed the broad tests, and small shapes worked by hand pin
 * down the edge cases. The seeds are fixed, so the number in a failure message leads back to the
 * same shape.
 */
#include "engine/core/polygon.hpp"

#include <gtest/gtest.h>

#include <random>

#include "engine/core/geometry.hpp"

namespace tess {
namespace {

// A star-shaped outline with deep notches, either way round.
Polygon random_polygon(std::mt19937& dice) {
  std::uniform_real_distribution<double> unit(0, 1);
  // Gives 3 to 14 corners, as unit stays below 1.
  const int corners = 3 + int(unit(dice) * 12);
  const Vec2 center{unit(dice) * 2, unit(dice) * 2};
  Polygon polygon;
  for (int i = 0; i < corners; ++i) {
    // Each corner keeps to the first 0.8 of its own slice of the circle, so the angles strictly
    // rise and the outline cannot cross itself, however much the radius jumps between 0.3 and 2.8.
    const double angle = TAU * (i + 0.8 * unit(dice)) / corners, radius = 0.3 + 2.5 * unit(dice);
    polygon.push_back(center + Vec2{std::cos(angle), std::sin(angle)} * radius);
  }
  if (unit(dice) < 0.5) std::ranges::reverse(polygon);
  return polygon;
}

double triangle_area(const Polygon& polygon) {
  double sum = 0;
  for (const auto& [a, b, c] : triangulate(polygon)) {
    const double area = signed_area(std::array{polygon[a], polygon[b], polygon[c]});
    // Without this check, a triangle outside the outline could be cancelled in the sum by one that
    // runs the other way. A refused polygon gives no triangles and the sum 0, so callers that
    // expect an area notice it.
    EXPECT_GT(area * signed_area(polygon), 0) << "a triangle runs the other way";
    sum += area;
  }
  return sum;
}

double total_area(const std::vector<Polygon>& polygons) {
  double sum = 0;
  for (const Polygon& polygon : polygons) sum += signed_area(polygon);
  return sum;
}

Polygon flat(const std::vector<Vec3>& loop) {
  Polygon polygon;
  for (const Vec3& point : loop) polygon.emplace_back(point.x, point.y);
  return polygon;
}

Polygon rectangle(double x, double y, double width, double height) {
  return {{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
}

TEST(Triangulation, FillsConcaveOutlinesExactly) {
  std::mt19937 dice(7);
  for (int i = 0; i < 2000; ++i) {
    const Polygon polygon = random_polygon(dice);
    ASSERT_NEAR(triangle_area(polygon), signed_area(polygon), 1e-9) << "polygon " << i;
  }
}

TEST(Triangulation, UsesPointsOnStraightEdges) {
  const Polygon bar{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {3, 1}, {1.5, 1}, {0, 1}, {0, 0.5}};
  // Eight corners make six triangles only if the points in the middle of straight edges are used
  // too. Leaving them out would give fewer.
  EXPECT_EQ(triangulate(bar).size(), bar.size() - 2);
  EXPECT_NEAR(triangle_area(bar), 3, 1e-12);
}

TEST(Triangulation, AcceptsPartsJoinedBySeams) {
  // Two legs that a cut has left, joined along its line; a frame with a bridge to its hole.
  const Polygon legs{{0, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 0}, {3, 0}, {3, 1}, {0, 1}};
  // The legs are two unit squares. Between x = 1 and x = 2 the outline runs along y = 1 both ways
  // and encloses nothing.
  EXPECT_NEAR(triangle_area(legs), 2, 1e-12);
  const Polygon frame{{0, 0}, {3, 0}, {3, 3}, {0, 3}, {0, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 1}, {1, 1}};
  // 3 × 3 less the 1 × 1 hole. The bridge from (0, 0) to (1, 1) is walked in both directions, so
  // both its ends appear twice.
  EXPECT_NEAR(triangle_area(frame), 8, 1e-12);
}

// Cuts leave loops that touch themselves in every way, above all on a coarse grid.
TEST(Triangulation, FillsWhatCutsLeave) {
  std::mt19937 dice(12);
  std::uniform_real_distribution<double> unit(-1, 1);
  int cut = 0;
  for (int i = 0; i < 20000; ++i) {
    // Odd rounds snap to quarters and cut along the axes, so cuts often run through corners and
    // along edges. Even rounds cut at free angles.
    const double grid = i % 2 ? 0.25 : 0;
    std::vector<Vec3> loop;
    for (const Vec2& point : random_polygon(dice))
      loop.emplace_back(snap(point.x, grid), snap(point.y, grid), 0);
    // Snapping can make an outline cross itself. Such a loop is no fair input and is passed over
    // before the cuts.
    if (triangulate(flat(loop)).empty()) continue;
    for (int k = 0; k < 2; ++k) {
      const Vec3 normal = i % 2 ? (k ? RIGHT : UP) : normalized(Vec3{unit(dice), unit(dice), 0});
      loop = clip(loop, Plane{normal, snap(1 + unit(dice), grid)}, 1e-7);
    }
    const Polygon rest = flat(loop);
    // A cut may leave nothing, or a sliver without a reliable winding.
    if (std::abs(signed_area(rest)) < 1e-6) continue;
    ASSERT_NEAR(triangle_area(rest), signed_area(rest), 1e-6) << "polygon " << i;
    ++cut;
  }
  // Guards against a test that passes because nearly every round was skipped.
  EXPECT_GT(cut, 10000);
}

TEST(Triangulation, RefusesWhatIsNoArea) {
  EXPECT_TRUE(triangulate(Polygon{{0, 0}, {1, 0}}).empty());
  EXPECT_TRUE(triangulate(Polygon{{0, 0}, {1, 1}, {2, 2}, {3, 3}}).empty());
  EXPECT_TRUE(triangulate(Polygon{{0, 0}, {2, 2}, {2, 0}, {0, 3}}).empty()) << "a figure eight";
  // The edge from (1, 1) to (5, 1) crosses the one from (4, 0) to (4, 4), and a 3 × 3 part is
  // covered twice. The signed area is 33 though the shape fits into 5 × 5, so a nonzero area does
  // not prove an outline sound.
  EXPECT_TRUE(triangulate(Polygon{{0, 0}, {4, 0}, {4, 4}, {1, 4}, {1, 1}, {5, 1}, {5, 5}, {0, 5}}).empty());
  EXPECT_TRUE(triangulate(Polygon{{0, 0}, {1, 0}, {NOT_A_NUMBER, 1}}).empty());
}

TEST(PolygonSets, UnionAndIntersectionShareTheArea) {
  std::mt19937 dice(11);
  for (int i = 0; i < 2000; ++i) {
    const Polygon a = random_polygon(dice), b = random_polygon(dice);
    const double both = std::abs(signed_area(a)) + std::abs(signed_area(b));
    // What lies in both polygons is counted once in the union and once in the intersection, so the
    // two sums agree. The inputs wind either way, hence the absolute values; the results must come
    // out positive.
    ASSERT_NEAR(total_area(unite(a, b)) + total_area(intersect(a, b)), both, 0.000002) << "pair " << i;
  }
}

TEST(PolygonSets, TwoCShapesCloseARing) {
  const Polygon left{{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {2, 2}, {2, 3}, {0, 3}};
  const Polygon right{{2, 0}, {4, 0}, {4, 3}, {2, 3}, {2, 2}, {3, 2}, {3, 1}, {2, 1}};
  const auto ring = unite(left, right);
  ASSERT_EQ(ring.size(), 2u);
  EXPECT_NE(is_clockwise(ring[0]), is_clockwise(ring[1]));
  // The ring is 4 × 3 less a hole of 2 × 1. Had the hole the same winding as the outline, the sum
  // would be 14.
  EXPECT_NEAR(total_area(ring), 10, 1e-9);

  const Polygon window{{0.5, 0.5}, {3.5, 0.5}, {3.5, 5}, {0.5, 5}};
  const auto seen = intersect(ring, window);
  ASSERT_EQ(seen.size(), 2u) << "the hole stays";
  // The window reaches above the ring, so what is seen is 3 wide and 2.5 high, from y = 0.5 to 3,
  // less the hole of 2.
  EXPECT_NEAR(total_area(seen), 3 * 2.5 - 2, 1e-9);
}

// Neighbours that share a slanting border, each with corners of its own on it,
// turned so that none of it falls on a grid.
TEST(PolygonSets, NeighboursUniteWithoutCracks) {
  std::mt19937 dice(3);
  std::uniform_real_distribution<double> unit(0, 1);
  for (int i = 0; i < 500; ++i) {
    const double angle = unit(dice) * TAU, cut = 0.2 + unit(dice);
    const auto turned = [&](Polygon polygon) {
      for (Vec2& p : polygon)
        p = {p.x * std::cos(angle) - p.y * std::sin(angle), p.x * std::sin(angle) + p.y * std::cos(angle)};
      return polygon;
    };
    // The left side has a corner at cut, the right one at cut / 2. After the turn, rounding can
    // push either off the common line, and a gap or overlap of that size must not become a loop of
    // its own.
    const Polygon left = turned({{0, 0}, {2, 0}, {2, cut}, {2, 3}, {0, 3}});
    const Polygon right = turned({{2, 0}, {5, 0}, {5, 3}, {2, 3}, {2, cut / 2}});
    const auto whole = unite(left, right);
    ASSERT_EQ(whole.size(), 1u) << "turned by " << angle;
    ASSERT_NEAR(total_area(whole), 15, 0.000002);
    ASSERT_TRUE(intersect(left, right).empty()) << "neighbours do not overlap";
  }
}

TEST(PolygonSets, KeepsSnappedCoordinatesExactly) {
  const auto snapped = [](double x, double y) { return Vec2{snap(x, 0.0001), snap(y, 0.0001)}; };
  const Polygon low{snapped(0.1, 0.3), snapped(1.2345, 0.3), snapped(1.7, 0.9123), snapped(0.7, 0.9123)};
  const Polygon high{snapped(0.9, 0.9123), snapped(1.3, 0.9123), snapped(1.1, 2.3)};
  const auto whole = unite(low, high);
  ASSERT_EQ(whole.size(), 1u);
  for (const Vec2& corner : whole[0]) {
    // The upper shape stands on the top edge of the lower one, between its ends, so the union
    // needs no new corner. Exact equality shows that the corners went through without being
    // rounded again.
    EXPECT_TRUE(std::ranges::count(low, corner) + std::ranges::count(high, corner) > 0)
        << corner.x << ", " << corner.y;
  }
}

TEST(PolygonSets, PartsThatMeetInOnePointStayApart) {
  // The squares touch at one corner, in each of the four diagonal directions. One loop through
  // that point would touch itself.
  for (const Vec2& step : {Vec2{1, 1}, Vec2{-1, 1}, Vec2{1, -1}, Vec2{-1, -1}})
    EXPECT_EQ(unite(rectangle(0, 0, 1, 1), rectangle(step.x, step.y, 1, 1)).size(), 2u);
  EXPECT_EQ(unite(rectangle(0, 0, 1, 1), rectangle(3, 0, 1, 1)).size(), 2u);
}

TEST(Polygon, OffsetKeepsCornersMitred) {
  for (Polygon square : {rectangle(0, 0, 2, 2), Polygon{{0, 0}, {0, 2}, {2, 2}, {2, 0}}}) {
    // Growing by 0.5 gives 3 × 3 = 9 with sharp corners; round ones would give about 8.79. The
    // second square runs clockwise, so the sign of the distance means outwards or inwards whatever
    // the winding.
    EXPECT_NEAR(total_area(offset(square, 0.5)), 9, 1e-6);
    EXPECT_NEAR(total_area(offset(square, -0.5)), 1, 1e-6);
  }
  // 1.1 is more than half the width, so the sides pass each other. Nothing may remain, not even an
  // outline turned inside out.
  EXPECT_TRUE(offset(rectangle(0, 0, 2, 2), -1.1).empty());
}

TEST(Polygon, HullAndPointQueries) {
  const Polygon points{{0, 0}, {1, 1}, {2, 0}, {1, 0}, {2, 2}, {0, 2}, {0, 0}, {2, 1}};
  const Polygon hull = convex_hull(points);
  EXPECT_EQ(hull.size(), 4u) << "inner, repeated and straight points are left out";
  EXPECT_DOUBLE_EQ(signed_area(hull), 4);
  EXPECT_EQ(closed(hull).back(), hull.front());

  const Polygon notch{{0, 0}, {4, 0}, {4, 4}, {2, 1}, {0, 4}};
  EXPECT_TRUE(contains(notch, {0.5, 2}));
  // (2, 2) lies in the notch, above its lowest point (2, 1), though it is inside the convex hull.
  EXPECT_FALSE(contains(notch, {2, 2}));
  EXPECT_FALSE(contains(notch, {5, 2}));
  EXPECT_EQ(nearest_on_outline(notch, {2, -3}), (Vec2{2, 0}));

  Vec2 where;
  EXPECT_TRUE(segments_cross({0, 0}, {2, 2}, {0, 2}, {2, 0}, &where));
  EXPECT_EQ(where, (Vec2{1, 1}));
  EXPECT_TRUE(segments_cross({0, 0}, {2, 0}, {2, 0}, {2, 5})) << "a common end";
  EXPECT_FALSE(segments_cross({0, 0}, {2, 0}, {3, -1}, {3, 1}));
}

TEST(Polygon, CurvePassesThroughItsPoints) {
  const Vec2 a{0, 0}, b{1, 2}, c{3, 1}, d{4, 4};
  EXPECT_EQ(catmull_rom(a, b, c, d, 0), b);
  EXPECT_EQ(catmull_rom(a, b, c, d, 1), c);
  // Halfway the curve is (-a + 9b + 9c - d) / 16, so x = (9 + 27 - 4) / 16 = 2 and y = (18 + 9 -
  // 4) / 16 = 1.4375.
  EXPECT_TRUE(about_equal(catmull_rom(a, b, c, d, 0.5), Vec2{2, 1.4375}));
}

}  // namespace
}  // namespace tess
