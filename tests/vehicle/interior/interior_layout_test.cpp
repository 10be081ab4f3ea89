/*
 * Tests the interior plan of a vehicle: regions, boards and liners, each standing in a host, where
 * 0 is the hull and 1 the turret. It covers what validate() refuses, the mass and area of boards
 * with openings, how liners are cut to the wall surfaces found by surfaces(), and what remains
 * when a turret is removed. Expected areas are worked out here from plain geometry or from the
 * inner armour panels. Records are shared handles, so an edit to an item also reaches the design
 * that holds it.
 */
#include "vehicle/interior/interior_layout.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/turreted_hull.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

namespace Interior = InteriorLayout;

TEST(InteriorLayout, AcceptsOnlyWholePlans) {
  // Built anew for each change below, so that one refusal cannot hide another.
  const auto plan = [] {
    const Dict design = turreted_hull();
    Interior::add(design, Interior::REGIONS, Interior::region(2, 0));
    Interior::add(design, Interior::BOARDS, Interior::board("BH04", 1));
    Interior::add(design, Interior::LINERS, Interior::liner("SL03", 0, "2/0/8/2"));
    return design;
  };
  EXPECT_TRUE(Interior::validate(turreted_hull()));
  EXPECT_TRUE(Interior::validate(plan()));

  struct Change {
    std::string_view group, key;
    Value value;
  };
  // The first and third edges cross. The last corner at 0.4 leaves a signed area of 0.05, where
  // 0.5 would make it zero, so looking for an empty area would not be enough to catch this.
  const Array crossed{Array{-0.5, -0.5}, Array{0.5, 0.5}, Array{0.5, -0.5}, Array{-0.5, 0.4}};
  // The edge between the last two corners is 1.5 mm long.
  const Array short_edge{Array{-0.5, -0.5}, Array{0.5, -0.5}, Array{0.5, 0.5}, Array{0.4985, 0.5}};
  // The ids form one run over the three groups: 2 is taken by another item, and 4 has not been
  // given out yet.
  for (const Change& change : std::initializer_list<Change>{
           {Interior::REGIONS, "id", 4.0},
           {Interior::REGIONS, "id", 2.0},
           {Interior::REGIONS, "host", 5.0},
           {Interior::REGIONS, "type", 8.0},
           {Interior::REGIONS, "shape", "ball"},
           {Interior::REGIONS, "color", "#12345"},
           {Interior::REGIONS, "finish", "xyzxyz"},
           {Interior::REGIONS, "name", std::string(37, 'a')},
           {Interior::REGIONS, "size", numbers(Vec3(1, 1, 0.03))},
           {Interior::REGIONS, "p", numbers(Vec3(0, 16.1, 0))},
           {Interior::BOARDS, "size", numbers(Vec3(1, 1, 0.31))},
           {Interior::BOARDS, "size", numbers(Vec3(0.03, 1, 0.1))},
           {Interior::BOARDS, "kind", "BH09"},
           {Interior::BOARDS, "outline", crossed},
           {Interior::BOARDS, "outline", short_edge},
           {Interior::BOARDS, "outline", Array{Array{0.0, 0.0}, Array{0.5, 0.0}}},
           {Interior::BOARDS, "outline", Array{Array{0.0, 0.0}, Array{0.5, 0.0}, Array{0.0, 0.8}}},
           {Interior::LINERS, "uv", Array{0.5, 0.5, 0.02, 1.0}},
           {Interior::LINERS, "surface", std::string(48, '1')},
           {Interior::LINERS, "twist", 181.0}}) {
    const Dict design = plan();
    // A handle into the design, so set() changes what validate() reads next.
    Dict item = Interior::items(design, change.group).dict(0);
    item.set(change.key, change.value);
    EXPECT_FALSE(Interior::validate(design)) << change.group << " " << change.key;
  }
  const Dict design = plan();
  // The plan's highest id is 3, so the next one has to be above it.
  design.dict(Interior::FIELD).set("next_id", 3.0);
  EXPECT_FALSE(Interior::validate(design));
}

