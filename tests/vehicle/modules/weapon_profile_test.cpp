/*
 * Builds a small design around one turret, adds guns, modules and armor to it, and checks the
 * figures derived for each gun and for the turret's traverse. Tests change the design through
 * Vehicle and then ask again. profile() looks at a single gun, while finished() profiles all guns
 * and then lets finish_fire_controls work on the whole set, which is where linked elevation and
 * ready reload are read. A Dict is a handle to a shared record, so a test that keeps one and
 * changes it later changes the design too.
 */
#include "vehicle/modules/weapon_profile.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

using Texts = std::vector<std::string>;

// A hull with a turret of its own on a ring.
struct Vehicle {
  Dict design = Design::blank();
  Dict turret = WeaponLayout::new_turret();

  // The turret goes in first, since turret_gun and add_module refer to it by its id.
  Vehicle() { WeaponLayout::insert(design, "turrets", turret); }

  // The changes are merged before the insertion, and the handle returned is the stored record, so
  // a test can alter the gun afterwards and profile it again.
  Dict add_gun(Dict gun, std::initializer_list<std::pair<Key, Value>> changes = {}) {
    gun.merge(Dict(changes));
    WeaponLayout::insert(design, "guns", gun);
    return gun;
  }
  Dict turret_gun(std::initializer_list<std::pair<Key, Value>> changes = {}) {
    return add_gun(WeaponLayout::new_gun(id_of(turret)), changes);
  }
  // The changes are merged last, so they win over the default place at the origin and over
  // turret_id.
  Dict add_module(ModuleKind kind, std::initializer_list<std::pair<Key, Value>> changes) {
    Dict part = Design::module_at(kind, Vec3(0.0), "turret");
    part.set("turret_id", id_of(turret));
    part.merge(Dict(changes));
    design.make_array("modules").push(part);
    return part;
  }

  // In the middle of one of the turret's faces.
  Dict add_armor(Dict part, int face) {
    // The turret must have the face asked for, as the search result is dereferenced without a
    // check.
    const auto frames = Plate::frames(design, true);
    const auto frame = std::ranges::find_if(*frames, [&](const MountFrame& candidate) {
      return candidate.host == id_of(turret) && candidate.face == face;
    });
    // The centre of the frame's rectangle is in face coordinates, while attach wants a point of
    // the vehicle.
    Plate::attach(part, *frame, frame->to_vehicle(frame->rect.center()));
    WeaponLayout::insert(design, "armor", part);
    return part;
  }

  WeaponProfile profile(const Dict& gun) const { return Design::weapon_profile(design, gun); }
  // Works in two passes: the second takes the whole map, because a gun's final figures can depend
  // on another gun's entry. The context is built anew on each call, so earlier changes to the
  // design are seen.
  Weapons finished() const {
    const DesignContext context(design);
    Weapons weapons;
    for (const Dict& gun : records(design, "guns"))
      weapons[id_of(gun)] = Design::weapon_profile(context, gun);
    Design::finish_fire_controls(context, weapons, {});
    return weapons;
  }
  TraverseProfile traverse() const { return Design::traverse_profile(design, turret, {}, finished()); }
};

// Takes one gun through three states: laid by hand, rigidly mounted despite having a drive, and
// driven.
TEST(WeaponProfile, LimitsGunsWithoutADrive) {
  Vehicle vehicle;
  Dict gun = vehicle.turret_gun();
  WeaponProfile profile = vehicle.profile(gun);
  EXPECT_EQ(Vec2(profile.depression, profile.elevation), Vec2(-3, 8));
  EXPECT_EQ(profile.limits, Texts{"基础手动炮架"});
  // The hand mount is named among the limits, yet it does not count as a restriction.
  EXPECT_FALSE(profile.restricted);
  EXPECT_EQ(profile.yaw_arc, Vec2(0, 0));
  EXPECT_NEAR(profile.nominal_stroke, 0.225 * 0.92, 1e-9);
  EXPECT_NEAR(profile.reload, 3.15, 1e-9);
  EXPECT_TRUE(profile.on_armor);

  gun.set("rigid_mount", true);
  vehicle.add_module(ModuleKind::ELEVATION_UNIT, {{"gun_id", id_of(gun)}});
  profile = vehicle.profile(gun);
  EXPECT_EQ(Vec2(profile.depression, profile.elevation), Vec2(0, 0));
  // The elevation unit is in the design, but a rigid mount makes no use of it.
  EXPECT_EQ(profile.drive, -1);
  EXPECT_EQ(profile.limits, Texts{"刚性炮架"});
  EXPECT_EQ(vehicle.finished().at(id_of(gun)).hand_elevate_rate, 0);

  // Nothing is added here: with the flag gone, the unit that was already there takes effect.
  gun.remove("rigid_mount");
  profile = vehicle.profile(gun);
  EXPECT_EQ(profile.drive, 0);
  EXPECT_LT(profile.depression, -3);
  EXPECT_GT(profile.elevation, 8);
}

