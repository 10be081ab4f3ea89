/*
 * Builds up designs through the Mounts calls and reads back where each new part ended up. Every
 * test starts from Design::blank(), and an install call answers with the index of the new entry,
 * or -1 when it refuses. Dict and Array act as handles on shared contents, so a const Dict still
 * changes as parts are added, and only copy() gives a snapshot to compare with. Positions are read
 * with negative z as the front, and host 0 is the hull, while turrets count their ids from 1.
 */
#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/exterior.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

class WeaponMounts : public testing::Test {
 protected:
};

Vec3 gun_place(const Dict& design, int index) {
  return design.array("guns").dict(index).vec3("p");
}

TEST_F(WeaponMounts, SpreadsTurretsOverTheRoof) {
  const Dict design = Design::blank();
  design.dict("hull").set("length", 9.0);
  for (int i = 0; i < 6; ++i) {
    ASSERT_EQ(Mounts::install_turret(design, i), i);
    const Dict turret = design.array("turrets").dict(i);
    EXPECT_EQ(turret.whole("id"), i + 1);
    // A provisional turret is let off the check for free space, yet it still counts as an obstacle
    // for those after it, since others takes in each earlier index.
    if (turret.flag("provisional")) continue;
    std::vector<Box> others;
    for (int j = 0; j < i; ++j)
      others.push_back(Exterior::turret_deck(design, design.array("turrets").dict(j)));
    EXPECT_TRUE(Exterior::is_free(others, Exterior::turret_deck(design, turret)));
  }
  // The copy has to be taken before the seventh call: it shows that a refused turret leaves
  // nothing behind in the design.
  const Dict before = design.copy();
  EXPECT_EQ(Mounts::install_turret(design), -1);
  EXPECT_EQ(design, before);

  const Array turrets = design.array("turrets");
  EXPECT_FALSE(turrets.dict(0).flag("provisional"));
  EXPECT_FALSE(turrets.dict(1).flag("provisional"));
  const Vec3 first = turrets.dict(0).vec3("p"), second = turrets.dict(1).vec3("p");
  // The second turret looks back only if it stands more than 0.3 behind the first and their
  // centres are less than 0.54 of a turret width apart sideways, so that the first blocks its view
  // ahead.
  const bool behind =
      first.z < second.z - 0.3 && std::abs(first.x - second.x) < 0.54 * turrets.dict(0).real("width");
  EXPECT_EQ(turrets.dict(1).real("yaw") == 180, behind);

  // Whoever is moved before the others looks ahead, and back again behind them.
  Dict moved = turrets.dict(5);
  for (const double z : {-4.0, 4.0}) {
    // Keeping the first turret's x leaves the moved one in line with it. The handle writes
    // straight into the design, and look_out then has only the yaw to settle.
    moved.set("p", numbers(Vec3(first.x, 0, z)));
    Mounts::look_out(design, moved);
    EXPECT_EQ(moved.real("yaw"), z < 0 ? 0 : 180);
  }
}

TEST_F(WeaponMounts, PutsGunsSideBySide) {
  const Dict design = Design::blank();
  Mounts::install_turret(design);
  const int turret = int(design.array("turrets").dict(0).whole("id"));
  const double width = design.array("turrets").dict(0).real("width");
  for (int i = 0; i < 3; ++i) ASSERT_EQ(Mounts::install_gun(design, turret), i);
  EXPECT_EQ(gun_place(design, 0), Vec3(0.0));
  // The first gun sits in the middle, the next two 0.3 of the turret's width to either side: at a
  // width of 2 that is x = 0, 0.6 and -0.6.
  EXPECT_NEAR(gun_place(design, 1).x, 0.3 * width, 1e-9);
  EXPECT_NEAR(gun_place(design, 2).x, -0.3 * width, 1e-9);
  EXPECT_TRUE(design.array("guns").dict(0).flag("primary"));
  EXPECT_FALSE(design.array("guns").dict(1).flag("primary"));
  // Nine more on the hull bring the list to twelve. Machine guns go into the same list, so from
  // then on both kinds are refused.
  for (int i = 3; i < 12; ++i) ASSERT_EQ(Mounts::install_gun(design, 0, true), i);
  EXPECT_EQ(Mounts::install_gun(design, 0), -1);
  EXPECT_EQ(Mounts::install_machine_gun(design, 0, 0, MG::FREE, 0), -1);
}

