#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

// A light tank for garrisons and convoys: quick, cheap, thin.
Dict security_tank_a() {
  Yard yard("石貂 A 警备坦克", Yard::LIGHT,
            {{"length", 5.1},
             {"width", 2.3},
             {"height", 1.16},
             {"nose", 0.0},
             {"tail", 0.0},
             {"roof", 0.0},
             {"recess", 0.3},
             {"shoulder", 0.6},
             {"front_upper", 60.0},
             {"front_lower", 42.0},
             {"front_upper_share", 0.5},
             {"rear_upper", 0.0},
             {"rear_lower", 12.0}});
  yard.hull().remove("outline");
  yard.armor(0, 20, {{0, 12}, {1, 10}, {4, 32}, {5, 28}});
  yard.tracks({.wheels = 5,
               .radius = 0.32,
               .front = -0.32,
               .rear = 0.32,
               .road = "RW08",
               .drive = "DS02",
               .idler = "ID04",
               .roller = "RR02",
               .running = {{"offset", 1.06},
                           {"width", 0.38},
                           {"return_rollers", 3.0},
                           {"drive_radius", 0.27},
                           {"idler_radius", 0.25},
                           {"drive_lift", 0.26},
                           {"idler_lift", 0.2},
                           {"end_gap", 0.5},
                           {"rest", 0.26},
                           {"gear", 5.6},
                           {"speed", 18.0}}});
  const int turret = yard.turret(2, {{"width", 1.85},
                                     {"length", 2.3},
                                     {"height", 0.74},
                                     {"p", Array{0.0, 0.0, 0.1}},
                                     {"ring_diameter", 1.6},
                                     {"ring_height", 0.06},
                                     {"side_slope", 14.0},
                                     {"end_slope", 14.0}});
  yard.armor(turret, 22, {{0, 12}, {1, 12}, {4, 38}, {5, 38}});
  const int gun = yard.gun(turret, GunFamily::RIFLED,
                           {{"size", 76.0},
                            {"calibers", 52.0},
                            {"profile", 3.0},
                            {"wall", 18.0},
                            {"muzzle_device", 2.0},
                            {"elevation", 20.0},
                            {"depression", -10.0},
                            {"p", Array{0.0, 0.0, 0.05}}});
  yard.module("engine", {.fields = engine("inline", {.size = 2, .power = 2})});
  yard.module("gearbox");
  yard.module("radiator");
  yard.module("driver");
  yard.module("traverse_unit", {.host = turret});
  yard.module("elevation_unit", {.gun = gun, .at = Vec3(0, 0, 0.05)});
  yard.module("gunner");
  yard.module("commander");
  yard.module("loader", {.zone = "ring", .host = turret});
  yard.module("ammo", {.fields = rack({0.5, 0.5, 0.62}, 20, "HEAT")});
  yard.module("ammo", {.fields = rack({0.5, 0.5, 0.62}, 20, "HE")});
  yard.module("fuel", {.fields = tank({0.4, 0.5, 0.7})});
  yard.module("extinguisher");
  yard.machine_gun(turret, 3, MG::COAX, gun);
  yard.optic(2, 0, {-0.4, 0.8, -1.4});
  yard.hatch("hatch_round", 0, {-0.5, -1.4}, {{"width", 0.55}, {"length", 0.55}});
  yard.hatch("cupola_american", turret, {0.35, 0.2},
             {{"width", 0.66}, {"length", 0.66}, {"height", 0.18}, {"bracket", 3.0}});
  yard.hatch("hatch_round", turret, {-0.4, 0.25}, {{"width", 0.56}, {"length", 0.56}});
  yard.machine_gun(turret, 2, MG::ROOF);
  yard.accessory("exhaust_box", {0, 3, {2, 0.3, 1.6}});
  yard.accessory("antenna", {turret, 0, {-0.3, 1, 0.8}});
  yard.livery("CAM_A_001");
  return yard.design();
}

