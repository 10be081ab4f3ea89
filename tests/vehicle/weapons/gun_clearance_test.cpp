/*
 * Checks how far a gun can pitch, turn and recoil before its breech or barrel meets something.
 * Mounted holds a design, a fit and a request, and measure puts a new gun on the hull (host 0) or
 * the turret (host 1). Tests change the request or the design between calls and compare the arcs
 * and the reasons that stopped them. The expected reasons are the exact texts, in order, so
 * rewording one breaks a test.
 */
#include "vehicle/weapons/gun_clearance.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

using Reasons = std::vector<std::string>;

Box breech(double length) {
  // The breech runs from the pivot back along +z, 0.15 to either side, so its length is also the
  // position of its rear face.
  return Box::around({0, 0, length / 2}, {0.3, 0.3, length});
}

// A hull and a turret (id 1), with a gun in the middle of either.
struct Mounted {
  Dict design = Design::blank();
  Mantlet::Fit fit;
  GunClearance::Request request;

  Mounted() { WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret()); }

  GunClearance::Result measure(int host) const {
    return GunClearance::measure(design, WeaponLayout::new_gun(host), request, fit);
  }
};

TEST(GunClearance, ShortensTheRecoil) {
  const auto stroke = [](const GunClearance::Context& surroundings) {
    GunClearance::Context context = surroundings;
    // The breech is put in here, so each case lists just what surrounds it.
    context.moving = {breech(0.4)};
    return GunClearance::recoil_at(context, {0, 0}, 0.3);
  };
  const auto from = [](double z) { return Box{{-1, -1, z}, {1, 1, 2}}; };
  EXPECT_EQ(stroke({}), 0.3);
  // The plain gap is 0.52 - 0.4 = 0.12, but the box allows 0.125 and the wall below 0.15, so a
  // slight overlap is accepted, more at a wall than at a box.
  EXPECT_NEAR(stroke({.obstacles = {{from(0.52), {}, "rack"}}}), 0.125, 1e-9);
  EXPECT_NEAR(stroke({.obstacles = {{from(0.2), {}, "rack"}}}), 0, 1e-9);  // touching at rest already
  EXPECT_NEAR(stroke({.walls = {{{BACK, 0.52}, 7, 0}}}), 0.15, 1e-9);

  const auto seated = std::make_shared<Anatomy::Body>(Anatomy::body(0, at({0, -0.4, 1.0})));
  // The obstacle is tried with its body shape and then with its bounds alone. The shape must leave
  // some stroke, and the bounds must cost some.
  const double free = stroke({.obstacles = {{seated->bounds, seated, "crew"}}});
  EXPECT_GT(free, 0);
  EXPECT_LT(stroke({.obstacles = {{seated->bounds, {}, "crew"}}}), 0.3);
}

TEST(GunClearance, StopsWhereTheBreechMeetsSomething) {
  Mounted gun;
  gun.request = {.moving = {breech(0.4)}, .pitch_stops = {-10, 20}, .yaw_stop = 5, .recoil = 0.2};
  const auto free = gun.measure(0);
  EXPECT_EQ(free.pitch, Vec2(-10, 20));
  EXPECT_EQ(free.yaw, Vec2(-5, 5));
  EXPECT_EQ(free.stroke, 0.2);
  EXPECT_EQ(free.reasons, Reasons());

  // To the left of the breech, which swings there as the barrel turns right; and under it.
  gun.request.obstacles = {{{{-1, -1, 0}, {-0.148, 1, 1}}, {}, "driver"},
                           {{{-1, -1, 0}, {1, -0.2, 1}}, {}, "floor box"}};
  const auto cramped = gun.measure(0);
  // The breech's side at 0.15 already overlaps the driver's edge at 0.148, yet 3 degrees remain.
  // The other side has no obstacle and keeps its full 5.
  EXPECT_EQ(cramped.yaw, Vec2(-3, 5));
  EXPECT_EQ(cramped.pitch.x, -10);
  EXPECT_EQ(cramped.pitch.y, 11);
  EXPECT_EQ(cramped.reasons, (Reasons{"driver", "floor box"}));

  gun.request = {.moving = {breech(0.4)}, .pitch_stops = {-9e5, 9e5}, .yaw_stop = 9e5};
  const auto endless = gun.measure(0);  // a file may ask for anything
  // With no obstacle near the breech, these limits come from the measurement itself and also bound
  // the angles it has to try.
  EXPECT_GE(endless.pitch.x, -90);
  EXPECT_LE(endless.pitch.y, 90);
  EXPECT_LE(endless.yaw.y, 180);
}

