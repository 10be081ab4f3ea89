/*
 * Puts together the design of one medium tank and returns it as a Dict. A Yard takes the hull's
 * measures first, then armor, tracks, turret, gun, modules, weapons and fittings, and design()
 * hands over the result at the end. The turret and the gun each come back as a number that later
 * calls need to attach things to them, so these two have to be made in that order and before
 * whatever hangs on them. The hull itself goes by 0. Forward is -z: the driver sits at -1.82, the
 * engine at 1.55.
 */
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

using enum ModuleKind;

// The workhorse of the middle war years: tall, roomy, easy to build and to mend.
Dict assault_tank() {
  Yard yard("攻城槌 突击坦克", Yard::MEDIUM,
            {{"length", 5.7},
             {"width", 2.62},
             {"height", 1.62},
             {"nose", 0.0},
             {"tail", 0.0},
             {"roof", 0.04},
             {"recess", 0.46},
             {"shoulder", 0.5},
             {"front_upper", 47.0},
             {"front_lower", 40.0},
             {"front_upper_share", 0.66},
             {"rear_upper", 10.0},
             {"rear_lower", 10.0}});
  yard.hull().remove("outline");
  yard.armor(0, 50, {{0, 19}, {1, 13}, {4, 80}, {5, 80}});
  // Designated fields must keep the order in which their struct declares them, or this doesn't
  // compile.
  yard.tracks({.wheels = 6,
               .radius = 0.26,
               .front = -0.31,
               .rear = 0.31,
               .road = "RW02",
               .drive = "DS02",
               .idler = "ID01",
               .roller = "RR01",
               .running = {{"offset", 1.13},
                           {"width", 0.42},
                           {"layout_type", 1.0},
                           {"return_rollers", 3.0},
                           {"drive_radius", 0.3},
                           {"idler_radius", 0.28},
                           {"drive_lift", 0.32},
                           {"idler_lift", 0.3},
                           {"end_gap", 0.55},
                           {"rest", 0.45},
                           {"gear", 6.3},
                           {"speed", 11.5}}});
  const int turret = yard.turret(5, {{"width", 2.3},
                                     {"length", 2.45},
                                     {"height", 0.86},
                                     {"p", Array{0.0, 0.0, -0.25}},
                                     {"ring_diameter", 2.05},
                                     {"ring_height", 0.07},
                                     {"cast", Dict{{"tuck", 0.06}}}});
  yard.armor(turret, 63, {{0, 25}, {4, 110}, {5, 110}});
  // Depression is given as a negative angle, so the gun moves from -10 to 20. The number returned
  // here serves the elevation unit, the coaxial machine gun and the sight below.
  const int gun = yard.gun(turret, GunFamily::RIFLED,
                           {{"size", 90.0},
                            {"calibers", 50.0},
                            {"profile", 3.0},
                            {"wall", 22.0},
                            {"shield_style", 3.0},
                            {"elevation", 20.0},
                            {"depression", -10.0},
                            {"p", Array{0.0, 0.0, 0.1}},
                            {"trunnion_z", -0.06}});

  yard.module(ENGINE, {.at = Vec3(0, -0.2, 1.55), .fields = engine("radial_gas", {.power = 2})});
  // With no place given here, it is left to the yard, as with the extinguisher.
  yard.module(GEARBOX);
  yard.module(RADIATOR, {.at = Vec3(0, -0.2, 2.3), .fields = {{"radiator_model", 1.0}}});
  yard.module(DRIVER, {.at = Vec3(-0.53, -0.14, -1.82)});
  yard.module(RADIO_OPERATOR, {.at = Vec3(0.5, -0.14, -1.4)});
  yard.module(TRAVERSE_UNIT, {.host = turret});
  // This place is small because it counts from the gun, not from the hull's middle.
  yard.module(ELEVATION_UNIT, {.gun = gun, .at = Vec3(0, 0, 0.06)});
  yard.module(GUNNER, {.at = Vec3(0.48, -0.2, -0.07)});
  yard.module(COMMANDER, {.at = Vec3(0.44, 0.1, 0.5)});
  // Alone on the left, across the gun from the gunner and the commander. The roof follows this:
  // the round hatch at x -0.4 is on the loader's side, the cupola at 0.38 on the commander's.
  yard.module(LOADER, {.zone = "ring", .host = turret, .at = Vec3(-0.46, 0.1, 0.1)});
  // So few in each that one that burns doesn't tear the vehicle apart.
  for (const double x : {-0.94, 0.94}) {
    // Two racks of 8 on either side make 32 rounds, 16 of each kind. Their places are 0.78 apart
    // in z and each is 0.76 long, which leaves 0.02 between them, so a longer rack needs new
    // places too.
    yard.module(AMMO, {.at = Vec3(x, 0.36, 0.14), .fields = rack({0.5, 0.62, 0.76}, 8, "APHE")});
    yard.module(AMMO, {.at = Vec3(x, 0.36, -0.64), .fields = rack({0.5, 0.62, 0.76}, 8, "APCBC")});
  }
  yard.module(FUEL, {.at = Vec3(-0.97, 0.37, 1.6), .fields = tank({0.45, 0.6, 1.1})});
  yard.module(FUEL, {.at = Vec3(0.97, 0.37, 1.6), .fields = tank({0.45, 0.6, 1.1})});
  yard.module(FUEL, {.at = Vec3(-0.6, -0.39, 0.0), .fields = tank({0.25, 0.7, 2.0})});
  yard.module(EXTINGUISHER);

  // At x 0.5, in front of the radio operator, who has the same x.
  yard.machine_gun(0, 4, MG::BALL, 0, {{"p", Array{0.5, 0.0, 0.1}}, {"mount_height", 0.62}});
  yard.machine_gun(turret, 4, MG::COAX, gun);
  yard.optic(2, 0, {-0.14, 0.8, -1.72});
  yard.hatch("hatch_rectangular", 0, {-0.6, -1.5}, {{"width", 0.55}, {"length", 0.55}});
  yard.hatch("hatch_rectangular", 0, {0.6, -1.5}, {{"width", 0.55}, {"length", 0.55}});
  yard.hatch("cupola_american", turret, {0.38, 0.25},
             {{"width", 0.7}, {"length", 0.7}, {"height", 0.18}, {"bracket", 3.0}});
  yard.hatch("hatch_round", turret, {-0.4, 0.25}, {{"width", 0.56}, {"length", 0.56}});
  yard.machine_gun(turret, 2, MG::ROOF);
  // A place names the part, its face and a point. Face and point have to agree: 2 goes with x -2,
  // 3 with x 2, 0 with y 1. Such points may lie well outside the hull, whose half width is 1.31.
  yard.accessory("exhaust_twin", {0, 6, {0, 0.42, 4}});
  yard.accessory("antenna", {turret, 0, {-0.3, 1, 0.8}});
  // Ties the sight to the main gun by its number, as a double like the other numeric fields.
  yard.accessory("opt03", {turret, 0, {0.55, 1, -0.35}}, {{"sight_weapon", double(gun)}});
  for (const double x : {-0.85, 0.0}) yard.accessory("dec018", {0, 4, {x, 0.0, -2.6}});
  yard.accessory("spare", {0, 3, {2, 0.3, -1.0}});
  yard.accessory("tow_cable", {0, 2, {-2, 0.3, -0.8}});
  yard.accessory("pioneer", {0, 2, {-2, 0.3, 0.6}});
  yard.accessory("log", {0, 3, {2, 0.2, 0.8}});
  yard.accessory("dec067", {0, 0, {0.85, 1, 2.3}});
  yard.accessory("dec026", {0, 0, {-0.08, 1, 2.45}});
  yard.accessory("dec017", {0, 0, {-1.0, 1, 2.3}});
  yard.accessory("toolbox", {0, 0, {-0.95, 1, 1.2}});
  yard.livery("CAM_A_002");
  return yard.design();
}

}  // namespace tess
