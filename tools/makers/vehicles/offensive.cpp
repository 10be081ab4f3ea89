#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

// A medium tank of the early cold war: low, simple, with a rounded cast turret.
Dict offensive_tank() {
  Yard yard("长风 进攻坦克", Yard::MEDIUM,
            {{"length", 6.0},
             {"width", 2.2},
             {"height", 1.12},
             {"nose", 0.0},
             {"tail", 0.0},
             {"roof", -0.0},
             {"recess", 0.0},
             {"front_upper", 60.0},
             {"front_lower", 55.0},
             {"front_upper_share", 0.62},
             {"rear_upper", 0.0},
             {"rear_lower", 17.0}});
  yard.hull().remove("outline");
  yard.armor(0, 80, {{0, 30}, {1, 20}, {4, 100}, {5, 100}, {6, 45}, {7, 30}});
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
                           {"speed", 14.0},
                           {"rest", 0.26},
                           {"mount_y", 0.08}}});

  const int turret = yard.turret(6, {{"width", 2.25},
                                     {"length", 2.5},
                                     {"height", 0.8},
                                     {"p", Array{0.0, 0.0, -0.3}},
                                     {"ring_diameter", 1.9},
                                     {"cast", Dict{{"tuck", 0.06}, {"bulge", 0.12}}}});
  yard.armor(turret, 130, {{0, 30}, {1, 30}, {4, 150}, {5, 150}, {6, 65}, {7, 65}});
  const int gun = yard.gun(turret, GunFamily::RIFLED,
                           {{"size", 100.0},
                            {"calibers", 54.0},
                            {"profile", 2.0},
                            {"wall", 28.0},
                            {"elevation", 12.0},
                            {"depression", -5.0},
                            {"trunnion_z", 0.09}});

  yard.module("engine", {.at = Vec3(0, -0.14, 1.6), .fields = engine("v_diesel")});
  yard.module("gearbox", {.at = Vec3(0, -0.3, 2.44)});
  yard.module("radiator", {.at = Vec3(0, 0.2, 2.45), .fields = {{"tilt", 90.0}}});
  yard.module("driver", {.at = Vec3(-0.5, -0.2, -1.6), .fields = {{"pose", 3.0}}});
  yard.module("traverse_unit", {.host = turret});
  yard.module("elevation_unit", {.gun = gun, .at = Vec3(0, 0, 0.14)});
  yard.module("gunner");
  yard.module("commander");
  yard.module("loader", {.zone = "ring", .host = turret});
  yard.module("fuel");
  yard.module("ammo", {.fields = {{"capacity", 12.0}, {"round_type", "HEAT"}}});
  yard.module("extinguisher");

  yard.machine_gun(turret, 3, MG::COAX, gun);
  yard.optic(2, 0, {-0.5, 0.7, -2.0});
  yard.hatch("hatch_oval", 0, {-0.55, -2.0}, {{"width", 0.55}, {"length", 0.55}});
  yard.hatch("cupola_soviet", turret, {-0.45, 0.25}, {{"width", 0.7}, {"length", 0.7}});
  yard.hatch("hatch_oval", turret, {0.45, 0.25}, {{"width", 0.6}, {"length", 0.65}, {"bracket", 2.0}});
  yard.skirts(9, {{"height", 0.5}, {"thickness", 4.0}}, {{"mid_depth", 0.22}});
  yard.accessory("exhaust_recessed", {0, 2, {-2, 0.4, 2}});
  yard.accessory("antenna", {turret, 0, {0, 1, 0.9}});
  yard.livery("CAM_S_004");
  return yard.design();
}

}  // namespace tess
