/*
 * Builds one heavy tank, step by step, in a Yard and returns its design. Hull, armour and tracks
 * come first, then turret and gun, whose numbers the later calls need as host or gun. Engine,
 * crew, rounds and fuel follow inside, then weapons, hatches and fittings outside. Places along
 * the vehicle are given in z, which grows towards the rear.
 */
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

using enum ModuleKind;

// A heavy tank of the last years of the war: a long gun behind plain thick plates, on
// interleaved wheels.
Dict heavy_assault_tank() {
  Yard yard("铁砧 重型突击坦克", Yard::HEAVY,
            {{"length", 6.9},
             {"width", 3.55},
             {"height", 1.46},
             {"nose", 0.0},
             {"tail", 0.0},
             {"roof", 0.1},
             {"recess", 0.8},
             {"shoulder", 0.5},
             {"front_upper", 50.0},
             {"front_lower", 50.0},
             {"front_upper_share", 0.58},
             {"rear_upper", 0.0},
             {"rear_lower", 30.0}});
  yard.hull().remove("outline");
  yard.armor(0, 80, {{0, 40}, {1, 25}, {4, 140}, {5, 100}, {8, 25}});
  // Taken as shares of the 6.9 m length, front and rear put 4.49 m between the outer wheels, or
  // 0.56 m from one to the next. Wheels of 0.8 m across fit in that only interleaved. The belt's
  // thickness also counts in the clearance check_ends asks of the end wheels.
  yard.tracks({.wheels = 9,
               .radius = 0.4,
               .front = -0.31,
               .rear = 0.34,
               .road = "RW04",
               .drive = "DS01",
               .idler = "ID01",
               .roller = "RR01",
               .running = {{"belt_thickness", 0.06},  // its engine could not carry more
                           {"offset", 1.42},
                           {"width", 0.74},
                           {"return_rollers", 0.0},
                           {"drive_lift", 0.3},
                           {"idler_lift", 0.22},
                           {"end_gap", 0.4}},
               .arrangement = TrackWheels::Arrangement::INTERLEAVED});

  const int turret =
      yard.turret(2, {{"width", 2.1},
                      {"length", 3.1},
                      {"height", 0.84},
                      {"p", Array{0.0, 0.0, 0.05}},
                      {"side_slope", 20.0},
                      {"end_slope", 9.0},
                      {"outline", Array{Array{-0.3, -0.5}, Array{0.3, -0.5}, Array{0.5, -0.1},
                                        Array{0.46, 0.5}, Array{-0.46, 0.5}, Array{-0.5, -0.1}}}});
  yard.armor(turret, 80, {{0, 44}, {4, 160}, {5, 160}});
  // 71 calibres of 88 mm make a barrel of 6.25 m. Elevation and depression also set the range
  // through which collisions.cpp moves the mantlet, so widening them can bring it against
  // something on the turret.
  const int gun = yard.gun(turret, GunFamily::RIFLED,
                           {{"size", 88.0},
                            {"calibers", 71.0},
                            {"wall", 34.0},
                            {"muzzle_device", 1.0},
                            {"shield_style", 4.0},
                            {"elevation", 14.0},
                            {"depression", -8.0},
                            {"trunnion_z", 0.08}});

  // The gearbox lies in the nose, far from the engine at z 2.1, and rear_drive is not set for
  // these tracks.
  yard.module(GEARBOX, {.at = Vec3(0, -0.46, -2.38)});
  yard.module(ENGINE, {.at = Vec3(0, -0.2, 2.1), .fields = engine("v_gas", {.size = 2, .cylinders = 12})});
  yard.module(RADIATOR, {.at = Vec3(1.2, 0.36, 2.2), .fields = {{"radiator_model", 1.0}, {"yaw", 90.0}}});
  // Driver and radio operator sit side by side at x -0.55 and 0.55. Their hatches, the driver's
  // optic and the ball machine gun further down follow these sides, so a seat can't change sides
  // alone.
  yard.module(DRIVER, {.at = Vec3(-0.55, -0.05, -1.75)});
  yard.module(RADIO_OPERATOR, {.at = Vec3(0.55, -0.05, -1.75)});
  yard.module(TRAVERSE_UNIT, {.host = turret});
  yard.module(ELEVATION_UNIT, {.gun = gun, .at = Vec3(0, 0, 0.14)});
  yard.module(GUNNER, {.at = Vec3(-0.42, -0.2, -0.1)});
  yard.module(COMMANDER, {.at = Vec3(-0.38, 0.1, 0.45)});
  // The loader has the other side of the gun from gunner and commander, who sit one behind the
  // other.
  yard.module(LOADER, {.zone = "ring", .host = turret, .at = Vec3(0.42, 0.1, 0.1)});
  // So few in each that one that burns doesn't tear the vehicle apart.
  for (const double x : {-1.23, 1.23}) {
    // Both sides together hold 34 rounds: 14 APHE here and 20 APCBC in the racks before them.
    // Racks 0.7 long at z 0.2 and -0.6 leave 0.1 between them.
    yard.module(AMMO, {.at = Vec3(x, 0.35, 0.2), .fields = rack({0.6, 0.62, 0.7}, 7, "APHE")});
    yard.module(AMMO, {.at = Vec3(x, 0.35, -0.6), .fields = rack({0.6, 0.62, 0.7}, 10, "APCBC")});
  }
  // 1.4 long around z 2.4, this tank begins at 1.7; the next, 0.8 around 1.2, ends at 1.6. The
  // radiator has the opposite side.
  yard.module(FUEL, {.at = Vec3(-1.25, 0.36, 2.4), .fields = tank({0.5, 0.6, 1.4})});
  yard.module(FUEL, {.at = Vec3(-1.25, 0.36, 1.2), .fields = tank({0.5, 0.6, 0.8})});
  yard.module(FUEL, {.at = Vec3(0.55, -0.37, 0.2), .fields = tank({0.5, 0.55, 2.0})});
  yard.module(EXTINGUISHER);

  // This gun sits in the hull and takes 0 where the coaxial one below takes the main gun.
  yard.machine_gun(0, 1, MG::BALL, 0,
                   {{"p", Array{0.5, 0.0, 0.3}}, {"mount_height", 0.65}, {"trunnion_z", -0.15}});
  yard.machine_gun(turret, 1, MG::COAX, gun);
  yard.hatch("hatch_round", 0, {-0.7, -1.85}, {{"width", 0.56}, {"length", 0.56}});
  yard.hatch("hatch_round", 0, {0.7, -1.85}, {{"width", 0.56}, {"length", 0.56}});
  yard.optic(2, 0, {-0.7, 0.7, -2.4});
  // The cupola goes over the commander at x -0.38, the round hatch over the loader's side.
  yard.hatch("cupola_german", turret, {-0.4, 0.4},
             {{"width", 0.74}, {"length", 0.74}, {"height", 0.2}, {"bracket", 3.0}});
  yard.hatch("hatch_round", turret, {0.45, 0.8}, {{"width", 0.6}, {"length", 0.6}});
  yard.machine_gun(turret, 1, MG::ROOF);

  yard.accessory("exhaust_swan", {0, 6, {0.5, 0.3, 4}}, {}, Sides::BOTH);
  // Two calls for both sides make four. They bear one name, so collisions.cpp doesn't compare them
  // with each other.
  yard.accessory("spare", {turret, 2, {-2, 0.45, 0.0}}, {}, Sides::BOTH);
  yard.accessory("spare", {turret, 2, {-2, 0.45, 1.1}}, {}, Sides::BOTH);
  yard.accessory("tow_cable", {0, 2, {-3, 0.3, -0.6}}, {}, Sides::BOTH);
  yard.accessory("pioneer", {0, 3, {3, 0.35, 1.2}});
  yard.accessory("dec047", {0, 6, {0, 0.2, 4}});
  // What stands on the rear deck is held against the turning turret; height or a place further
  // forward can bring it into the way.
  yard.accessory("dec017", {0, 0, {-1.2, 1, 2.9}});
  yard.accessory("dec026", {0, 0, {0.1, 1, 2.95}});
  yard.accessory("antenna", {0, 0, {1.4, 1, 2.9}});
  yard.accessory("opt01", {turret, 0, {-0.4, 1, -0.7}}, {{"sight_weapon", double(gun)}});
  yard.skirts(0, {{"count", 5.0}, {"height", 0.5}});
  yard.livery("CAM_D_004");
  return yard.design();
}

}  // namespace tess