// The same task on eight wheels: a patrol vehicle with an automatic cannon.
Dict security_tank_b() {
  Yard yard("石貂 B 轮式警备车", Yard::FREE,
            {{"length", 7.0},
             {"width", 2.8},
             {"height", 1.46},
             {"front_upper", 66.0},
             {"front_lower", 48.0},
             {"front_upper_share", 0.46},
             {"rear_upper", 0.0},
             {"rear_lower", 30.0},
             {"roof", 0.14},
             {"recess", 0.4},
             {"shoulder", 0.52}});
  yard.armor(0, 16, {{0, 10}, {1, 12}, {4, 24}, {5, 24}});
  yard.axles(4, {{"gauge", 2.44}, {"y", -0.2}, {"susp", 2.0}}, {{"radius", 0.57}, {"width", 0.37}, {"tire", 1.0}});
  yard.running().merge({{"speed", 19.0}});
  yard.cut_wheel_arches(2);
  const int turret = yard.turret(4, {{"width", 1.95},
                                     {"length", 2.3},
                                     {"height", 0.7},
                                     {"p", Array{0.0, 0.0, -0.1}},
                                     {"ring_diameter", 1.6},
                                     {"ring_height", 0.06},
                                     {"side_slope", 18.0},
                                     {"end_slope", 22.0}});
  yard.armor(turret, 16, {{0, 10}, {1, 10}, {4, 25}, {5, 25}});
  const int gun = yard.autocannon(
      turret, {{"size", 35.0}, {"calibers", 80.0}, {"profile", 2.0}, {"elevation", 30.0}, {"depression", -8.0}, {"p", Array{0.0, 0.0, 0.2}}, {"trunnion_z", -0.15}}, {{"feed", 1.0}, {"capacity", 24.0}});

  yard.module("engine", {.at = Vec3(0, -0.25, 2.1), .fields = engine("v_diesel", {.power = 2, .cylinders = 8})});
  yard.module("gearbox", {.at = Vec3(0, -0.42, 1.25), .fields = {{"gearbox_model", 1.0}}});
  yard.module("radiator");
  yard.module("driver", {.at = Vec3(-0.42, 0.0, -1.62)});
  yard.module("electric_traverse_unit", {.host = turret});
  yard.module("electric_elevation_unit", {.gun = gun, .at = Vec3(0.4, 0, 0.2)});
  yard.module("azimuth_stabilizer", {.gun = gun, .at = Vec3(-0.1, -0.1, 0.1)});
  yard.module("elevation_stabilizer", {.gun = gun, .at = Vec3(0.1, -0.1, 0.1)});
  yard.module("gunner");
  yard.module("commander");
  yard.module("ammo", {.gun = gun, .fields = rack({0.5, 0.5, 0.6}, 60, "AP")});
  yard.module("ammo", {.gun = gun, .fields = rack({0.5, 0.5, 0.6}, 60, "HE")});
  yard.module("fuel", {.fields = tank({0.4, 0.6, 0.9})});
  yard.module("power_module");
  yard.module("extinguisher");
  yard.machine_gun(turret, 3, MG::COAX, gun);
  yard.optic(2, 0, {-0.5, 0.8, -1.9});
  yard.hatch("hatch_rectangular", 0, {-0.5, -1.75}, {{"width", 0.55}, {"length", 0.6}});
  yard.hatch("cupola_modern", turret, {0.4, 0.3}, {{"width", 0.62}, {"length", 0.62}});
  yard.hatch("hatch_rectangular", turret, {-0.4, 0.3}, {{"width", 0.55}, {"length", 0.55}});
  yard.accessory("exhaust_box", {0, 3, {2, 0.5, -1.2}});
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.3, 0}}, {}, Sides::BOTH);
  yard.accessory("antenna", {0, 0, {-0.9, 1, 2.9}});
  yard.livery("CAM_C_005");
  return yard.design();
}

}  // namespace tess
