/*
 * Builds two light vehicles for the same task, one on tracks with a tank gun and one on eight
 * wheels with an automatic cannon. Both functions go the same way: hull and armour, running gear,
 * turret, gun, modules, openings, accessories, livery, and at the end the finished design. The ids
 * returned for turret and gun tie the later parts to their hosts, so those two calls come before
 * whatever uses them. Positions count from the middle of the host, with x to the right, y up and
 * the front at negative z. Points for accessories are rough: they are moved onto the named face.
 */
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

using enum ModuleKind;

// A light tank for garrisons and convoys: quick, cheap, thin.
Dict security_tank_a() {
  Yard yard("石貂 A 警备坦克", Yard::LIGHT,
            {{"length", 5.5},
             {"width", 2.56},
             {"height", 1.2},
             {"nose", 0.0},
             {"tail", 0.0},
             {"roof", 0.0},
             {"recess", 0.42},
             {"shoulder", 0.58},
             {"front_upper", 60.0},
             {"front_lower", 45.0},
             {"front_upper_share", 0.52},
             {"rear_upper", 8.0},
             {"rear_lower", 14.0}});
  yard.hull().remove("outline");
  // The pairs name a face and its thickness. As the accessories below show, 0 is the top, 4 the
  // front and 6 the rear; 2 and 3 are the left and right sides, which this list leaves out.
  yard.armor(0, 25, {{0, 12}, {1, 10}, {4, 65}, {5, 40}});
  // The drive is at the rear, and the gearbox below stands there too, at z = 2.275. Move one and
  // the other has to follow.
  yard.tracks({.wheels = 5,
               .radius = 0.33,
               .front = -0.32,
               .rear = 0.28,
               .road = "RW08",
               .drive = "DS02",
               .idler = "ID04",
               .roller = "RR02",
               .running = {{"offset", 1.12},
                           {"width", 0.44},
                           {"return_rollers", 3.0},
                           {"rear_drive", true},
                           {"drive_radius", 0.28},
                           {"idler_radius", 0.27},
                           {"drive_lift", 0.24},
                           {"idler_lift", 0.2},
                           {"end_gap", 0.46},
                           {"rest", 0.42},
                           {"gear", 5.9},
                           {"speed", 17.0}}});
  // The outline lists its corners in order round the turret, and each corner has a partner with
  // the opposite x. Change them in pairs, or the turret becomes lopsided.
  const int turret = yard.turret(
      2, {{"width", 1.98},
          {"length", 2.75},
          {"height", 0.76},
          {"p", Array{0.0, 0.0, 0.0}},
          {"ring_diameter", 1.8},
          {"ring_height", 0.06},
          {"side_slope", 18.0},
          {"end_slope", 12.0},
          {"outline", Array{Array{-0.27, -0.42}, Array{0.27, -0.42}, Array{0.5, -0.1}, Array{0.48, 0.18},
                            Array{0.34, 0.56}, Array{-0.34, 0.56}, Array{-0.48, 0.18}, Array{-0.5, -0.1}}}});
  yard.armor(turret, 25, {{0, 12}, {1, 12}, {4, 85}, {5, 85}});
  // The id is needed below by the elevation unit, the coaxial machine gun and the sight. The
  // barrel of 54 calibres at 85 mm is about 4.6 m long.
  const int gun = yard.gun(turret, GunFamily::RIFLED,
                           {{"size", 85.0},
                            {"calibers", 54.0},
                            {"profile", 1.0},
                            {"wall", 18.0},
                            {"muzzle_device", 2.0},
                            {"elevation", 18.0},
                            {"depression", -10.0},
                            {"p", Array{0.0, 0.0, 0.1}},
                            {"trunnion_z", -0.06}});
  yard.module(ENGINE, {.at = Vec3(0, -0.1, 1.42), .fields = engine("v_gas", {.cylinders = 8})});
  yard.module(GEARBOX, {.at = Vec3(0, -0.25, 2.275), .fields = {{"gearbox_model", 1.0}}});
  yard.module(RADIATOR, {.at = Vec3(0, 0.3, 2.28), .fields = {{"tilt", 90.0}, {"radiator_model", 1.0}}});
  yard.module(DRIVER, {.at = Vec3(-0.4, -0.1, -1.5)});
  yard.module(TRAVERSE_UNIT, {.host = turret});
  yard.module(ELEVATION_UNIT, {.gun = gun, .at = Vec3(0, 0, 0.05)});
  yard.module(GUNNER, {.at = Vec3(0.44, -0.24, 0.03)});
  // He serves the radio, too.
  yard.module(COMMANDER, {.at = Vec3(0.32, -0.34, 0.42), .fields = {{"pose", 1.0}, {"duties", 16.0}}});
  // The loader stands to the left of the gun in the turret ring, while gunner and commander sit to
  // the right.
  yard.module(LOADER, {.zone = "ring", .host = turret, .at = Vec3(-0.4, 0.06, 0.12)});
  yard.module(AMMO, {.at = Vec3(0.42, -0.2, -1.4), .fields = rack({0.6, 0.6, 0.82}, 12, "APFSDS")});
  // The steps of 0.76 m leave 0.02 m between racks that are 0.74 m long. Just the foremost, at z =
  // -0.56, has APCBC; the other two hold APHE.
  for (const double z : {-0.56, 0.2, 0.96}) {
    yard.module(AMMO,
                {.at = Vec3(-1.03, 0.34, z), .fields = rack({0.4, 0.4, 0.74}, 8, z < 0 ? "APCBC" : "APHE")});
  }
  // Fills the right side opposite the racks, from z = 0.2 to 1.6.
  yard.module(FUEL, {.at = Vec3(1.03, 0.34, 0.9), .fields = tank({0.4, 0.4, 1.4})});
  yard.module(FUEL, {.at = Vec3(-0.69, -0.19, 0.16), .fields = tank({0.25, 0.7, 1.4})});
  yard.module(EXTINGUISHER);
  yard.machine_gun(turret, 3, MG::COAX, gun);
  yard.optic(0, 0, {-0.4, 0.4, -2.0});
  // The two numbers are x and z; Yard::hatch finds the height by dropping onto the roof. The hatch
  // lies close to the driver, who sits at x = -0.4 and z = -1.5.
  yard.hatch("hatch_round", 0, {-0.5, -1.4}, {{"width", 0.55}, {"length", 0.55}});
  yard.hatch("cupola_american", turret, {0.35, 0.3},
             {{"width", 0.66}, {"length", 0.66}, {"height", 0.18}, {"bracket", 3.0}});
  yard.hatch("hatch_round", turret, {-0.4, 0.3}, {{"width", 0.56}, {"length", 0.56}});
  yard.machine_gun(turret, 2, MG::ROOF);
  // Ids are stored in a Dict as double, hence the cast.
  yard.accessory("opt03", {turret, 0, {0.5, 1, -0.4}}, {{"sight_weapon", double(gun)}});
  // x = 2 lies well outside the hull, whose half width is 1.28. The point is then pulled in to
  // face 3, and what counts is its height and its place along the side.
  yard.accessory("exhaust_box", {0, 3, {2, 0.3, 1.9}});
  yard.accessory("antenna", {turret, 0, {-0.3, 1, 1.2}});
  yard.accessory("dec026", {turret, 6, {0, 0.5, 3}});
  yard.accessory("spare", {0, 4, {0.1, 0.1, -2.5}});
  yard.accessory("pioneer", {0, 2, {-3, 0.35, -0.6}});
  yard.accessory("toolbox", {0, 6, {0.6, 0.3, 4}});
  // The tilt is the same 18 as the turret's `side_slope`, so look at both when one changes. The
  // fields are merged before the mirror image is made, and the left one gets the tilt as well.
  yard.accessory("dec034", {turret, 3, {1.0, 0.6, 0.6}}, {{"tilt", 18.0}}, Sides::BOTH);
  yard.accessory("tow_cable", {0, 3, {3, 0.35, 0.2}});
  yard.accessory("dec017", {0, 0, {-0.85, 1, 2.3}});
  yard.accessory("crate", {0, 0, {0.75, 1, 2.3}});
  yard.livery("CAM_A_004");
  return yard.design();
}

