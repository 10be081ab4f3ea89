/*
 * Checks where observation devices may sit, how they stand and look, what they open in the armour
 * and how one of them carries a machine gun. The tests start from turreted_hull(), where host 0 is
 * the hull and host 1 the turret, and get a device either from make on a given plate frame or from
 * recommend, which picks the plate itself. Dicts and Arrays act as shared handles: a device pushed
 * into "optics" or a gun inserted into "guns" can still be changed through the local variable, and
 * later calls on the design see it.
 */
#include "vehicle/weapons/observation.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/kit/turreted_hull.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// The frame must exist, as the search result is dereferenced unchecked. The reference points into
// frames, which has to outlive it.
const MountFrame& frame_of(const MountFrames& frames, int host, int face) {
  return *std::ranges::find_if(
      frames, [&](const MountFrame& frame) { return frame.host == host && frame.face == face; });
}

TEST(Observation, KnowsWhereItsDevicesSit) {
  const Dict design = turreted_hull();
  const auto frames = Plate::frames(design);
  struct Case {
    int host, face;
    std::array<bool, 8> kinds;
  };
  constexpr bool T = true, F = false;
  // Columns are kinds 0 to 7. On the hull, kinds 0 and 1 go on face 4 and the others on face 0;
  // the turret takes kinds 4 to 7 on face 0 and nothing on face 4.
  for (const Case& place : {Case{0, 0, {F, F, T, T, T, T, T, T}},
                            {0, 4, {T, T, F, F, F, F, F, F}},
                            {1, 0, {F, F, F, F, T, T, T, T}},
                            {1, 4, {F, F, F, F, F, F, F, F}}}) {
    // A copy, so that present can be switched without touching the shared frames. A frame that is
    // not present must refuse even the kinds its place allows.
    MountFrame frame = frame_of(*frames, place.host, place.face);
    for (int kind = 0; kind < 8; ++kind) {
      frame.present = true;
      EXPECT_EQ(Observation::eligible(kind, frame), place.kinds[kind]);
      frame.present = false;
      EXPECT_FALSE(Observation::eligible(kind, frame));
    }
  }
}

TEST(Observation, KeepsDevicesOnTheirPlate) {
  const Dict design = turreted_hull();
  const auto frames = Plate::frames(design);
  Random random(3);
  int made = 0;
  for (int i = 0; i < 400; ++i) {
    const MountFrame& frame = (*frames)[random.whole(0, frames->size() - 1)];
    const int kind = int(random.whole(0, 7));
    // Braces evaluate the three draws from left to right, which keeps the sequence of random
    // numbers in a fixed order.
    const Vec3 near{random.real(-3, 3), random.real(-1, 2), random.real(-4, 4)};
    const Dict device = Observation::make(kind, frame, near);
    // An empty device means that this kind does not go on this plate, which is a normal outcome
    // here.
    if (device.empty()) continue;
    ++made;
    ASSERT_TRUE(Observation::fits(device, &frame));
    const Vec3 stands = Observation::surface(device, frame);
    EXPECT_LT(distance(stands, device.vec3("p")), 1e-9);
    const Vec3 local = stands * frame.basis;
    // Half the window plus 11.9 mm of margin. If both opposite corners lie in the plate's
    // rectangle, the whole window with its margin does.
    const Vec2 edge = Observation::DEVICES[kind].aperture / 2.0 + 0.0119;
    EXPECT_TRUE(frame.rect.contains(Vec2(local) + edge) && frame.rect.contains(Vec2(local) - edge));
  }
  // Guards against a run in which nearly every device was refused and the checks above hardly ran.
  EXPECT_GT(made, 30);

  MountFrame narrow = frame_of(*frames, 0, 4);
  // The limit for kind 0 lies between 30 and 31 cm of plate width. The rectangle is derived from
  // the polygon, so it is set again after each change.
  for (const auto& [width, fits] : {std::pair{0.3, false}, {0.31, true}}) {
    narrow.polygon = {{0, 0}, {width, 0}, {width, 0.3}, {0, 0.3}};
    narrow.rect = Rect::of(narrow.polygon);
    EXPECT_EQ(!Observation::make(0, narrow, Vec3(0.0)).empty(), fits);
  }
  narrow.polygon = {{0, 0}, {0.5, 0}, {0, 0.2}};
  narrow.rect = Rect::of(narrow.polygon);
  // The point (0.5, 0.2) is a corner of the rectangle but lies outside the triangle, whose edge
  // has come down to zero height at x = 0.5.
  EXPECT_TRUE(Observation::make(0, narrow, narrow.to_vehicle({0.5, 0.2})).empty());
}

TEST(Observation, LooksAheadAndTurnsLeft) {
  const Dict design = turreted_hull();
  Dict turret = design.array("turrets").dict(0);
  turret.set("yaw", 90.0);  // its front points to the left
  const DesignContext context(design);
  const Transform host = WeaponLayout::host_pose(context, 1);
  Dict device = Observation::recommend(context, 5, host * Vec3(0.2, 0.7, 0.1), 1);
  ASSERT_FALSE(device.empty());
  const MountFrame* frame = Plate::frame_for(*Plate::frames(context), device.dict("mount"));
  // Forward is the negative third axis. The lambda reads device and frame by reference, so it sees
  // the bearing set below.
  const auto ahead = [&] { return -Observation::mount_pose(device, *frame, host).basis[2]; };
  EXPECT_LT(distance(ahead(), -RIGHT), 1e-9);
  device.set("bearing", 90.0);
  // The bearing adds to the turret's yaw: 90 + 90 degrees to the left ends up facing back.
  EXPECT_LT(distance(ahead(), BACK), 1e-9);

  const Dict slit = Observation::recommend(context, 0, {0, 0.2, -9}, 0);
  frame = Plate::frame_for(*Plate::frames(context), slit.dict("mount"));
  EXPECT_EQ(frame->face, 4);
  const Transform pose = Observation::mount_pose(slit, *frame, {});
  // The slit looks straight out along the normal of its plate, and the next check keeps its up
  // axis from leaning sideways.
  EXPECT_LT(distance(-pose.basis[2], frame->basis[2]), 1e-9);
  EXPECT_NEAR(pose.basis[1].x, 0, 1e-9);
}

