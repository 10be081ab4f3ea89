/*
 * Checks hatches from their seat on the armour to the machine guns that cupolas carry. add_hatch
 * puts a hatch into a design, layouts keeps those that have support and room, and ports cuts the
 * openings of these fittings out of the skin. The armour, cover and window tests work on a hatch
 * by itself, with no hull around it. A Dict shares its contents with its copies, so changing a
 * hatch after it was added also changes the design.
 */
#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "vehicle/kit/turreted_hull.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch_parts.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

Dict add_hatch(const Dict& design, std::string_view style, int host, const Vec3& at,
               const Vec3& normal = UP) {
  Dict hatch = Hatch::defaults(style);
  hatch.merge({{"turret_id", double(host)}, {"p", numbers(at)}, {"normal", numbers(normal)}});
  // The insertion gives the hatch its id, which the returned Dict then shows as well, so callers
  // can read it from there.
  WeaponLayout::insert(design, "hatches", hatch);
  return hatch;
}

TEST(Hatch, Weighs) {
  EXPECT_NEAR(Hatch::mass(Hatch::defaults("hatch_round")), 186.9, 0.05);
  EXPECT_NEAR(Hatch::mass(Hatch::defaults("cupola_german")), 382.1, 0.05);
}

TEST(Hatch, NeedsSupportAndRoom) {
  const Dict design = turreted_hull(1);
  const double roof = WeaponLayout::roof(design);
  const int first = int(add_hatch(design, "hatch_round", 0, {0, roof, 1.6}).whole("id"));
  const int same = int(add_hatch(design, "cupola_german", 0, {0.1, roof, 1.6}).whole("id"));
  const Dict over_edge = add_hatch(design, "hatch_round", 0, {1.1, roof, 0});
  const Dict in_the_air = add_hatch(design, "hatch_round", 0, {0, roof + 0.4, 0.3});
  const Dict tilted = add_hatch(design, "hatch_round", 0, {0, roof, 0}, normalized(Vec3(1.4, 1, 0)));
  const int cupola = int(add_hatch(design, "cupola_modern", 1, {0, 0.7, 0.1}).whole("id"));

  const auto fittings = Hatch::layouts(design, 0);
  // Of the five hatches on the hull just the first is kept: the second lies 0.1 beside it, and the
  // others fail by themselves, as the loop below shows.
  ASSERT_EQ(fittings->size(), 1);
  EXPECT_EQ(fittings->at(0).index, 0);
  const ArmorSolids shells = Hull::solids(design, 0);
  for (const Dict& hatch : {over_edge, in_the_air, tilted})
    EXPECT_FALSE(Hatch::resolve(hatch, design.dict("hull"), shells));
  const Dict hull = design.dict("hull");
  Armor::set_present(hull, 0, false);
  // The shells were made before the plate was removed, so the refusal comes from the hull's record
  // and not from its shape.
  EXPECT_FALSE(Hatch::resolve(design.array("hatches").dict(0), hull, shells));

  EXPECT_FALSE(Hatch::station(design, first, 0));  // no cupola
  EXPECT_FALSE(Hatch::station(design, same, 0));
  EXPECT_TRUE(Hatch::station(design, cupola, 1));
  // The cupola exists, but it sits on host 1, so asking for it on another host gives nothing.
  EXPECT_FALSE(Hatch::station(design, cupola, 77));
}

TEST(Hatch, StandsOnTheSkin) {
  const Dict design = turreted_hull(5);
  Dict hatch = add_hatch(design, "hatch_oval", 1, {0.35, 0.8, 0.1}, normalized(Vec3(0.2, 1, 0)));
  hatch.merge({{"yaw", 90.0}, {"offset", 0.02}});
  const auto fitting = Hatch::resolve(hatch, design.array("turrets").dict(0), Hull::solids(design, 1));
  ASSERT_TRUE(fitting);
  EXPECT_GT(dot(-fitting->pose.basis[2], -RIGHT), 0.9);  // turned to the left
  // A determinant of 1 rules out a mirrored pose, which would turn the hatch's triangles inside
  // out.
  EXPECT_NEAR(glm::determinant(fitting->pose.basis), 1, 1e-9);
  EXPECT_NEAR(distance(fitting->visual.origin, fitting->pose.origin), fitting->raise, 1e-9);
  // The raise follows the skin's high point under the hatch, less 0.04, plus the hatch's own
  // offset of 0.02.
  EXPECT_NEAR(fitting->raise, fitting->high - 0.04 + 0.02, 1e-9);
  EXPECT_EQ(fitting->skirt.size(), 24);
}

