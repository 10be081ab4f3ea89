/*
 * Checks how modules are planned, added, refused and placed in a vehicle, and how racks, rounds,
 * liners and guns bear on that. A design is a Dict that acts as a handle: arrays and dicts taken
 * from it change it, even where it is declared const, so a copy is made wherever the old state is
 * needed. The usual path is to take a ready design, change it, call Design and read back the
 * module at the end of the list.
 */
#include "vehicle/modules/modules.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/inspection.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/freed.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

class Modules : public testing::Test {
 protected:
  // New modules are added at the end, so this is the one just added. The list must not be empty.
  static Dict last(const Dict& design) { return design.array("modules").back().dict(); }
  static bool add(const Dict& design, std::string_view kind) {
    return Design::add_module(design, {.kind = module_kind(kind)});
  }
};

TEST_F(Modules, AFullCrewAndDriveFindTheirPlaces) {
  for (int hull = 0; hull < 4; ++hull) {
    // The issues are joined into one text, so a failure prints what is wrong instead of a count.
    EXPECT_EQ(texts(Design::module_issues(sample_tank(hull))), "") << hull;
    EXPECT_EQ(texts(Design::module_issues(equipped(freed(armed_hull(hull))))), "") << hull;
  }
}

TEST_F(Modules, PeopleSitWhereTheirWorkIs) {
  const Dict design = sample_tank();
  const Array modules = design.array("modules");
  const auto zone = [&](int index) { return modules.dict(index).text("zone"); };
  // Joins the zones of four neighbouring modules, so one comparison checks them in order: hull,
  // ring, ring, hull.
  EXPECT_EQ(zone(2) + zone(3) + zone(4) + zone(5), "hullringringhull");
  EXPECT_EQ(host_of(modules.dict(3)), 1);
  EXPECT_NEAR(modules.dict(4).vec3("p").x, -0.32, 0.05);
  EXPECT_EQ(modules.dict(4).vec3("p").y, -0.2);

  design.array("turrets").dict(0).set("width", 2.3);
  EXPECT_EQ(Design::planned_module(design, {.kind = ModuleKind::LOADER}).text("zone"), "ring");
  // planned_module gives a proposal and leaves the design as it was, still with 11 modules.
  EXPECT_EQ(modules.size(), 11u);

  // In a hull this low the driver has to take another posture to find room.
  design.dict("hull").set("height", 1.27);
  EXPECT_EQ(Staffing::posture(Design::planned_module(design, {.kind = ModuleKind::DRIVER})), 3);
}

TEST_F(Modules, RefusesWhatTheVehicleCannotTake) {
  const Dict design = sample_tank();
  const Dict before = design.copy();
  for (const char* kind :
       {"engine", "traverse_unit", "electric_elevation_unit", "carousel_loader", "nonsense"})
    EXPECT_FALSE(add(design, kind)) << kind;
  // A refusal must leave no trace, not even a half-added part.
  EXPECT_EQ(design, before);
  // Pushed straight into the list, past the checks of add_module, which has to count it all the
  // same.
  design.array("modules").push(Design::module_at(ModuleKind::ENGINE, Vec3(0.0)));  // of an old design
  design.array("modules").remove(6);
  EXPECT_FALSE(add(design, "engine"));

  // A bottle needs a free place, a tank is put down anyway unless it must fit.
  const Dict full = Design::hull_template(0);
  // Three cubes of 2.4 stand end to end along z, from -3.6 to 3.6, and leave no free place.
  full.array("modules").push(Dict{{"type", "fuel"}, {"tank_size", Array{2.4, 2.4, 2.4}}, {"zone", "hull"}});
  full.array("modules").push(
      Dict{{"type", "fuel"}, {"tank_size", Array{2.4, 2.4, 2.4}}, {"zone", "hull"}, {"p", Array{0, 0, 2.4}}});
  full.array("modules").push(Dict{
      {"type", "fuel"}, {"tank_size", Array{2.4, 2.4, 2.4}}, {"zone", "hull"}, {"p", Array{0, 0, -2.4}}});
  EXPECT_FALSE(add(full, "extinguisher"));
  EXPECT_FALSE(Design::add_module(full, {.kind = ModuleKind::GEARBOX, .require_fit = true}));
  EXPECT_EQ(full.array("modules").size(), 3u);
  EXPECT_TRUE(add(full, "gearbox"));
  // Without a free place the gearbox goes to a set point, here at about -1.57, though it overlaps
  // the tanks.
  EXPECT_NEAR(last(full).vec3("p").z, -0.37 * 4.24, 1e-9);

  const Dict bare = Design::blank();
  EXPECT_FALSE(add(bare, "elevation_unit") || add(bare, "traverse_unit") || add(bare, "azimuth_stabilizer"));
  while (bare.array("modules").size() < Design::MAX_MODULES)
    bare.array("modules").push(Design::module_at(ModuleKind::ROUND, Vec3(0.0)));
  EXPECT_FALSE(add(bare, "round"));
  // At the limit a module can still take the place of another, since the number does not grow.
  EXPECT_TRUE(Design::add_module(bare, {.kind = ModuleKind::ROUND, .replacing = 5}));
}