TEST(GunClearance, SwingsThroughTheRing) {
  Mounted gun;
  gun.request = {.moving = {breech(0.5)}, .pitch_stops = {0, 60}};
  gun.fit.station = at({0, 0.3, 0});
  // At 60 degrees the lowest corner is 0.5 * 0.866 + 0.15 * 0.5 = 0.508 below the pivot, which
  // sits only 0.3 up, so the breech has to pass down through the ring.
  EXPECT_EQ(gun.measure(1).pitch.y, 60);

  gun.request.moving = {breech(0.9)};
  EXPECT_EQ(gun.measure(1).reasons, Reasons{"炮尾与座圈边缘"});

  gun.design.array("turrets").dict(0).set("mount_mode", 2.0);  // no way down
  gun.request.moving = {breech(0.5)};
  const auto closed = gun.measure(1);
  EXPECT_LT(closed.pitch.y, 30);
  EXPECT_EQ(closed.reasons, Reasons{"炮尾与底部"});
}

TEST(GunClearance, PassesWhereAPlateIsGone) {
  Mounted gun;
  const Dict hull = gun.design.dict("hull");
  gun.request = {.moving = {breech(0.6)}, .pitch_stops = {-60, 0}};
  gun.fit.station = at({0, hull.real("height") / 2 - 0.3, 0});
  EXPECT_EQ(gun.measure(0).reasons, Reasons{"炮尾与顶部"});
  // The hull shares its contents with the design, so removing plate 0 here changes the next
  // measurement.
  Armor::set_present(hull, 0, false);
  EXPECT_EQ(gun.measure(0).pitch.x, -60);
}

TEST(GunClearance, KnowsTheWallsOfFreeStructures) {
  Mounted gun;
  Dict hull = gun.design.dict("hull");
  gun.request = {.moving = {breech(0.6)}, .pitch_stops = {-60, 0}};
  gun.fit.station = at({0, hull.real("height") / 2 - 0.3, 0});
  const auto plated = gun.measure(0);
  // The mesh is made from the plated hull's own panels, so both describe the same walls and the
  // angles may differ by only 2 degrees. The reason now names the single plate.
  const Free::Mesh mesh = Free::from_legacy(Hull::panel_pieces(Hull::segments(hull)), hull);
  hull.set("engineering", Dict{{"mesh", Free::record(mesh)}});
  const auto free = gun.measure(0);
  EXPECT_NEAR(free.pitch.x, plated.pitch.x, 2);
  EXPECT_EQ(free.reasons, Reasons{"炮尾与车体顶板"});
}

TEST(GunClearance, KeepsTheBarrelInItsPort) {
  Mounted gun;
  // The breech is just 0.1 long, to keep it clear of the walls and leave the barrel's opening as
  // the limit.
  gun.request = {.moving = {breech(0.1)}, .pitch_stops = {-10, 60}, .yaw_stop = 2};
  gun.fit.wall = Mantlet::Fit::Wall{.entry = -0.06, .exit = -0.02, .normal = FORWARD};
  const auto behind_steel = gun.measure(0);
  EXPECT_EQ(behind_steel.reasons, Reasons{"车体或炮塔炮口开孔"});
  EXPECT_LT(behind_steel.pitch.y, 60);
  EXPECT_GT(behind_steel.pitch.y, 5);
}

}  // namespace
}  // namespace tess
