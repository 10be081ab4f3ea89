#include "vehicle/design/armor_materials.hpp"
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

namespace {

// A large battle tank for breaking through prepared lines: flat plates, much power, and
// four men with room to work.
struct Breakthrough {
  Yard yard;
  int turret = 0, gun = 0;

  Breakthrough(std::string_view name, double barrel, bool autoloader)
      : yard(name, Yard::HEAVY,
             {{"length", 7.5},
              {"width", 3.46},
              {"height", 1.16},
              {"nose", 0.0},
              {"tail", 0.0},
              {"roof", 0.0},
              {"recess", 0.64},
              {"shoulder", 0.56},
              {"front_upper", 79.0},
              {"front_lower", 52.0},
              {"front_upper_share", 0.36},
              {"rear_upper", 0.0},
              {"rear_lower", 25.0}}) {
    yard.hull().remove("outline");
    yard.armor(0, 45, {{0, 35}, {1, 25}, {4, 90}, {5, 170}, {6, 30}, {7, 30}});
    yard.tracks({.wheels = 7,
                 .radius = 0.34,
                 .front = -0.33,
                 .rear = 0.33,
                 .road = "RW11",
                 .drive = "DS06",
                 .idler = "ID05",
                 .roller = "RR04",
                 .running = {{"offset", 1.43},
                             {"width", 0.62},
                             {"return_rollers", 4.0},
                             {"rear_drive", true},
                             {"drive_radius", 0.33},
                             {"idler_radius", 0.31},
                             {"drive_lift", 0.24},
                             {"idler_lift", 0.24},
                             {"end_gap", 0.42},
                             {"rest", 0.26},
                             {"mount_y", 0.02},
                             {"track_style", 3.0},
                             {"gear", 6.9},
                             {"speed", 19.0}}});
    turret = yard.turret(
        4, {{"width", 2.9},
            {"length", 3.7},
            {"height", 0.8},
            {"p", Array{0.0, 0.0, -0.3}},
            {"ring_diameter", 2.1},
            {"ring_height", 0.06},
            {"side_slope", 3.0},
            {"end_slope", 4.0},
            {"outline", Array{Array{-0.2, -0.4}, Array{0.2, -0.4}, Array{0.5, -0.3}, Array{0.5, 0.2},
                              Array{0.42, 0.6}, Array{-0.42, 0.6}, Array{-0.5, 0.2}, Array{-0.5, -0.3}}}});
    yard.armor(turret, 60, {{0, 35}, {1, 30}, {4, 160}, {5, 160}, {6, 40}, {7, 40}});
    gun = yard.gun(turret, GunFamily::SMOOTHBORE,
                   {{"size", 120.0},
                    {"calibers", barrel},
                    {"wall", 26.0},
                    {"shield_style", 1.0},
                    {"elevation", 16.0},
                    {"depression", -8.0},
                    {"p", Array{0.0, 0.0, 0.12}},
                    {"trunnion_z", -0.03}});

    yard.module("engine", {.at = Vec3(0, -0.08, 2.0), .fields = engine("turbine_heavy")});
    yard.module("gearbox", {.at = Vec3(0, -0.26, 3.1), .fields = {{"gearbox_model", 2.0}}});
    yard.module("radiator", {.at = Vec3(0, 0.15, 3.1), .fields = {{"tilt", 90.0}, {"radiator_model", 1.0}}});
    yard.module("driver", {.at = Vec3(0, -0.12, -2.0)});
    yard.module("electric_traverse_unit", {.host = turret});
    yard.module("electric_elevation_unit", {.gun = gun, .at = Vec3(0, 0, 0.05)});
    yard.module("azimuth_stabilizer", {.gun = gun, .at = Vec3(0, -0.1, 0.25)});
    yard.module("elevation_stabilizer", {.gun = gun});
    yard.module("gunner", {.at = Vec3(0.6, -0.25, -0.1)});
    yard.module("commander", {.at = Vec3(0.6, 0.0, 0.6)});
    if (autoloader) {
      yard.module("bustle_loader",
                  {.gun = gun, .fields = mixed(12, {{"APFSDS", 7.0}, {"HEAT", 3.0}, {"HE", 2.0}})});
    } else {
      yard.module("loader", {.zone = "ring", .host = turret});
      yard.module("ammo", {.zone = "turret",
                           .host = turret,
                           .gun = gun,
                           .at = Vec3(0, 0.4, 1.6),
                           .fields = rack({1.6, 0.6, 1.02}, 24, "APFSDS")});
    }
    yard.module("fuel", {.at = Vec3(0.75, -0.1, -2.1), .fields = tank({0.7, 0.6, 0.9})});
    yard.module("fuel", {.at = Vec3(-0.75, -0.1, -2.1), .fields = tank({0.7, 0.6, 0.9})});
    yard.module("power_module");
    yard.module("extinguisher");
    yard.machine_gun(turret, 3, MG::COAX, gun);
    yard.optic(2, 0, {0, 0.7, -1.9});
    yard.hatch("hatch_sliding", 0, {0, -1.8}, {{"width", 0.6}, {"length", 0.6}});
    yard.hatch("cupola_modern", turret, {0.6, 0.45}, {{"width", 0.78}, {"length", 0.78}, {"bracket", 3.0}});
    yard.hatch("hatch_round", turret, {-0.55, 0.45}, {{"width", 0.68}, {"length", 0.68}});
    yard.machine_gun(turret, 2, MG::ROOF);
  }
};

}  // namespace

Dict breakthrough_tank() {
  Breakthrough tank("凿山 突破坦克", 44, false);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  yard.accessory("exhaust_turbine", {0, 6, {0, 0.2, 5}});
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, 0.4}}, {}, Sides::BOTH);
  yard.accessory("dec033", {turret, 6, {0, 0.35, 3}});
  yard.accessory("laser_rangefinder", {turret, 0, {0.6, 1, -0.6}});
  yard.accessory("antenna", {turret, 0, {0.8, 1, 1.8}}, {}, Sides::BOTH);
  yard.skirts(4, {{"count", 7.0}, {"height", 0.6}, {"thickness", 20.0}});
  yard.livery("CAM_D_006");
  return yard.design();
}

}  // namespace tess