TEST(WeaponProfile, ElevatesLinkedGunsTogether) {
  Vehicle vehicle;
  const Dict owner = vehicle.turret_gun({{"p", numbers(Vec3(-0.35, 0, 0))}});
  // This gun can rise only to 5 degrees, and the link has to pass that limit on to its owner.
  const Dict linked = vehicle.turret_gun(
      {{"p", numbers(Vec3(0.35, 0, 0))}, {"elevation_link", id_of(owner)}, {"elevation", 5.0}});
  // The unit names the owner alone; the linked gun must get its drive through the link.
  vehicle.add_module(ModuleKind::ELEVATION_UNIT, {{"gun_id", id_of(owner)}});
  const Weapons weapons = vehicle.finished();
  const WeaponProfile &a = weapons.at(id_of(owner)), &b = weapons.at(id_of(linked));
  EXPECT_EQ(a.elevation, 5);
  EXPECT_EQ(a.depression, b.depression);
  EXPECT_EQ(a.limits.back(), "联动火炮射界");
  // The drive lifts both guns, so the load of the group is the sum of the two.
  EXPECT_NEAR(a.group_load, a.pitch_load + b.pitch_load, 1e-9);
  EXPECT_EQ(b.drive, 0);
  EXPECT_GT(b.elevate_rate, b.hand_elevate_rate);
}

TEST(WeaponProfile, IsNotStoppedByItsCoaxialGun) {
  Vehicle vehicle;
  const Dict gun = vehicle.turret_gun();
  vehicle.add_module(ModuleKind::ELEVATION_UNIT, {{"gun_id", id_of(gun)}});
  const WeaponProfile alone = vehicle.profile(gun);
  // A coaxial gun swings with its parent, so standing close beside it must not narrow the parent's
  // arc.
  const Dict beside =
      vehicle.add_gun(WeaponLayout::new_machine_gun(id_of(vehicle.turret), MG::HEAVY, MG::COAX, id_of(gun)));
  EXPECT_EQ(vehicle.profile(gun).depression, alone.depression);
  EXPECT_EQ(vehicle.profile(gun).limits, alone.limits);

  beside.dict("mg").set("parent", id_of(vehicle.turret_gun()));  // another gun's moves by itself
  EXPECT_NE(vehicle.profile(gun).limits, alone.limits);
}

TEST(WeaponProfile, FeedsAutomaticWeapons) {
  Vehicle vehicle;
  Dict twin = WeaponLayout::new_autocannon(id_of(vehicle.turret));
  twin.dict("auto").set("twin", true);
  const WeaponProfile middle = vehicle.profile(vehicle.add_gun(twin));
  EXPECT_EQ(middle.feed_capacities, (std::vector{12, 12}));
  // Recovery is shorter than the interval here, while the roof gun below needs 1.45 intervals.
  EXPECT_NEAR(middle.recovery, 0.88 * middle.interval, 1e-9);
  EXPECT_EQ(middle.reload, 2.7);

  // Against the right wall there is no room for that side's feed.
  twin.set("p", numbers(Vec3(0.72, 0, 0)));
  const WeaponProfile aside = vehicle.profile(twin);
  // The blocked side stays in the list with 0 rounds, so the entries keep their sides.
  EXPECT_EQ(aside.feed_capacities, (std::vector{12, 0}));
  EXPECT_EQ(aside.limits.back(), "供弹装置空间不足");
  // An open mount needs no room inside: both feeds return and the chamber takes no volume.
  twin.dict("auto").set("open", true);
  EXPECT_EQ(vehicle.profile(twin).feed_capacities, (std::vector{12, 12}));
  EXPECT_EQ(vehicle.profile(twin).chamber_volume, 0);

  const WeaponProfile roof =
      vehicle.profile(vehicle.add_gun(WeaponLayout::new_machine_gun(0, 0, MG::ROOF, 0)));
  EXPECT_EQ(roof.yaw_arc, Vec2(-110, 110));
  EXPECT_EQ(roof.fixed_traverse_rate, 88);
  EXPECT_NEAR(roof.recovery, 1.45 * roof.interval, 1e-9);
  EXPECT_EQ(roof.feed_capacities, std::vector{120});
  EXPECT_FALSE(roof.clearance);
}