TEST_F(WeaponMounts, PlacesMachineGunsByTheirMount) {
  const Dict design = Design::blank();
  Mounts::install_turret(design);
  const int turret = int(design.array("turrets").dict(0).whole("id"));
  Mounts::install_gun(design, turret);
  const int gun = int(design.array("guns").dict(0).whole("id"));
  // The first coaxial gun goes to side 1 and the second to side -1. The third does not swing back
  // but shares -1.
  for (const double side : {1.0, -1.0, -1.0}) {
    // Host 0 is passed here, yet the entry must end up on the turret that carries the main gun,
    // because a coaxial mount follows its gun.
    const int index = Mounts::install_machine_gun(design, 0, 1, MG::COAX, gun);
    const Dict coaxial = design.array("guns").dict(index);
    EXPECT_EQ(coaxial.whole("turret_id"), turret);
    EXPECT_EQ(coaxial.dict("mg").real("side"), side);
  }
  const int ball = Mounts::install_machine_gun(design, turret, 0, MG::BALL, 0);
  // The reverse case: a ball mount asked for on the turret lands on the hull.
  EXPECT_EQ(design.array("guns").dict(ball).whole("turret_id"), 0);

  const int roof = Mounts::install_machine_gun(design, turret, 0, MG::ROOF, 0);
  const Dict host = design.array("turrets").dict(0);
  // Gun places are relative to their host, so the turret's own position does not enter into the
  // expected point.
  EXPECT_LT(distance(gun_place(design, roof), {0.24 * host.real("width"), 0, 0.2 * host.real("length")}),
            1e-9);

  // No gun has the id 99. Placing such a record must leave it as it was, and installing one must
  // fail. The copy is needed because a second handle would change along with the first.
  const Dict lost = WeaponLayout::new_machine_gun(0, 0, MG::COAX, 99), before = lost.copy();
  Mounts::place_machine_gun(design, lost);
  EXPECT_EQ(lost, before);
  EXPECT_EQ(Mounts::install_machine_gun(design, 0, 0, MG::COAX, 99), -1);
}

TEST_F(WeaponMounts, FindsRoomForAccessories) {
  const Dict design = Design::blank();
  design.dict("hull").set("length", 7.5);
  Mounts::install_turret(design);
  for (const char* kind : {"toolbox", "crate", "exhaust_box", "drum"}) {
    // Taken before the part is added, or the new part would be found colliding with itself.
    const std::vector<Box> before = Exterior::parts(design);
    ASSERT_TRUE(Mounts::add_accessory(design, kind));
    const Dict part = design.array("accessories").back().dict();
    EXPECT_FALSE(part.flag("provisional"));
    EXPECT_TRUE(Exterior::is_free(before, Box::around(part.vec3("p"), Addons::spec(kind)->size)));
  }
  EXPECT_FALSE(Mounts::add_accessory(design, "smoke_launcher"));

  const auto last_hangs_at_the_rear = [&] {
    // Component 2 is z, so a value above 0.7 means a face turned to the rear by no more than about
    // 45 degrees from straight back.
    return design.array("accessories").back().dict().dict("mount").array("local_normal").real(2) > 0.7;
  };
  // The bound of 40 keeps the loop from running on if no box ever reaches the rear.
  for (int i = 0; i < 40 && !last_hangs_at_the_rear(); ++i) Mounts::add_accessory(design, "exhaust_box");
  EXPECT_TRUE(last_hangs_at_the_rear()) << "once the deck is full";

  const Dict narrow = Design::blank();
  narrow.dict("hull").set("width", 0.9);
  ASSERT_TRUE(Mounts::add_accessory(narrow, "log"));
  // True from add_accessory means that the part was added, not that it found room: on a hull 0.9
  // wide the log goes in but is marked provisional.
  EXPECT_TRUE(narrow.array("accessories").dict(0).flag("provisional"));
}

TEST_F(WeaponMounts, PrefersTurretRoofsForAntennas) {
  const Dict design = Design::blank();
  Mounts::install_turret(design);
  const auto frames = Plate::frames(design);
  EXPECT_NE(Mounts::decoration_site("antenna", *frames, {}, {})->frame->host, 0);
  EXPECT_EQ(Mounts::decoration_site("crate", *frames, {}, {})->frame->host, 0);

  // A box from -9 to 9 covers the whole vehicle. As the third argument it rules out every site, as
  // the fourth it only drives the crate off the hull and onto a turret.
  const std::vector<Box> everything{Box{Vec3(-9), Vec3(9)}};
  EXPECT_FALSE(Mounts::decoration_site("crate", *frames, everything, {}));
  EXPECT_NE(Mounts::decoration_site("crate", *frames, {}, everything)->frame->host, 0);
}

}  // namespace
}  // namespace tess
