/*
 * Builds a turretless vehicle whose gun sits in the hull, so nearly everything is hosted by 0, the
 * hull itself. The engine deck is lowered and the front plate thinned behind the mantlet before
 * tracks, gun, modules and fittings are added. Those cuts come early because hatches and
 * accessories look for the hull's faces as they are at the time of the call. The gun's id links
 * the elevation unit and the sight to it.
 */
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

using enum ModuleKind;

// A long gun behind one sloped plate: it lies in wait and lets others come.
Dict support_tank_destroyer() {
  Yard yard("伏弩 支援歼击车", Yard::MEDIUM,
            {{"length", 6.5},
             {"width", 3.6},
             {"height", 1.94},
             {"nose", 0.0},
             {"tail", 0.0},
             {"roof", 0.3},
             {"recess", 0.84},
             {"shoulder", 0.36},
             {"front_upper", 48.0},
             {"front_lower", 50.0},
             {"front_upper_share", 0.73},
             {"rear_upper", 0.0},
             {"rear_lower", 25.0}});
  yard.hull().remove("outline");
  yard.armor(0, 60, {{0, 25}, {1, 20}, {4, 140}, {5, 90}, {6, 40}, {7, 40}});
  // The deck over the engine lies lower than the roof of the fighting compartment.
  yard.cut(
      0, 0,
      {.kind = StructureOperations::Command::NOTCH, .point = {0, 0.97, 2.3}, .size = {4, 2.3}, .depth = 0.6});
  // Where the barrel passes, the thick mantlet does the plate's work.
  yard.cut(0, 4,
           {.kind = StructureOperations::Command::INSET, .point = {0.1, 0.43, -2.28}, .size = {0.6, 0.6}},
           Steel{.mm = 30});
  // Eight wheels of 0.82 m side by side would need 6.56 m, more than the whole hull of 6.5 m,
  // hence the overlapping arrangement. Unlike the other tracked designs here, this one sets no
  // `rear_drive`, and its gearbox stands at the front.
  yard.tracks({.wheels = 8,
               .radius = 0.41,
               .front = -0.33,
               .rear = 0.35,
               .road = "RW05",
               .drive = "DS01",
               .idler = "ID01",
               .roller = "RR01",
               .running = {{"offset", 1.25},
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
  // Mounted 0.1 m to the right, in line with the inset cut into the front plate at x = 0.1. Move
  // both together.
  const int gun = yard.gun(0, GunFamily::RIFLED,
                           {{"size", 88.0},
                            {"profile", 1.0},
                            {"calibers", 71.0},
                            {"wall", 32.0},
                            {"shield_style", 4.0},
                            {"shield_mm", 100.0},
                            {"muzzle_device", 1.0},
                            {"mount_height", 0.72},
                            {"elevation", 11.0},
                            {"depression", -5.0},
                            {"horizontal_arc", 10.0},
                            {"p", Array{0.1, 0.0, 0.14}},
                            {"trunnion_z", -0.15}});

  yard.module(ENGINE, {.at = Vec3(0, -0.45, 2.0), .fields = engine("v_gas", {.size = 2, .cylinders = 12})});
  yard.module(GEARBOX, {.at = Vec3(0, -0.7, -2.36)});
  yard.module(RADIATOR, {.fields = {{"radiator_model", 1.0}}});
  yard.module(DRIVER, {.at = Vec3(-0.55, -0.28, -1.9)});
  yard.module(ELEVATION_UNIT, {.gun = gun, .at = Vec3(0, 0, 0.21)});
  yard.module(GUNNER, {.at = Vec3(-0.48, -0.05, -0.85)});
  yard.module(RADIO_OPERATOR, {.at = Vec3(0.55, -0.28, -2.1)});
  yard.module(COMMANDER, {.at = Vec3(0.6, 0.1, 0.1)});
  // There is no turret ring here, so the loader's zone is the hull.
  yard.module(LOADER, {.zone = "hull", .at = Vec3(-0.42, -0.07, 0.1), .fields = {{"pose", 1.0}}});
  for (const double side : {-1.0, 1.0}) {
    // The two racks on a side are 0.8 m apart and 0.76 m long, which leaves 0.04 m between them.
    // Each side holds the same mix.
    yard.module(AMMO, {.at = Vec3(1.14 * side, 0.03, -0.6), .fields = rack({0.5, 0.5, 0.76}, 7, "APCBC")});
    yard.module(AMMO, {.at = Vec3(1.14 * side, 0.03, 0.2), .fields = rack({0.5, 0.5, 0.76}, 7, "APHE")});
    yard.module(FUEL, {.at = Vec3(1.14 * side, 0.03, 2.1), .fields = tank({0.5, 0.5, 1.3})});
  }
  yard.module(FUEL, {.at = Vec3(0.14, -0.54, -0.38), .fields = tank({0.5, 0.7, 2.0})});
  yard.module(EXTINGUISHER);
  yard.optic(1, 0, {-0.6, 0.1, -2.4});
  // This hatch and the next lie ahead of the lowered deck, which begins at z = 1.15, so they land
  // on the high roof.
  yard.hatch("cupola_german", 0, {0.55, 0.2}, {{"width", 0.7}, {"length", 0.7}, {"height", 0.2}});
  yard.hatch("hatch_round", 0, {-0.5, 0.35}, {{"width", 0.6}, {"length", 0.6}});
  yard.accessory("exhaust_swan", {0, 6, {0.4, 0.1, 4}}, {}, Sides::BOTH);
  // The low y picks the engine deck: the roof at 0.97 less the cut of 0.6 puts it at 0.37.
  yard.accessory("antenna", {0, 0, {0.9, 0.3, 2.8}});
  yard.accessory("opt01", {0, 0, {-0.4, 1, -0.8}}, {{"sight_weapon", double(gun)}});
  yard.accessory("spare", {0, 2, {-2, 0.3, -0.7}}, {}, Sides::BOTH);
  yard.accessory("pioneer", {0, 2, {-2, 0.1, 0.5}});
  yard.accessory("tow_cable", {0, 3, {2, 0.1, 0.5}});
  yard.accessory("dec047", {0, 6, {0, 0.1, 4}});
  yard.accessory("dec053", {0, 0, {0.3, 1, -0.75}});
  yard.accessory("dec055", {0, 0, {-0.8, 0.4, 1.8}});
  yard.accessory("dec074", {0, 0, {0.2, 0.4, 2.5}});
  // `vertical` lowers the row below the hull's middle. Five pieces a side make ten plates.
  yard.skirts(0, {{"count", 5.0}, {"height", 0.5}, {"vertical", -0.42}});
  // Plates from the repair shop on both sides of the gun.
  const Dict bolted{
      {"name", "附加装甲"}, {"shell", 10.0}, {"layers", Array{Dict{{"material", "hard"}, {"mm", 50.0}}}}};
  // At 0.9 m wide, the right plate runs from x = 0.55 to 1.45. That keeps it clear of the inset
  // for the gun, which ends at 0.4; the left one mirrors it.
  yard.composite(bolted, {0, 4, {1.0, 0.62, -2.0}}, {{"width", 0.9}, {"height", 0.55}}, {}, Sides::BOTH);
  yard.livery("CAM_D_003");
  return yard.design();
}

}  // namespace tess