// Every piece that stops a round is a closed body, and a round from ahead meets the glass.
TEST(Hatch, HasArmor) {
  using enum Hatch::ArmorPiece::Kind;
  for (const Hatch::Model& model : Hatch::MODELS) {
    Dict hatch = Hatch::defaults(model.style);
    // These options are switched on for each style, so the counts below also show which styles
    // ignore them: a flat hatch gets no bracket, and only the open cupola gets shields.
    hatch.merge({{"lid", true}, {"optic", 2.0}, {"bracket", 1.0}, {"shield", true}, {"lid_scale", 0.9}});
    const Hatch::Fitting fitting = Hatch::on_flat_armor(hatch);
    std::map<Hatch::ArmorPiece::Kind, int> count;
    for (const Hatch::ArmorPiece& piece : Hatch::armor(fitting)) {
      ++count[piece.kind];
      EXPECT_GT(piece.mm, 0);
      // A positive volume means that the triangles face outwards. The area vectors of a closed
      // body cancel out, so a sum other than zero betrays a gap or a flipped triangle.
      EXPECT_GT(moments(piece.triangles).volume, 0) << model.style;
      Vec3 sides(0.0);
      for (std::size_t i = 0; i < piece.triangles.size(); i += 3)
        sides += area_vector(std::span(piece.triangles).subspan(i, 3));
      EXPECT_LT(length(sides), 1e-9) << model.style << int(piece.kind);
    }
    const bool cupola = model.height > 0, open_ring = model.style == "cupola_open";
    EXPECT_EQ(count[FRAME], 1);
    EXPECT_EQ(count[COVER], model.style == "hatch_split" ? 2 : 1);
    // Here a boolean serves as the expected count, 1 for cupolas and 0 for flat hatches.
    EXPECT_EQ(count[RING], cupola);
    EXPECT_EQ(count[BRACKET], cupola);
    EXPECT_EQ(count[WINDOW], cupola && !open_ring);
    EXPECT_EQ(count[SHIELD], open_ring ? 2 : 0);

    for (const Transform& window : Hatch::windows(hatch)) {
      const Vec3 ahead = window * Vec3(0, 0, -1), heading = window.basis * BACK;
      // Pairs compare by distance first, so the smallest is the nearest hit. If nothing is hit,
      // FRAME remains and the test fails.
      std::pair nearest{INF, FRAME};
      for (const Hatch::ArmorPiece& piece : Hatch::armor(fitting)) {
        // Other pieces, such as a shield or bracket, may stand before the glass, so they are left
        // out of the comparison.
        if (piece.kind != WINDOW && piece.kind != RING) continue;
        for (std::size_t i = 0; i < piece.triangles.size(); i += 3) {
          const Vec3* corner = &piece.triangles[i];
          if (const auto away = ray_triangle(ahead, heading, corner[0], corner[1], corner[2]))
            nearest = std::min(nearest, {*away, piece.kind});
        }
      }
      EXPECT_EQ(nearest.second, WINDOW) << model.style;
    }
  }
}

TEST(Hatch, OpensItsCovers) {
  const auto free_edge = [](const Dict& hatch, int number, double open) {
    // The cover is looked up again by number on each call, because flip changes between calls.
    const Hatch::Cover cover = Hatch::covers(hatch)[number];
    const Transform moved = Hatch::cover_pose(hatch, cover, open);
    // A point 0.4 from the hinge on the far side stands for the free edge. Above 0.3 the cover has
    // swung most of the way up, and below -0.3 most of the way down.
    return moved * Vec3(-cover.side * 0.4, 0, 0) - cover.hinge;
  };
  for (const Hatch::Model& model : Hatch::MODELS) {
    Dict hatch = Hatch::defaults(model.style);
    hatch.merge({{"lid", true}, {"frame", 0.06}});
    for (const Hatch::Cover& cover : Hatch::covers(hatch)) {
      EXPECT_EQ(Hatch::cover_pose(hatch, cover, 0), at(cover.hinge)) << model.style;
      if (model.style == "hatch_sliding") continue;
      EXPECT_GT(free_edge(hatch, cover.number, 0.8).y, 0.3) << model.style;
      hatch.set("flip", true);
      EXPECT_LT(free_edge(hatch, cover.number, 0.8).y, -0.3) << model.style;
      // Flip goes back to false, since the next cover is tested with the same hatch.
      hatch.set("flip", false);
    }
  }
  Dict sliding = Hatch::defaults("hatch_sliding");
  const Hatch::Cover lid = Hatch::covers(sliding)[0];
  const Vec3 way = Hatch::cover_pose(sliding, lid, 1).origin - lid.hinge;
  // The lid rises by 0.055 as well as moving 0.32 aside.
  EXPECT_LT(distance(way, {-0.32, 0.055, 0}), 1e-9);
}