TEST(WeaponProfile, SwingsInTheOpeningOfItsWall) {
  const Dict design = Design::hull_template(2);
  // The result is the new gun's index in the guns array, not its id.
  const int ball = Mounts::install_machine_gun(design, 0, 0, MG::BALL, 0);
  const WeaponProfile profile = Design::weapon_profile(design, design.array("guns").dict(ball));
  EXPECT_EQ(profile.yaw_arc, Vec2(-18, 18));
  EXPECT_EQ(profile.depression, -12);
  EXPECT_GT(profile.elevation, 10);
}

TEST(WeaponProfile, TimesTheLoading) {
  Vehicle vehicle;
  const Dict gun = vehicle.turret_gun({{"split_load", true}});
  WeaponProfile profile = vehicle.profile(gun);
  // The profile is captured by reference, so clearing split_load below changes what later calls
  // compute.
  const auto time = [&](const Staffing::GunRates& rates, const Design::LoadingCare& care = {}) {
    return Design::loading_time(profile, RoundKind::AP, rates, care);
  };
  // This comes to 2.294 + 0.539 = 2.833 seconds. A split round adds 1.9 + 0.74 * 2.833 = 3.996 to
  // the reload, a whole one just 2.833. The 6.2 is also what each stowed round adds to the
  // turret's mass further down.
  const double handling = 0.37 * 6.2 + 1.1 * 0.49;
  EXPECT_NEAR(time({1, 1}), profile.reload + 1.9 + 0.74 * handling, 1e-9);
  profile.split_load = false;
  EXPECT_NEAR(time({1, 1}), profile.reload + handling, 1e-9);
  // With the second rate at 0 the work goes on at 0.42 + 0.203 = 0.623 of full pace, so loading
  // takes about 1.6 times as long.
  EXPECT_NEAR(time({1, 0}), time({1, 1}) / (0.42 + 0.58 * 0.35), 1e-9);
  // Even at condition 0 the pace stays at a fifth, which keeps the time finite.
  EXPECT_NEAR(time({1, 1}, {.condition = 0}), time({1, 1}) / 0.2, 1e-9);

  Dict near = vehicle.add_module(
      ModuleKind::AMMO, {{"gun_id", id_of(gun)}, {"capacity", 5.0}, {"p", numbers(Vec3(0, 0.4, -0.4))}});
  EXPECT_NEAR(Design::rack_handling(vehicle.design, gun, 0), 1, 0.01);
  // Moving the stored record is enough, because the rack is looked up in the design on every call.
  near.set("p", numbers(Vec3(0, 0.4, 6)));
  EXPECT_NEAR(Design::rack_handling(vehicle.design, gun, 0), 1.31, 1e-9);
  const double by_hand = vehicle.finished().at(id_of(gun)).ready_reload;
  EXPECT_GT(by_hand, 10);  // nobody serves it
  vehicle.add_module(ModuleKind::CAROUSEL_LOADER, {{"gun_id", id_of(gun)}});
  const WeaponProfile automatic = vehicle.finished().at(id_of(gun));
  EXPECT_EQ(automatic.ready_reload, 6);
  // The rack was added first and the carousel second, so 1 is the loader's place among the
  // modules.
  EXPECT_EQ(automatic.autoloader, 1);
}