TEST(Observation, OpensTheArmor) {
  Dict design = turreted_hull();
  Array optics = design.make_array("optics");
  const auto add = [&](int kind, int host, const Vec3& near) {
    optics.push(Observation::recommend(design, kind, near, host));
  };
  add(2, 0, {-0.4, 1, -1.6});
  add(3, 0, {0.4, 1, -1.6});
  add(1, 0, {0.3, 0.3, -4});
  add(4, 1, {0.3, 2, 0});
  const auto aperture = [](int kind) {
    return Observation::DEVICES[kind].aperture.x * Observation::DEVICES[kind].aperture.y;
  };
  // The areas add up exactly because the three windows do not overlap.
  EXPECT_NEAR(port_area(opened_armor(design, 0)->panels), aperture(1) + aperture(2) + aperture(3), 1e-6);
  EXPECT_NEAR(port_area(opened_armor(design, 1)->panels), aperture(4), 1e-6);
  const ArmorPanels cutaway = Observation::panels(
      design, 0, Hull::panel_pieces(Hull::solids(design, 0, ArmorSide::INNER), true), true);
  EXPECT_NEAR(port_area(cutaway), aperture(1), 1e-6);  // without the roof

  const double radius = WeaponLayout::ring_aperture(design.array("turrets").dict(0));
  // Area of a regular twelve-sided polygon drawn around a circle: 12 * tan(15 degrees) gives 3.215
  // r², a little over the circle's 3.142 r². The opening appears in the turret as well as in the
  // hull.
  const double ring = 12 * radius * radius * std::tan(PI / 12);
  EXPECT_NEAR(port_area(opened_armor(design, 1, true)->panels), aperture(4) + ring, 1e-6);
  EXPECT_NEAR(port_area(opened_armor(design, 0, true)->panels),
              aperture(1) + aperture(2) + aperture(3) + ring, 1e-6);

  // A gun of that width leaves nothing of the window beside it.
  Dict gun = WeaponLayout::new_gun(0);
  WeaponLayout::insert(design, "guns", gun);
  optics.clear();
  const Vec3 muzzle = WeaponLayout::gun_mount(design, gun).origin;
  // Area with the gun alone. At its first size the window beside it still adds to this; at size
  // 225 removing the window must change nothing.
  const double port = port_area(opened_armor(design, 0)->panels);
  optics.push(Observation::recommend(design, 0, muzzle, 0));
  EXPECT_GT(port_area(opened_armor(design, 0)->panels), port);
  gun.set("size", 225.0);
  const double large = port_area(opened_armor(design, 0)->panels);
  optics.clear();
  EXPECT_NEAR(port_area(opened_armor(design, 0)->panels), large, 1e-9);
}

TEST(Observation, CarriesMachineGuns) {
  Dict design = turreted_hull();
  Dict device = Observation::recommend(design, 4, {0.2, 2, 0}, 1);
  design.make_array("optics").push(device);
  const Dict gun = WeaponLayout::new_machine_gun(1, 0, MG::ROOF, 0);
  // The number is read before binding, because binding hands it to the device and moves the
  // counter on by one.
  const auto next = design.whole("next_station_id");
  ASSERT_TRUE(WeaponLayout::bind_cupola(design, gun));
  EXPECT_EQ(device.whole("station_id"), next);
  EXPECT_EQ(design.whole("next_station_id"), next + 1);
  WeaponLayout::insert(design, "guns", gun);
  EXPECT_EQ(WeaponLayout::horizontal_arc(design, gun), 180);

  const Transform host = WeaponLayout::host_pose(design, 1);
  const Vec3 foot = host.rigid_inverse() * device.vec3("p");
  const Vec3 size = Observation::DEVICES[4].size;
  // Seat in the turret's own axes: 0.3 above the top of the device, and ahead of it by 0.55 of its
  // length plus 0.13, forward being negative z.
  const Vec3 seat = foot + Vec3(0, size.y + 0.1 + 0.2, -0.55 * size.z - 0.13);
  EXPECT_LT(distance(WeaponLayout::gun_mount(design, gun).origin, seat), 1e-9);

  // The device is already taken by the inserted gun, so a second one is turned away. Once the
  // first gun loses its cupola_id it can bind again, and the device keeps its station number.
  EXPECT_FALSE(WeaponLayout::bind_cupola(design, WeaponLayout::new_machine_gun(1, 0, MG::ROOF, 0)));
  gun.dict("mg").remove("cupola_id");
  EXPECT_TRUE(WeaponLayout::bind_cupola(design, gun));
  EXPECT_EQ(device.whole("station_id"), next);
}

}  // namespace
}  // namespace tess