TEST(InteriorLayout, WeighsBoardsWithTheirOpenings) {
  const Dict design = turreted_hull();
  const auto mass = [&](const Dict& item, std::string_view group) {
    return Interior::resolve(design, group, item)->mass;
  };
  EXPECT_NEAR(mass(Interior::board("BH01", 0), Interior::BOARDS), 32.2, 0.05);
  EXPECT_NEAR(mass(Interior::board("BH06", 0), Interior::BOARDS), 29.3, 0.05);
  EXPECT_NEAR(mass(Interior::liner("SL01", 0), Interior::LINERS), 2.86, 1e-6);

  // The board is 1.35 by 0.9 m, and round openings are sized by its smaller side.
  const double whole = 1.35 * 0.9, small = 0.9;
  const auto circle = [&](double radius, int sides) {
    // Area of a regular polygon with its corners on the circle. For BH06 the radius is 0.297 and
    // 20 sides give 0.2726, so 0.9424 of the 1.215 square metres remain; a true circle would take
    // 0.2771.
    return sides * radius * radius * std::sin(TAU / sides) / 2;
  };
  for (const auto& [kind, opening] : {std::pair{"BH06", circle(0.33 * small, 20)},
                                      {"BH07", 0.47 * 0.68 * whole},
                                      {"BH08", 2 * circle(0.15 * small, 14)}}) {
    const auto shape = Interior::board_shape(Interior::board(kind, 0));
    EXPECT_NEAR(shape.area, whole - opening, 1e-6);
    // The openings lie evenly about the middle, so they must not shift the centre.
    EXPECT_LT(length(shape.center), 1e-6);
  }
  Dict clockwise = Interior::board("BH04", 0);
  const double area = Interior::board_shape(clockwise).area;
  Array turned;
  // The outline has six corners. The test runs before the decrement, so the body sees 5 down to 0
  // although the index is unsigned.
  for (std::size_t i = 6; i-- > 0;) turned.push(clockwise.array("outline")[i]);
  clockwise.set("outline", turned);
  EXPECT_NEAR(Interior::board_shape(clockwise).area, area, 1e-9);
}

// The inner side is what a liner touches; on thick plates it differs in size from the outer one.
double wall_area(const Dict& design, int host) {
  return area(Hull::panel_pieces(Hull::solids(design, host, ArmorSide::INNER)));
}

// Liners over every wall weigh as much as the inner skin without its openings.
TEST(InteriorLayout, CoversAllWalls) {
  for (const int form : {1, 6}) {
    Dict design = turreted_hull(form);
    Array plating = design.dict("hull").array("plating");
    // Changes the hull through the shared handle, so it has to come before the roof height is
    // asked for and the context is made.
    plating.array(0).set(0, 90.0);  // a thick roof has its hatches too
    Dict hatch = Hatch::defaults("hatch_round");
    hatch.set("p", numbers(Vec3(0, WeaponLayout::roof(design), 1.7)));
    WeaponLayout::insert(design, "hatches", hatch);
    design.make_array("optics").push(Observation::recommend(design, 1, {0.3, 0.3, -4}, 0));
    const double radius = WeaponLayout::ring_aperture(design.array("turrets").dict(0));
    // Area of a twelve-sided polygon drawn around the circle, about 3.215 times the squared radius
    // instead of 3.142.
    const double ring = 12 * radius * radius * std::tan(PI / 12);
    // The sign of the hatch outline's area depends on its winding, hence abs(). The second term is
    // the optic's opening of 0.42 by 0.2 m.
    const double openings = std::abs(signed_area(Hatch::aperture(hatch))) + 0.42 * 0.2;

    const DesignContext context(design);
    for (const int host : {0, 1}) {
      double covered = 0;
      const auto sites = Interior::surfaces(context, host);
      for (const auto& [id, site] : *sites) {
        const auto patch = Interior::lining(Interior::liner("SL01", host, id), *sites);
        ASSERT_TRUE(patch);
        // A liner with its default extent fills its site, so adding up the patches measures the
        // whole wall.
        EXPECT_NEAR(patch->area, site.area, 1e-4);
        EXPECT_EQ(patch->uv.size(), patch->triangles.size());
        covered += patch->area;
      }
      // The ring is open on both sides, in the hull's roof and in the turret's floor, so both
      // hosts lose it. The hatch and the first optic belong to the hull.
      EXPECT_NEAR(covered, wall_area(design, host) - ring - (host == 0 ? openings : 0), 2e-3);
    }
  }
}