TEST(TraverseProfile, TurnsWithWhatTheTurretCarries) {
  Vehicle vehicle;
  vehicle.turret_gun();
  const TraverseProfile bare = vehicle.traverse();
  EXPECT_EQ(bare.drive, -1);
  EXPECT_GT(bare.hand_speed, 1);
  // Without a drive the hand speed is the speed, and there is no acceleration figure.
  EXPECT_EQ(bare.speed, bare.hand_speed);
  EXPECT_FALSE(bare.accel);

  vehicle.add_module(ModuleKind::TRAVERSE_UNIT, {});
  const TraverseProfile driven = vehicle.traverse();
  EXPECT_GT(driven.speed, 5 * driven.hand_speed);
  EXPECT_NEAR(driven.mass - bare.mass, 33, 1e-9);

  Dict stowage = vehicle.add_module(ModuleKind::AMMO, {{"capacity", 10.0}});
  // The rack itself weighs 39 and its ten rounds 62, so the turret gains 101.
  EXPECT_NEAR(vehicle.traverse().mass - driven.mass, 39 + 10 * 6.2, 1e-6);
  // The rack keeps its turret_id, but in the hull zone it no longer turns with the turret.
  stowage.set("zone", "hull");
  EXPECT_NEAR(vehicle.traverse().mass, driven.mass, 1e-9);

  // The temporary handle still points to the turret's record in the design. A fixed turret ignores
  // its traverse unit and does not turn by hand either.
  Dict(vehicle.turret).set("mount_mode", 2.0);
  const TraverseProfile fixed = vehicle.traverse();
  EXPECT_EQ(fixed.drive, -1);
  EXPECT_EQ(fixed.speed, 0);
}

// The size is set here so that the mass does not depend on the face the module is put on.
Dict composite(bool inside) {
  Dict part = Composite::make(Materials::presets()[0], 0, inside, true);
  part.merge({{"width", 0.6}, {"height", 0.4}});
  return part;
}

TEST(TraverseProfile, CountsWhatHangsOnTheTurret) {
  Vehicle vehicle;
  vehicle.turret_gun();
  vehicle.add_module(ModuleKind::ELECTRIC_TRAVERSE_UNIT, {});
  const TraverseProfile bare = vehicle.traverse();

  Dict plate = Plate::preset(0);
  plate.merge({{"width", 0.5}, {"height", 0.3}, {"thickness", 20.0}});
  vehicle.add_armor(plate, 2);
  const TraverseProfile plated = vehicle.traverse();
  EXPECT_NEAR(plated.mass - bare.mass, Plate::mass(plate), 1e-6);
  // A plain plate adds mass but gives no acceleration figure; that appears once a composite module
  // hangs on the turret.
  EXPECT_FALSE(plated.accel);

  const Dict module = vehicle.add_armor(composite(false), 3);
  const TraverseProfile armored = vehicle.traverse();
  EXPECT_NEAR(armored.mass - plated.mass, Composite::layout(vehicle.design, module)->mass, 1e-6);
  ASSERT_TRUE(armored.accel);
  // Inertia divides the acceleration: at 6800 the divisor is 2, which halves it.
  EXPECT_NEAR(*armored.accel, armored.speed / 1.2 * 5 / (1 + armored.inertia / 6800), 1e-9);
}

TEST(WeaponProfile, MeetsArmorInside) {
  Vehicle vehicle;
  const Dict gun = vehicle.turret_gun({{"p", numbers(Vec3(0, 0.06, 0))}});
  vehicle.add_module(ModuleKind::ELEVATION_UNIT, {{"gun_id", id_of(gun)}});
  // Measured before the lining goes in, so that the loss below can only come from the lining.
  EXPECT_EQ(vehicle.profile(gun).depression, -10);
  Dict lining = composite(true);
  lining.merge({{"width", 1.4}, {"height", 1.4}});
  vehicle.add_armor(lining, 0);  // under the roof, where the breech swings up
  const WeaponProfile cramped = vehicle.profile(gun);
  // The breech rises as the muzzle drops, so armor under the roof costs depression.
  EXPECT_GT(cramped.depression, -10);
  EXPECT_TRUE(cramped.restricted);
  EXPECT_EQ(cramped.limits, Texts{"炮尾与内置复合装甲"});
}

}  // namespace
}  // namespace tess
