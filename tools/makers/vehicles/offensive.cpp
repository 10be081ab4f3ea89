/*
 * Builds the designs of two tanks that share one body. The constructor of a common struct lays
 * down hull, armour, tracks, turret, gun, crew, stores and openings through a Yard and keeps the
 * ids of turret and gun. Each public function then constructs that body with its own engine tuning
 * and barrel, uses the ids to add sights and other fittings, picks a livery and returns the yard's
 * design. Skirts have to come before fender loads, because a load is set on the cover that the
 * skirts leave in the design.
 */
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

using enum ModuleKind;

namespace {

// A medium tank of the early cold war: low, simple, with a rounded cast turret. Thousands
// were built, and many are still being improved.
struct Offensive {
  Yard yard;
  // Both stay 0 until the constructor body has made turret and gun. As a host, 0 means the hull,
  // so a call that used `turret` too early would land on the hull.
  int turret = 0, gun = 0;

  Offensive(std::string_view name, const Tuning& diesel, const Dict& barrel)
      : yard(name, Yard::MEDIUM,
             {{"length", 6.0},
              {"width", 2.2},
              {"height", 1.12},
              {"nose", 0.0},
              {"tail", 0.0},
              {"roof", 0.0},
              {"recess", 0.0},
              {"front_upper", 60.0},
              {"front_lower", 55.0},
              {"front_upper_share", 0.54},
              {"rear_upper", 0.0},
              {"rear_lower", 17.0}}) {
    yard.hull().remove("outline");
    yard.armor(0, 90, {{0, 30}, {1, 20}, {4, 140}, {5, 100}, {6, 45}, {7, 30}});
    yard.tracks({.wheels = 5,
                 .radius = 0.41,
                 .front = -0.345,
                 .rear = 0.27,
                 .road = "RW06",
                 .drive = "DS03",
                 .idler = "ID02",
                 .roller = "RR03",
                 .running = {{"offset", 1.33},
                             {"width", 0.58},
                             {"return_rollers", 0.0},
                             {"rear_drive", true},
                             {"drive_radius", 0.31},
                             {"idler_radius", 0.3},
                             {"drive_lift", 0.2},
                             {"idler_lift", 0.22},
                             {"end_gap", 0.62},
                             {"rest", 0.41},
                             {"mount_y", 0.08},
                             {"gear", 6.5},
                             {"speed", 14.2}}});
    // The ring of 1.95 m has to fit the hull's width of 2.2 m, which leaves 0.125 m on either
    // side.
    turret = yard.turret(6, {{"width", 2.3},
                             {"length", 2.55},
                             {"height", 0.84},
                             {"p", Array{0.0, 0.0, -0.3}},
                             {"ring_diameter", 1.95},
                             {"ring_height", 0.06},
                             {"cast", Dict{{"tuck", 0.05}, {"bulge", 0.12}, {"flat", 0.55}, {"dome", 0.6}}}});
    yard.armor(turret, 130, {{0, 30}, {1, 30}, {4, 160}, {5, 160}, {6, 65}, {7, 65}});
    gun = yard.gun(turret, GunFamily::RIFLED, [&] {
      Dict fields{
          {"elevation", 12.0}, {"depression", -5.0}, {"p", Array{0.0, 0.0, 0.12}}, {"trunnion_z", -0.04}};
      // Merged after the common fields, so an entry in `barrel` can also replace an elevation or a
      // mounting point.
      fields.merge(barrel);
      return fields;
    }());

    yard.module(ENGINE, {.at = Vec3(0, -0.1, 1.64), .fields = engine("v_diesel", diesel)});
    yard.module(GEARBOX, {.at = Vec3(0, -0.28, 2.5)});
    yard.module(RADIATOR, {.at = Vec3(0, 0.15, 2.5), .fields = {{"tilt", 90.0}, {"radiator_model", 1.0}}});
    yard.module(DRIVER, {.at = Vec3(-0.5, -0.12, -1.5)});
    yard.module(TRAVERSE_UNIT, {.host = turret});
    yard.module(ELEVATION_UNIT, {.gun = gun, .at = Vec3(0, 0, 0.05)});
    yard.module(GUNNER, {.at = Vec3(-0.47, -0.2, -0.04)});
    // He serves the radio, too.
    yard.module(COMMANDER, {.at = Vec3(-0.4, -0.1, 0.5), .fields = {{"pose", 2.0}, {"duties", 16.0}}});
    yard.module(LOADER,
                {.zone = "ring", .host = turret, .at = Vec3(0.42, -0.1, 0.15), .fields = {{"pose", 2.0}}});
    yard.module(FUEL, {.at = Vec3(0.35, -0.2, -1.98), .fields = tank({0.7, 0.55, 0.56})});
    for (const double x : {-0.85, 0.85})
      yard.module(FUEL, {.at = Vec3(x, -0.14, 1.76), .fields = tank({0.35, 0.7, 1.4})});
    yard.module(AMMO, {.at = Vec3(0.62, -0.18, -1.29), .fields = rack({0.66, 0.66, 0.78}, 16, "APCBC")});
    for (const double x : {-0.46, 0.46}) {  // across the hull, before the engine
      // The yaw turns the rack's 0.76 m side across the hull. Around x = 0.46 it then reaches from
      // 0.08 to 0.84, so the pair leaves 0.16 m free in the middle.
      Dict fields = rack({0.34, 0.72, 0.76}, 10, x < 0 ? "APHE" : "APCBC");
      fields.set("yaw", 90.0);
      yard.module(AMMO, {.at = Vec3(x, -0.14, 0.82), .fields = fields});
    }
    yard.module(EXTINGUISHER);

    yard.machine_gun(turret, 3, MG::COAX, gun);
    yard.optic(3, 0, {-0.18, 0.7, -1.86});
    yard.hatch("hatch_oval", 0, {-0.7, -1.72}, {{"width", 0.55}, {"length", 0.55}});
    yard.hatch("cupola_soviet", turret, {-0.42, 0.3}, {{"width", 0.7}, {"length", 0.7}});
    yard.hatch("hatch_oval", turret, {0.42, 0.3}, {{"width", 0.58}, {"length", 0.64}});
    // The point lies behind the hull on purpose: half of 6 m is 3, and z is 4. Yard::spot moves it
    // to the nearest place on face 6.
    yard.accessory("exhaust_recessed", {0, 6, {-0.75, 0.4, 4}});
    yard.accessory("antenna", {turret, 0, {0, 1, 0.95}});
  }
};

}  // namespace