// The same task on eight wheels: a patrol vehicle with an automatic cannon.
Dict security_tank_b() {
  Yard yard("石貂 B 轮式警备车", Yard::FREE,
            {{"length", 7.0},
             {"width", 2.8},
             {"height", 1.46},
             {"front_upper", 60.0},
             {"front_lower", 48.0},
             {"front_upper_share", 0.46},
             {"rear_upper", 0.0},
             {"rear_lower", 30.0},
             {"roof", 0.14},
             {"recess", 0.4},
             {"shoulder", 0.52}});
  yard.armor(0, 20, {{0, 12}, {1, 14}, {4, 65}, {5, 40}});
  // Four axles give the eight wheels. With a gauge of 2.44 and tyres of 0.37 the outer edges lie
  // about 1.405 m from the middle, level with the hull's half width of 1.4.
  yard.axles(4, {{"gauge", 2.44}, {"y", -0.2}, {"susp", 2.0}},
             {{"radius", 0.57}, {"width", 0.37}, {"tire", 1.0}});
  // On the tracked tank the speed goes in with the tracks; here there is no such call, so it is
  // merged into the running gear directly.
  yard.running().merge({{"speed", 14.0}});
  // Follows axles(), which puts in the wheels that the arches are for.
  yard.cut_wheel_arches(2);
  const int turret =
      yard.turret(4, {{"width", 2.05},
                      {"length", 2.6},
                      {"height", 0.66},
                      {"p", Array{0.0, 0.0, -0.1}},
                      {"ring_diameter", 1.7},
                      {"ring_height", 0.06},
                      {"side_slope", 24.0},
                      {"end_slope", 16.0},
                      {"outline", Array{Array{-0.26, -0.46}, Array{0.26, -0.46}, Array{0.5, -0.08},
                                        Array{0.42, 0.54}, Array{-0.42, 0.54}, Array{-0.5, -0.08}}}});
  yard.armor(turret, 20, {{0, 12}, {1, 10}, {4, 75}, {5, 75}});
  // The first set of fields describes the gun, the second its feed. The barrel of 95 calibres at
  // 45 mm is about 4.3 m long.
  const int gun = yard.autocannon(turret,
                                  {{"size", 45.0},
                                   {"calibers", 95.0},
                                   {"profile", 2.0},
                                   {"mount_height", 0.43},
                                   {"elevation", 21.0},
                                   {"depression", -8.0},
                                   {"p", Array{0.0, 0.0, 0.2}},
                                   {"trunnion_z", -0.15}},
                                  {{"feed", 1.0}, {"capacity", 15.0}});

  yard.module(ENGINE,
              {.at = Vec3(0, -0.25, 2.1), .fields = engine("v_diesel", {.power = 2, .cylinders = 8})});
  yard.module(GEARBOX, {.at = Vec3(0, -0.42, 1.25), .fields = {{"gearbox_model", 1.0}}});
  yard.module(RADIATOR);
  yard.module(DRIVER, {.at = Vec3(-0.42, 0.0, -1.62)});
  yard.module(ELECTRIC_TRAVERSE_UNIT, {.host = turret});
  yard.module(ELECTRIC_ELEVATION_UNIT, {.gun = gun, .at = Vec3(0.4, 0, 0.2)});
  // The two stabilizers share a height and a depth and stand 0.2 m apart, at x = -0.1 and 0.1.
  yard.module(AZIMUTH_STABILIZER, {.gun = gun, .at = Vec3(-0.1, -0.05, 0.1)});
  yard.module(ELEVATION_STABILIZER, {.gun = gun, .at = Vec3(0.1, -0.05, 0.1)});
  yard.module(GUNNER);
  yard.module(COMMANDER);
  yard.module(RADIO_OPERATOR);
  // Two equal calls on purpose, for two racks. They name the gun they belong to, which the racks
  // of the tracked tank do not, and give no place.
  yard.module(AMMO, {.gun = gun, .fields = rack({0.5, 0.5, 0.6}, 48, "APDS")});
  yard.module(AMMO, {.gun = gun, .fields = rack({0.5, 0.5, 0.6}, 48, "APDS")});
  yard.module(FUEL, {.fields = tank({0.4, 0.6, 0.9})});
  yard.module(FUEL, {.at = Vec3(0.43, -0.38, -0.21), .fields = tank({0.35, 0.55, 1.4})});
  yard.module(POWER_MODULE);
  yard.module(EXTINGUISHER);
  yard.machine_gun(turret, 3, MG::COAX, gun);
  yard.optic(3, 0, {-0.05, 0.8, -2.2});
  yard.hatch("hatch_rectangular", 0, {-0.55, -1.95}, {{"width", 0.55}, {"length", 0.6}});
  yard.hatch("cupola_modern", turret, {0.4, 0.3}, {{"width", 0.62}, {"length", 0.62}});
  yard.hatch("hatch_rectangular", turret, {-0.4, 0.3}, {{"width", 0.55}, {"length", 0.55}});
  yard.accessory("exhaust_box", {0, 3, {2, 0.56, 2.6}});
  yard.accessory("th01", {turret, 0, {-0.45, 1, -0.35}}, {{"sight_weapon", double(gun)}});
  yard.accessory("laser_rangefinder", {turret, 0, {0.45, 1, -0.4}});
  yard.accessory("opt06", {turret, 0, {0.05, 1, -0.55}}, {{"sight_weapon", double(gun)}});
  // Two calls instead of Sides::BOTH, because the places differ: the right one sits at z = 1.2,
  // well ahead of the exhaust box at 2.6.
  yard.accessory("dec034", {0, 2, {-2, 0.56, 2.0}});
  yard.accessory("dec034", {0, 3, {2, 0.56, 1.2}});
  yard.accessory("dec017", {0, 0, {-0.85, 1, 2.2}});
  // Shares the rear face with the next accessory: one goes 0.5 m to the right, the other as far to
  // the left.
  yard.accessory("spare_wheel", {0, 6, {0.5, 0.4, 5}});
  yard.accessory("dec031", {0, 6, {-0.5, 0.3, 5}});
  // The empty fields leave the aim that Yard::accessory works out, and the left launcher is its
  // mirror image.
  yard.accessory("smoke_launcher", {turret, 3, {1, 0.45, 0.3}}, {}, Sides::BOTH);
  // Stands on the hull and not on the turret, so its host is 0.
  yard.accessory("antenna", {0, 0, {-0.9, 1, 2.9}});
  yard.livery("CAM_C_005");
  return yard.design();
}

}  // namespace tess