TEST_F(Modules, RacksServeAGunThatTheyCanFeed) {
  const Dict design = Design::hull_template(1);
  WeaponLayout::insert(design, "guns",
                       with(WeaponLayout::new_gun(0), {{"mg", Dict{{"model", 0}}}, {"size", 7.62}}));
  add(design, "ammo");
  // The gun inserted last has 7.62, yet the rack is made for 75: it does not simply follow the
  // newest gun.
  EXPECT_EQ(last(design).whole("gun_id"), 0);
  EXPECT_EQ(last(design).real("caliber"), 75);
  EXPECT_EQ(last(design).text("round_type"), "AP");

  WeaponLayout::insert(design, "guns",
                       with(WeaponLayout::new_gun(0), {{"size", 105.0}, {"cannon_template", "howitzer"}}));
  Design::add_module(design, {.kind = ModuleKind::AMMO, .gun_id = 1});
  // Gun 1 was asked for, but the rack goes to gun 2 and takes its caliber and its kind of round
  // from there.
  EXPECT_EQ(last(design).whole("gun_id"), 2);
  EXPECT_EQ(last(design).real("caliber"), 105);
  EXPECT_EQ(last(design).text("round_type"), "HE");
}

TEST_F(Modules, RoundsHangOnWalls) {
  const Dict design = Design::hull_template(3);
  const double wall = Hull::walls(design, 0)->front()[2].d;
  Dict round = Design::module_at(ModuleKind::ROUND, {0.7, 0.1, 0.3});
  Design::snap_round(design, round, 2);
  const Box box = Design::world_bounds(design, round);
  // The round hangs with its side 0.025 off the wall. Its place along the wall stays at the 0.3
  // that it was given, and it lies lengthwise.
  EXPECT_NEAR(box.low.x, -wall + 0.025, 1e-9);
  EXPECT_NEAR(box.center().z, 0.3, 1e-9);
  EXPECT_NEAR(box.size().z, Design::module_size(round).z, 1e-9);

  design.dict("hull").set("front_upper", 60.0);
  Design::snap_round(design, round, 4);
  const Vec3 tip = rotation(round)[2];
  const Vec3 front = Hull::walls(design, 0)->front()[4].normal;
  // The round's axis is at right angles to the plate's normal, so it lies flat against the slope.
  EXPECT_NEAR(dot(tip, front), 0, 1e-9);
  EXPECT_NEAR(tip.x, 0, 1e-9);  // up the slope
  // The same wall with a smaller angle turns the round: its axis now runs along x, to either side.
  design.dict("hull").set("front_upper", 12.0);
  Design::snap_round(design, round, 4);
  EXPECT_NEAR(std::abs(rotation(round)[2].x), 1, 1e-9);  // across

  EXPECT_TRUE(add(design, "round"));
  EXPECT_EQ(last(design).whole("wall"), 3);
  EXPECT_EQ(texts(Design::module_issues(design)), "");
}