// Not a trench from end to end.
TEST(InteriorLayout, RingsOnTheirEdgeOpenNoRoof) {
  const Dict design = turreted_hull();
  // Works the panels out again at each call, because the tilt is changed in between.
  const auto openings = [&] {
    const ArmorPanels panels = Interior::ring_ports(design, 0, Hull::panel_pieces(Hull::solids(design, 0)));
    return std::ranges::count(panels, true, &ArmorPanel::port);
  };
  EXPECT_EQ(openings(), 1);
  design.array("turrets").dict(0).set("tilt", 90.0);
  EXPECT_EQ(openings(), 0);
}

TEST(InteriorLayout, LinersFollowTheirWall) {
  const Dict design = turreted_hull();
  const DesignContext context(design);
  const auto sites = Interior::surfaces(context, 0);
  // Face 2 is the left side, so its inner surface looks along +x.
  const auto wall = std::ranges::find_if(*sites, [](const auto& site) { return site.second.face == 2; });
  ASSERT_NE(wall, sites->end());
  Dict liner = Interior::liner("SL02", 0, wall->first);
  // Centre and extent as fractions of the wall: the middle 40 percent both ways.
  liner.set("uv", Array{0.5, 0.5, 0.4, 0.4});
  const double straight = Interior::lining(liner, *sites)->area;
  liner.set("twist", 90.0);
  const auto patch = Interior::lining(liner, *sites);
  EXPECT_GT(patch->area, 0.01);
  // Turning may push corners over the wall's edge, where they are cut off, but it can never add
  // area.
  EXPECT_LE(patch->area, straight + 1e-9);
  for (std::size_t i = 0; i < patch->triangles.size(); i += 3) {  // off the wall, facing the crew
    const Vec3 &a = patch->triangles[i], &b = patch->triangles[i + 1], &c = patch->triangles[i + 2];
    EXPECT_GT(normalized(cross(b - a, c - a)).x, 0.7);
    // The pose brings the patch's own points to the wall; along the wall's normal they must lie 16
    // mm inward.
    EXPECT_NEAR(dot(patch->pose * a - wall->second.triangles[0], wall->second.normals[0]), 0.016, 1e-6);
  }
  // A liner whose surface is not among the sites yields no patch.
  liner.set("surface", "9/9/9/9");
  EXPECT_FALSE(Interior::lining(liner, *sites));
}

TEST(InteriorLayout, KeepsWhatStoodInARemovedTurret) {
  const Dict design = turreted_hull();
  Dict turret = design.array("turrets").dict(0);
  // With the turret turned, a place in it differs from the same numbers in the hull, so the move
  // to the hull has to convert position and direction.
  turret.set("yaw", 40.0);
  const Dict board = Interior::board("BH01", 1, {0.2, 0.4, -0.1});
  const Dict region = Interior::region(1, 1), free_liner = Interior::liner("SL01", 1);
  Interior::add(design, Interior::BOARDS, board);
  Interior::add(design, Interior::REGIONS, region);
  Interior::add(design, Interior::LINERS, Interior::liner("SL01", 1, "2/0/16/8"));
  Interior::add(design, Interior::LINERS, free_liner);
  Interior::add(design, Interior::LINERS, Interior::liner("SL01", 0, "2/0/16/8"));
  // Taken before the removal, while the board still stands in the turret.
  const Transform stood = Interior::placement(design, board);
  const int removed[]{1};
  Interior::remove_hosts(design, removed);
  // The liner bound to a turret surface goes with that surface. The free one and the one on the
  // hull stay.
  EXPECT_EQ(Interior::items(design, Interior::LINERS).size(), 2);
  // These are the records handed to add(), so the new host shows in them directly.
  for (const Dict& item : {board, region, free_liner}) EXPECT_EQ(item.whole("host"), 0);
  const Transform stands = Interior::placement(design, board);
  EXPECT_LT(distance(stands.origin, stood.origin), 1e-9);
  EXPECT_LT(distance(stands.basis[2], stood.basis[2]), 1e-9);
}

}  // namespace
}  // namespace tess