// Openings take nothing away from the armour and add nothing: the same skin, in pieces.
TEST(Hatch, CutsItsOpening) {
  // A fixed seed repeats the same hatches on each run, so a failure can be reproduced.
  Random random(5);
  std::size_t seated = 0;
  for (int round = 0; round < 40; ++round) {
    const Dict design = turreted_hull(round % 9);
    const double roof = WeaponLayout::roof(design);
    for (int i = 0; i < 5; ++i) {
      const auto& model = Hatch::MODELS[random.whole(0, 11)];
      const int host = random.whole(0, 1);
      Dict hatch = add_hatch(design, model.style, host,
                             {random.real(-0.8, 0.8), host == 0 ? roof : 0.75, random.real(-1.5, 1.5)});
      hatch.set("yaw", random.real(-180, 180));
      // Hatches on the turret are made smaller, as larger ones would find less room there.
      if (host == 1) hatch.merge({{"width", 0.56}, {"length", 0.6}});
    }
    // The context is made after the last hatch of this design has been added.
    const DesignContext context(design);
    for (const int host : {0, 1}) {
      const auto fittings = Hatch::layouts(context, host);
      seated += fittings->size();
      const ArmorPanels whole = Hull::panel_pieces(Hull::solids(context, host));
      const ArmorPanels opened = Hatch::ports(whole, *fittings);
      // Cutting splits panels without losing or doubling any skin, hence the equal areas.
      EXPECT_NEAR(area(opened), area(whole), 1e-5);
      EXPECT_EQ(Hatch::installed(*fittings, opened).size(), fittings->size());
      for (const Hatch::Fitting& fitting : *fittings) {
        ArmorPanels port;
        for (const ArmorPanel& panel : opened) {
          // Panels inside an opening carry the id of their hatch and the rest carry 0, so the port
          // flag and the id have to agree.
          if (panel.hatch_id == fitting.part.whole("id")) port.push_back(panel);
          EXPECT_EQ(panel.port, panel.hatch_id != 0);
        }
        const double flat = std::abs(signed_area(fitting.opening));
        EXPECT_GE(area(port), flat - 1e-5);  // bent skin is a little larger
        EXPECT_LE(area(port), flat * 1.6);
      }
    }
  }
  // Hatches that find no room are skipped quietly, so this makes sure that enough of the 200 tries
  // were really tested.
  EXPECT_GT(seated, 80);
}

TEST(Hatch, CarriesMachineGuns) {
  Dict design = turreted_hull(1);
  const double roof = WeaponLayout::roof(design);
  Dict cupola = add_hatch(design, "cupola_german", 0, {0.2, roof, 1.6});
  const auto roof_gun = [&] {
    Dict gun = WeaponLayout::new_machine_gun(0, 0, 0, 0);
    gun.set("p", numbers(Vec3(0.1, 0, 1)));
    WeaponLayout::insert(design, "guns", gun);
    return gun;
  };
  const Dict first = roof_gun(), second = roof_gun();
  EXPECT_FALSE(WeaponLayout::bind_cupola(design, first));  // it has no bracket
  // The cupola in the design gets the bracket too, so the same gun can now be bound.
  cupola.set("bracket", 2.0);
  EXPECT_TRUE(WeaponLayout::bind_cupola(design, first));
  // The second gun stands at the same spot, but the cupola already carries the first.
  EXPECT_FALSE(WeaponLayout::bind_cupola(design, second));
  EXPECT_EQ(first.dict("mg").whole("cupola_id"), cupola.whole("id"));
  // Binding clears the gun's own position, as its place now follows from the cupola.
  EXPECT_EQ(first.vec3("p"), Vec3(0.0));
  EXPECT_EQ(WeaponLayout::horizontal_arc(design, first), 80);
  const Vec3 stands = WeaponLayout::gun_mount(design, first).origin;
  EXPECT_NEAR(stands.x, 0.2, 1e-9);
  // The heights add up to roof + 0.57, of which 0.2 is also there for a gun on the plain roof, as
  // the last check shows.
  EXPECT_NEAR(stands.y, roof + 0.045 + 0.31 - 0.045 + 0.2 + 0.06, 1e-9);
  EXPECT_NEAR(stands.z, 1.6 - 0.51 * 0.92 - 0.065, 1e-9);

  cupola.set("surface_missing", true);  // back on the deck
  // The gun is still bound, but a cupola without a surface under it no longer lifts it.
  EXPECT_NEAR(WeaponLayout::gun_mount(design, first).origin.y, roof + 0.2, 1e-9);
}

}  // namespace
}  // namespace tess