Dict offensive_tank() {
  Offensive tank("长风 进攻坦克", {},
                 {{"size", 100.0}, {"calibers", 54.0}, {"profile", 1.0}, {"wall", 28.0}});
  Yard& yard = tank.yard;
  // Must precede the fender loads below, which give up when no track cover is in the design. The
  // last argument changes the cover's own fields after the computed fold lengths are set.
  yard.skirts(9, {{"height", 0.5}, {"thickness", 4.0}}, {{"mid_depth", 0.22}});
  yard.machine_gun(tank.turret, 2, MG::FREE);
  yard.fender_load("dec028", -1.7);
  yard.fender_load("dec030", 0.6);
  yard.fender_load("toolbox", 1.7);
  yard.accessory("drum", {0, 6, {0.55, 0.25, 4}});
  yard.accessory("log", {0, 7, {0, -0.4, 4}});
  yard.accessory("opt04", {tank.turret, 0, {0.12, 1, -0.55}}, {{"sight_weapon", double(tank.gun)}});
  yard.livery("CAM_S_004");
  return yard.design();
}

// The same tank thirty years later: another gun, eyes for the night and a coat of bricks.
Dict offensive_tank_modernized() {
  Offensive tank("长风改 进攻坦克", {.power = 2, .displacement = 2},
                 {{"size", 105.0}, {"calibers", 55.0}, {"profile", 1.0}, {"wall", 26.0}});
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  // Repeats the constructor's values except on face 4, which gets 150 instead of 140.
  yard.armor(0, 90, {{0, 30}, {1, 20}, {4, 150}, {5, 100}, {6, 45}, {7, 30}});
  yard.module(POWER_MODULE);
  yard.module(ELEVATION_STABILIZER, {.gun = tank.gun});
  yard.module(AZIMUTH_STABILIZER, {.gun = tank.gun, .at = Vec3(0, -0.1, 0.2)});
  yard.skirts(11, {{"height", 0.74}, {"thickness", 10.0}});
  // Six columns by four rows, centred on x = 0, so the grid is symmetrical by itself.
  yard.tiles(0, {0, 4, {0, 0.1, -2.7}}, {6, 4});
  // Each angle gives a tile on the right and its mirror image on the left, eight in a row. The
  // upper row starts 2 degrees further round.
  yard.girdle(0, turret, 0.28, {24, 40, 56, 72});
  yard.girdle(0, turret, 0.5, {26, 42, 58, 74});
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, 0.6}}, {}, Sides::BOTH);
  yard.accessory("laser_rangefinder", {turret, 0, {0.63, 1, -0.3}});
  yard.accessory("opt06", {turret, 0, {-0.13, 1, -0.6}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("nv02", {turret, 0, {0.22, 1, -0.5}}, {{"sight_weapon", double(tank.gun)}});
  // Placed exactly at this pose relative to the turret, without a search for a face.
  yard.loose("dec033", turret, pose_at({0, 0.25, 1.6}, {0, 180, 0}));
  yard.fender_load("dec028", 0.6);
  yard.fender_load("dec028", 1.9);
  yard.livery("CAM_C_004");
  return yard.design();
}

}  // namespace tess
