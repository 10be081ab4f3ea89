/*
 * Checks the geometry of hulls and turrets: that their panels form closed surfaces, keep their
 * numbering and volume, and answer rays, boxes and sections as expected. Most tests start from
 * sample_hull, vary a few keys with `with`, and compare the result with known numbers. The closure
 * tests pass their panels through enclosed, which turns them into triangles and measures both
 * volume and leaks. Dictionaries are changed in place by some tests, so the order of the checks
 * within a test matters.
 */
#include "vehicle/structure/hull.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/model/armor/hull_art.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {
namespace {

// What a closed surface that winds one way encloses; the area that is missing.
struct Closed {
  double volume = 0, gap = 0;
};
// Works on the rule that the area vectors of a closed surface, all wound outward, add up to zero.
// Whatever length is left over is the gap, and the volume means something only when that gap is
// near zero.
Closed enclosed(std::span<const ArmorPanel> panels) {
  std::vector<Vec3> triangles;
  Vec3 area{0.0};
  for (const ArmorPanel& panel : panels) {
    // Remembers where this panel's triangles begin, so the check below compares them with this
    // panel's normal and not with those of earlier panels.
    const std::size_t from = triangles.size();
    if (panel.triangles) triangles.insert(triangles.end(), panel.points.begin(), panel.points.end());
    // A panel that is not already a triangle list is cut into a fan around its first point, which
    // needs a convex outline. Four points give the triangles 0, 1, 2 and 0, 2, 3.
    for (std::size_t i = 2; i < panel.points.size() && !panel.triangles; ++i)
      triangles.insert(triangles.end(), {panel.points[0], panel.points[i - 1], panel.points[i]});
    for (std::size_t i = from; i < triangles.size(); i += 3) {
      const Vec3 one = area_vector(std::span(triangles).subspan(i, 3));
      // The dot product reaches the triangle's full length only when both point the same way, so a
      // triangle wound backwards gives a negative value and fails. A triangle without area fails
      // too, since 0 is not greater than 0.
      EXPECT_GT(dot(one, panel.normal), 0.999999 * length(one)) << "panel " << panel.panel;
      area += one;
    }
  }
  return {moments(triangles).volume, length(area)};
}

TEST(Hull, PanelsCloseTheHullAndItsStep) {
  const Array octagon = Hull::encoded(Hull::outline({}));
  const std::vector<Dict> hulls{
      sample_hull(),
      with(sample_hull(), {{"recess", 0.0}}),
      with(sample_hull(), {{"front_upper", 62.0}, {"front_lower", 41.0}, {"front_upper_share", 0.2}}),
      with(sample_hull(), {{"front_upper", 0.0}, {"front_lower", 0.0}, {"rear_shift", 0.4}}),
      with(sample_hull(), {{"outline", octagon}}),
      with(sample_hull(), {{"outline", octagon}, {"recess", 0.0}, {"rear_upper", 30.0}}),
  };
  for (const Dict& hull : hulls) {
    // The inner surface must close just like the outer one, which makes twelve shapes from the six
    // hulls.
    for (const ArmorSide side : {ArmorSide::OUTER, ArmorSide::INNER}) {
      const ArmorSolids solids = Hull::segments(hull, side);
      const Closed shape = enclosed(Hull::panel_pieces(solids));
      EXPECT_LT(shape.gap, 1e-6);
      // The volume from the panels must match the one worked out from the solids, so a panel that
      // is doubled or misplaced shows up even where the gap happens to cancel.
      EXPECT_NEAR(shape.volume, Hull::union_moments(solids).volume, 1e-6);
      EXPECT_GT(shape.volume, 5);
    }
  }
}

TEST(Hull, KeepsTheVolumeOfItsSteel) {
  const Hull::Profile profile = Hull::build(sample_hull());
  const double steel =
      Hull::union_moments(profile.shells).volume - Hull::union_moments(profile.cabins).volume;
  EXPECT_NEAR(steel, 1.32477, 0.00001);
  // The whole outer and inner shapes give a slightly larger figure than the segments do: 1.34789 -
  // 1.32477 = 0.02312. The two ways of counting are not interchangeable, so each has its own
  // expected value.
  EXPECT_NEAR(Hull::moments(*profile.outer).volume - Hull::moments(*profile.inner).volume, 1.34789, 0.00001);
}

TEST(Hull, NumbersPanelsOfBothSegments) {
  const ArmorSolids solids = Hull::segments(sample_hull());
  std::vector<std::array<int, 3>> found;
  for (const ArmorPanel& panel : Hull::panel_pieces(solids))
    found.push_back({panel.face, panel.panel, panel.segment});
  // The front plates meet above the step, so the upper segment has a strip of the lower one.
  const std::vector<std::array<int, 3>> expected{
      {1, 1, 1}, {9, 34, 1}, {10, 35, 1}, {5, 37, 1}, {6, 38, 1}, {0, 0, 2},
      {2, 2, 2}, {3, 3, 2},  {4, 4, 2},   {5, 5, 2},  {6, 6, 2},  {8, Hull::LEDGE_PANEL, 0}};
  // Vectors compare element by element, so the order of the panels is pinned along with their
  // numbers.
  EXPECT_EQ(found, expected);

  // With the flag set, face 0 must be left out, and the panels of faces 1 and 8 must point up.
  for (const ArmorPanel& panel : Hull::panel_pieces(solids, true)) {
    EXPECT_NE(panel.face, 0);
    if (panel.face == 8 || panel.face == 1) {
      EXPECT_EQ(panel.normal, UP);
    }
  }
}

TEST(Hull, TurretsStandOnTheirFloor) {
  const Dict turret{{"width", 1.7}, {"length", 1.9}, {"height", 0.8}, {"armor", 33.0}};
  for (int form = 0; form <= 4; ++form) {
    // The copy keeps each form's change out of the shared base dictionary.
    const Dict shaped = with(turret.copy(), {{"form", form}});
    const auto solid = Hull::turret_solid(shaped);
    const Closed shape = enclosed(Hull::panel_pieces({{solid}}));
    EXPECT_LT(shape.gap, 1e-6);
    EXPECT_GT(shape.volume, 1.5);
    EXPECT_NEAR(Box::of(solid->points).low.y, 0, 1e-9);
    EXPECT_NEAR(Box::of(solid->points).high.y, 0.8, 1e-9);
    // The inside begins above the floor by the armour's thickness: 33 mm is 0.033 m.
    EXPECT_NEAR(Box::of(Hull::turret_solid(shaped, ArmorSide::INNER)->points).low.y, 0.033, 1e-9);
    // Form 0 has six faces. The other forms have a top, a bottom and one wall for each side of
    // their outline.
    EXPECT_EQ(solid->faces.size(), form == 0 ? 6u : 2 + Hull::outline(shaped, true).size());
  }
}

TEST(Hull, JudgesOutlines) {
  for (int form = 0; form <= 4; ++form)
    EXPECT_TRUE(Hull::convex_outline(Hull::outline({{"form", form}}, true)));
  const Polygon square{{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};
  // Copies the square on each call, so a moved corner does not carry over into the next check.
  const auto changed = [&](int corner, Vec2 to) {
    Polygon other = square;
    other[corner] = to;
    return other;
  };
  EXPECT_TRUE(Hull::convex_outline(square));
  EXPECT_FALSE(Hull::convex_outline(std::span(square).first(2)));
  EXPECT_FALSE(Hull::convex_outline(changed(0, {0.48, -0.5})));  // too near the next
  EXPECT_FALSE(Hull::convex_outline(changed(0, {0.1, -0.1})));   // reflex
  EXPECT_FALSE(Hull::convex_outline(changed(0, {0, 0})));        // on a diagonal
  // This rectangle is convex, but its corners all have x of at least 0.1, so the origin lies
  // outside it. That alone gets it refused.
  EXPECT_FALSE(Hull::convex_outline(Polygon{{0.1, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {0.1, 0.5}}));
}

TEST(Hull, FacesCarryLevelFrames) {
  // The columns are the face's sideways axis, its upward axis and its normal. The checks below ask
  // for a level first axis and a determinant of 1, so the frame is right-handed and not mirrored.
  const auto axes = [](const Vec3& normal) { return Hull::face_basis(normal); };
  EXPECT_LT(length(axes(UP)[0] - RIGHT) + length(axes(UP)[1] - FORWARD), 1e-12);
  EXPECT_LT(length(axes(FORWARD)[0] + RIGHT) + length(axes(FORWARD)[1] - UP), 1e-12);
  const Vec3 slanted = normalized(Vec3(-0.3, 0.5, 0.4));
  EXPECT_LT(length(axes(slanted)[2] - slanted), 1e-12);
  EXPECT_NEAR(axes(slanted)[0].y, 0, 1e-12);
  EXPECT_NEAR(glm::determinant(axes(slanted)), 1, 1e-12);
}

TEST(Hull, RaysMeetTheSkin) {
  const Dict hull = sample_hull();
  const ArmorSolids solids = Hull::segments(hull);
  const Vec3 above{0.2, 3, 0.4};
  EXPECT_EQ(Hull::skin_hit(solids, above, -UP)->zone, 0);
  // The solids were built earlier and stay as they are. The missing plate takes effect only in the
  // call that is given `hull`, so the later rays, which leave it out, still meet the full skin.
  Armor::set_present(hull, 0, false);
  EXPECT_FALSE(Hull::skin_hit(solids, above, -UP, hull));  // the floor is seen from behind

  // From the side under the step: the lower wall stands `recess` further in.
  const auto low = Hull::skin_hit(solids, {-4, -0.4, 0}, RIGHT);
  const auto high = Hull::skin_hit(solids, {-4, 0.4, 0}, RIGHT);
  ASSERT_TRUE(low && high);
  EXPECT_EQ(low->panel, 34);
  EXPECT_EQ(low->zone, 9);
  EXPECT_EQ(high->panel, 2);
  // The rays travel towards +x, so the hit with the larger x lies further in.
  EXPECT_GT(low->point.x - high->point.x, 0.3);
  EXPECT_FALSE(Hull::skin_hit(solids, {0, 0.785, -9}, normalized(Vec3(0, -0.005, 1))));  // grazing
}

TEST(Hull, BoxesStayInTheCabin) {
  const Dict hull = sample_hull();
  const auto cabins = Hull::walls(Dict{{"hull", hull}}, 0);
  ASSERT_EQ(cabins->size(), 2u);
  // The first plane of each cabin is its top: the seam for the lower room and the roof for the
  // upper one.
  const double seam = (*cabins)[0][0].d, roof = (*cabins)[1][0].d;

  const auto box_to = [&](double top) { return Box{{-0.2, roof - 0.3, -0.2}, {0.2, top, 0.2}}; };
  // Half a millimetre through the roof is tolerated, while 2 mm is reported. The depth given below
  // is the full 0.002, with the tolerance not taken off.
  EXPECT_FALSE(Hull::cabin_outside(*cabins, box_to(roof + 0.0005), hull));
  const auto through = Hull::cabin_outside(*cabins, box_to(roof + 0.002), hull);
  ASSERT_TRUE(through);
  EXPECT_EQ(through->wall, 0);
  EXPECT_EQ(through->segment, 1);
  EXPECT_NEAR(through->depth, 0.002, 1e-9);
  Armor::set_present(hull, 0, false);
  // With the roof plate gone nothing stops the box there, so even half a metre beyond it passes.
  EXPECT_FALSE(Hull::cabin_outside(*cabins, box_to(roof + 0.5), hull));

  // As wide as the upper room allows: fine above the seam, not below.
  Box wide{{-1.1, seam, -0.2}, {1.1, seam + 0.3, 0.2}};
  EXPECT_FALSE(Hull::cabin_outside(*cabins, wide, hull));
  // The box now reaches 0.1 into the lower room, which is narrower by the step, and so the fault
  // is laid to segment 0.
  wide.low.y = seam - 0.1;
  const auto below = Hull::cabin_outside(*cabins, wide, hull);
  ASSERT_TRUE(below);
  EXPECT_EQ(below->segment, 0);
}

TEST(Hull, SectionsShowTheStep) {
  Dict hull = sample_hull();
  const Polygon across = Hull::preview_section(hull, true);
  EXPECT_EQ(across.size(), 9u);  // eight corners, closed
  EXPECT_EQ(across.front(), across.back());
  // Without the step four corners remain, and the closing point makes five. The copy leaves the
  // recess of `hull` alone for the checks below.
  EXPECT_EQ(Hull::preview_section(with(hull.copy(), {{"recess", 0.0}}), true).size(), 5u);

  const Polygon along = Hull::preview_section(hull, false);
  const double nose = std::ranges::max_element(along, {}, &Vec2::x)->x;
  EXPECT_NEAR(nose, 5.65 / 2, 0.001);  // the front lies to the right
  // front_at gives a z coordinate, and the front lies towards negative z, so the sign is turned to
  // compare it with the section's x.
  EXPECT_NEAR(-Hull::front_at(Hull::planes(hull), 0, 0), nose, 0.001);
  EXPECT_EQ(Hull::front_at(std::span<const Plane>(), 0, 0), -INF);

  EXPECT_TRUE(Hull::shoulders_fit(Hull::segments(hull)));
  hull.set("recess", 0.1);
  // The plate is set on what `with` returns and the next line reads `hull`, so this relies on both
  // being the same dictionary.
  Armor::set_plate(with(hull, {{"growth", 1.0}}), 9, 200);  // the lower side grows out of the upper one
  EXPECT_FALSE(Hull::shoulders_fit(Hull::segments(hull)));
}

TEST(Hull, DrawsWallsFromBothSides) {
  const auto solid = Hull::make_solid(Hull::planes(sample_hull()));
  for (const bool from_inside : {false, true}) {
    const MeshSurface surface = HullArt::face_mesh(*solid, std::array{0, 4, 99}, from_inside);
    // Faces 0 and 4 give two triangles each, 2 * 2 * 3 = 12 positions, and the unknown number 99
    // adds nothing. The assertion must come first because the loop indexes up to 11.
    ASSERT_EQ(surface.positions.size(), 2 * 2 * 3u);
    for (std::size_t i = 0; i < 12; i += 3) {
      const auto& at = surface.positions;
      // The second and third corners are swapped in the cross product, so it agrees with the
      // normal only when triangles wind clockwise as seen from the side they face.
      EXPECT_GT(dot(cross(at[i + 2] - at[i], at[i + 1] - at[i]), surface.normals[i]), 0);
    }
    EXPECT_EQ(surface.normals[0].y > 0, !from_inside);
  }
}

TEST(Hull, CutPanelsKeepTheirOtherSide) {
  const std::vector<Vec3> corners{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  ArmorPanel wall{.points = corners, .normal = BACK, .cast = true};
  wall.back = {{0, 0, -0.1}, {1, 0, -0.2}, {0, 1, -0.3}};
  wall.smooth = {BACK, RIGHT, UP};
  // The new corner (0.5, 0, 0) lies midway between two corners of the wall, so its depth is the
  // mean of 0.1 and 0.2, or 0.15, and its smooth normal is halfway between BACK and RIGHT.
  const ArmorPanel half = Hull::cut_panel(wall, {{0, 0, 0}, {0.5, 0, 0}, {0, 1, 0}}, false);
  const ArmorPanel again = Hull::cut_panel(half, {{0.25, 0, 0}, {0.5, 0, 0}, {0, 1, 0}}, true);
  EXPECT_TRUE(again.port && again.clipped);
  // After two cuts the source points are still the first wall's corners, not those of `half`.
  EXPECT_EQ(again.source_points, corners);
  // Midway between depths 0.1 and 0.15 the second cut gets 0.125, the same as a quarter of the way
  // along the uncut wall.
  EXPECT_LT(length(again.back[0] - Vec3(0.25, 0, -0.125)), 1e-12);
  EXPECT_LT(length(again.smooth[1] - normalized(Vec3(1, 0, 1))), 1e-12);
}

}  // namespace
}  // namespace tess
