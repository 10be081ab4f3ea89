#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

// A long gun in a fixed fighting compartment: it lies in wait and lets others come.
Dict support_tank_destroyer() {
  Yard yard("伏弩 支援歼击车", Yard::MEDIUM,
            {{"length", 6.2},
             {"width", 3.1},
             {"height", 1.24},
             {"nose", 0.0},
             {"tail", 0.0},
             {"roof", 0.04},
             {"recess", 0.62},
             {"shoulder", 0.55},
             {"front_upper", 56.0},
             {"front_lower", 50.0},
             {"front_upper_share", 0.6},
             {"rear_upper", 0.0},
             {"rear_lower", 25.0}});
  yard.hull().remove("outline");
  yard.armor(0, 45, {{0, 25}, {1, 20}, {4, 90}, {5, 75}});
  yard.tracks({.wheels = 8,
               .radius = 0.41,
               .front = -0.33,
               .rear = 0.36,
               .road = "RW05",
               .drive = "DS01",
               .idler = "ID01",
               .roller = "RR01",
               .running = {{"offset", 1.24},
                           {"width", 0.62},
                           {"return_rollers", 0.0},
                           {"drive_radius", 0.33},
                           {"idler_radius", 0.3},
                           {"drive_lift", 0.2},
                           {"idler_lift", 0.1},
                           {"end_gap", 0.5},
                           {"rest", 0.28},
                           {"gear", 7.0},
                           {"speed", 13.5}},
               .arrangement = TrackWheels::Arrangement::OVERLAPPING});
  const int room = yard.turret(
      4, {{"width", 2.95},
          {"length", 3.3},
          {"height", 0.95},
          {"mount_mode", 2.0},
          {"p", Array{0.0, 0.0, -0.2}},
          {"side_slope", 26.0},
          {"end_slope", 30.0},
          {"outline", Array{Array{-0.46, -0.5}, Array{0.46, -0.5}, Array{0.5, -0.4}, Array{0.5, 0.46},
                            Array{0.46, 0.5}, Array{-0.46, 0.5}, Array{-0.5, 0.46}, Array{-0.5, -0.4}}}});
  yard.armor(room, 50, {{0, 25}, {1, 16}, {4, 90}, {5, 90}});
  const int gun = yard.gun(room, GunFamily::RIFLED,
                           {{"size", 88.0},
                            {"calibers", 71.0},
                            {"wall", 32.0},
                            {"shield_style", 4.0},
                            {"muzzle_device", 1.0},
                            {"elevation", 14.0},
                            {"depression", -8.0},
                            {"horizontal_arc", 11.0},
                            {"p", Array{0.0, 0.0, 0.1}}});

  yard.module("engine", {.fields = engine("v_gas", {.size = 2, .cylinders = 12})});
  yard.module("gearbox");
  yard.module("radiator", {.fields = {{"radiator_model", 1.0}}});
  yard.module("driver");
  yard.module("radio_operator");
  yard.module("elevation_unit", {.gun = gun, .at = Vec3(0, 0, 0.1)});
  yard.module("gunner", {.zone = "turret", .host = room});
  yard.module("commander", {.zone = "turret", .host = room});
  yard.module("loader", {.zone = "turret", .host = room});
  yard.module("ammo", {.zone = "turret", .host = room, .fields = rack({0.6, 0.5, 0.62}, 20, "APCBC")});
  yard.module("ammo", {.zone = "turret", .host = room, .fields = rack({0.6, 0.5, 0.62}, 20, "HE")});
  yard.module("fuel", {.fields = tank({0.4, 0.6, 0.8})});
  yard.module("fuel", {.fields = tank({0.4, 0.6, 0.8})});
  yard.module("extinguisher");
  yard.machine_gun(0, 1, MG::BALL);
  yard.optic(2, 0, {-0.5, 0.8, -1.6});
  yard.hatch("cupola_german", room, {0.6, 0.5}, {{"width", 0.7}, {"length", 0.7}, {"height", 0.2}});
  yard.hatch("hatch_round", room, {-0.6, 0.5}, {{"width", 0.6}, {"length", 0.6}});
  yard.accessory("exhaust_swan", {0, 6, {0.4, 0.3, 4}}, {}, Sides::BOTH);
  yard.accessory("antenna", {0, 0, {1.2, 1, 2.6}});
  yard.skirts(0, {{"count", 5.0}, {"height", 0.5}});
  yard.livery("CAM_D_003");
  return yard.design();
}

}  // namespace tess