TEST_F(Modules, InsideArmourKeepsItsRoom) {
  const Dict design = Design::hull_template(3);
  const auto add_tank = [&] {
    const Dict wide{{"tank_size", Array{0.8, 0.6, 0.8}}};
    Design::add_module(design, {.kind = ModuleKind::FUEL, .configuration = wide});
  };
  // The tank is placed once without the liner, to learn where it would stand.
  add_tank();
  const Box before = Design::world_bounds(design, last(design));

  const auto frames = Plate::frames(design, true);
  const auto right = std::ranges::find(*frames, 3, &MountFrame::face);
  const Dict scheme{
      {"name", "liner"}, {"shell", 0.0}, {"layers", Array{Dict{{"material", "rolled"}, {"mm", 150.0}}}}};
  Dict liner = Composite::make(scheme, 0, true, true);
  liner.merge({{"id", 1.0}, {"width", 1.2}, {"height", 1.2}});
  Plate::attach(liner, *right, {1.31, 0, before.center().z}, true, 0);
  design.array("armor").push(liner);
  // Cleared so that the same tank is placed afresh, now with the liner in its way.
  design.array("modules").clear();
  add_tank();
  const Box after = Design::world_bounds(design, last(design));
  const auto liners = Design::interior_armor_space(design);
  ASSERT_FALSE(liners->empty());
  // The liner does reach into the old place. Otherwise the next check would hold even if the tank
  // had not moved.
  EXPECT_TRUE(liners->front().overlaps(before));
  EXPECT_FALSE(liners->front().overlaps(after));
}

TEST_F(Modules, PartsMoveToAPointInSpace) {
  const Dict design = sample_tank();
  Design::add_module(design, {.kind = ModuleKind::AZIMUTH_STABILIZER});
  // Turned and tilted on purpose: with the frames lined up, a mistake in going from space to the
  // part's own frame could stay unseen.
  design.array("turrets").dict(0).merge({{"yaw", 30.0}, {"tilt", 4.0}});
  design.array("guns").dict(0).merge({{"tilt", 7.0}, {"trunnion_z", 0.1}});
  const DesignContext context(design);
  // Seen from the gun's mount, the stabilizer has a fixed seat, whatever the tilt and the trunnion
  // are.
  const Vec3 seat = WeaponLayout::gun_mount(context, design.array("guns").dict(0)).inverse() *
                    Design::part_local(context, last(design)).origin;
  EXPECT_LT(length(seat - Vec3(-0.32, -0.14, 0.48)), 1e-9);
  // Covers modules in several places; 11 is the stabilizer, added behind the 11 of the sample
  // tank.
  for (const int index : {0, 1, 3, 6, 11}) {
    const Dict part = design.array("modules").dict(index);
    const Vec3 goal = Design::part_pose(context, part).origin + Vec3(0.1, 0.2, -0.3);
    // Writes the new place into the part, so the pose read from the same part next must give the
    // goal.
    Design::set_part_point(context, part, goal);
    EXPECT_LT(distance(Design::part_pose(context, part).origin, goal), 1e-9) << part.text("type");
  }
}

TEST_F(Modules, GunsSweepTheirRoom) {
  const Dict design = sample_tank();
  Dict gun = design.array("guns").dict(0), turret = design.array("turrets").dict(0);
  EXPECT_FALSE(Design::weapon_parts(gun, design).recoil_unit.cradle_axis);
  // In the low turret the recoil unit gets a cradle axis, which has to lie farther out than half
  // the width of the breech.
  turret.set("height", 0.6);
  const Design::GunPieces low = Design::weapon_parts(gun, design);
  ASSERT_TRUE(low.recoil_unit.cradle_axis);
  EXPECT_GT(*low.recoil_unit.cradle_axis, low.breech.size.x / 2);

  const auto swept = Design::gun_sweep_parts(design);
  ASSERT_EQ(swept.size(), 6u);
  // The swept box covers the way of the recoil as well, so it is longer than the breech at rest.
  EXPECT_GT(swept[0].box.size().z, low.breech.size.z + 0.1);
  // With the muzzle down the breech rises.
  const auto breech_height = [&](int i) { return transformed(swept[i].box, swept[i].pose).high.y; };
  EXPECT_GT(breech_height(0), breech_height(1));

  std::map<int, WeaponProfile> profiles;
  profiles[2].stroke = 1;
  // The stroke is added in full to the length: a breech of 0.5 with a stroke of 1 would sweep 1.5.
  EXPECT_NEAR(Design::gun_sweep_parts(design, profiles)[0].box.size().z, low.breech.size.z + 1, 1e-9);
}

}  // namespace
}  // namespace tess
