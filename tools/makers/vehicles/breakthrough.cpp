/*
 * Three variants of one battle tank grow here from a shared body. The constructor of Breakthrough
 * lays hull, running gear, turret, gun, crew, stores and common fittings into a Yard. The three
 * functions then add their own protection, sights and paint to that same Yard and hand back its
 * design. Turret and gun come out of the Yard as numbers that later calls need as host or gun, so
 * these two are made early, the turret before the gun.
 */
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

using enum ModuleKind;

namespace {

// A large battle tank for breaking through prepared lines: flat plates, much power, and
// four men with room to work.
struct Breakthrough {
  Yard yard;
  // Numbers the Yard gives out in the constructor's body. Until then they are 0, which the same
  // calls take for the hull, so nothing may use them as a host before they are set.
  int turret = 0, gun = 0;

  // The autoloader flag decides the crew as well as the stores: with it three men and 12 + 15
  // rounds, without it four men and 2 x 15. The power is only handed on to the engine; the AVM
  // alone asks for 2.
  Breakthrough(std::string_view name, GunFamily family, const Dict& barrel, bool autoloader, int power = 1)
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
              {"front_lower", 49.0},
              {"front_upper_share", 0.3},
              {"rear_upper", 0.0},
              {"rear_lower", 25.0}}) {
    yard.hull().remove("outline");
    yard.armor(0, 45, {{0, 35}, {1, 25}, {4, 80}, {5, 150}, {6, 30}, {7, 30}, {8, 20}});
    // A larger drive_radius or idler_radius leaves less room under the end wheels. check_ends in
    // footing.cpp measures it, and below 0.03 m a finished design is refused.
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
                             {"drive_lift", 0.2},
                             {"idler_lift", 0.2},
                             {"end_gap", 0.42},
                             {"rest", 0.41},
                             {"mount_y", 0.02},
                             {"track_style", 3.0},
                             {"gear", 6.9},
                             {"speed", 19.0}}});
    // The outline spans 1 both ways, x from -0.5 to 0.5 but z from -0.4 to 0.6. More of the turret
    // therefore lies behind its origin than before it, and that rear part takes the rounds placed
    // near z 1.6.
    turret = yard.turret(
        4, {{"width", 2.9},
            {"length", 3.7},
            {"height", 0.85},
            {"p", Array{0.0, 0.0, -0.2}},
            {"ring_diameter", 2.4},
            {"ring_height", 0.2},
            {"side_slope", 3.0},
            {"end_slope", 4.0},
            {"outline", Array{Array{-0.2, -0.4}, Array{0.2, -0.4}, Array{0.5, -0.2}, Array{0.5, 0.2},
                              Array{0.42, 0.6}, Array{-0.42, 0.6}, Array{-0.5, 0.2}, Array{-0.5, -0.2}}}});
    yard.armor(turret, 60, {{0, 35}, {1, 30}, {4, 140}, {5, 140}, {6, 40}, {7, 40}});
    gun = yard.gun(turret, family, barrel);
    // Entry 0 is the main gun because it is made before the machine guns, which join the same
    // array. The merge runs on a temporary Dict, so it relies on that Dict sharing its contents
    // with the design.
    Dict(yard.design().array("guns").dict(0))
        .merge({{"shield_style", 1.0},
                {"mount_height", 0.58},
                {"elevation", 15.0},
                {"depression", -8.0},
                {"p", Array{0.0, 0.0, 0.1}},
                {"trunnion_z", -0.05}});

    // z grows towards the rear: the driver sits at -1.9, the engine at 1.9 and the gearbox behind
    // it at 3.1, in keeping with rear_drive above.
    yard.module(ENGINE, {.at = Vec3(0, -0.05, 1.9), .fields = engine("turbine_heavy", {.power = power})});
    yard.module(GEARBOX, {.at = Vec3(0, -0.2, 3.1), .fields = {{"gearbox_model", 2.0}}});
    yard.module(RADIATOR, {.at = Vec3(0, 0.22, 3.16), .fields = {{"tilt", 90.0}, {"radiator_model", 1.0}}});
    // These two take the side at x 1.3 over the engine's length. The fuel tank that mirrors them
    // stands at x -1.3, so neither side has room for both.
    for (const double z : {1.7, 2.6})
      yard.module(RADIATOR, {.at = Vec3(1.3, 0.3, z), .fields = {{"yaw", 90.0}, {"tilt", 90.0}}});
    yard.module(DRIVER, {.at = Vec3(0, -0.12, -1.9)});
    yard.module(ELECTRIC_TRAVERSE_UNIT, {.host = turret});
    yard.module(ELECTRIC_ELEVATION_UNIT, {.gun = gun, .at = Vec3(0, 0, 0.1)});
    yard.module(AZIMUTH_STABILIZER, {.gun = gun, .at = Vec3(0, -0.1, 0.25)});
    yard.module(ELEVATION_STABILIZER, {.gun = gun});
    yard.module(GUNNER, {.at = Vec3(0.62, -0.25, -0.05)});
    yard.module(COMMANDER, {.at = Vec3(0.52, -0.05, 0.62), .fields = {{"duties", 16.0}}});  // and the radio
    if (autoloader) {
      // The shares of 6 and 6 make up the 12 rounds; change them together.
      yard.module(
          BUSTLE_LOADER,
          {.gun = gun, .at = Vec3(0, 0.4, 1.6), .fields = mixed(12, {{"APFSDS", 6.0}, {"HEAT", 6.0}})});
      // A reserve of 15, HEAT only, kept low and forward of the turret's axis, apart from the 12
      // behind the gun.
      yard.module(AMMO,
                  {.gun = gun, .at = Vec3(0, -0.18, -0.44), .fields = rack({0.8, 0.62, 1.3}, 15, "HEAT")});
    } else {
      yard.module(LOADER, {.zone = "ring", .host = turret, .at = Vec3(-0.55, 0.1, 0.4)});
      for (const double x : {-0.5, 0.5}) {
        // One kind a side: x = -0.5 gives 15 APCBC, x = 0.5 gives 15 APHE. They stand where the
        // loading machine would, which is why the two branches exclude each other.
        yard.module(AMMO, {.zone = "turret",
                           .host = turret,
                           .gun = gun,
                           .at = Vec3(x, 0.4, 1.55),
                           .fields = rack({0.9, 0.6, 1.04}, 15, x < 0 ? "APCBC" : "APHE")});
      }
    }
    yard.module(FUEL, {.at = Vec3(0.68, -0.19, -2.1), .fields = tank({0.7, 0.6, 0.9})});
    yard.module(FUEL, {.at = Vec3(-1.3, 0.3, 2.3), .fields = tank({0.5, 0.36, 2.0})});
    // Tanks 2.0 long around z 0 end at 1.0, and the one at z 2.3 begins at 1.3, so the two on the
    // x -1.3 side stay 0.3 apart.
    for (const double x : {-1.3, 1.3})
      yard.module(FUEL, {.at = Vec3(x, 0.3, 0.0), .fields = tank({0.5, 0.36, 2.0})});
    yard.module(FUEL, {.at = Vec3(-0.67, -0.14, -0.88), .fields = tank({0.5, 0.7, 1.4})});
    yard.module(POWER_MODULE, {.at = Vec3(-0.8, -0.2, -2.05)});
    yard.module(EXTINGUISHER);
    // The coaxial gun is tied to the main gun by its number; the roof gun further down needs only
    // the turret.
    yard.machine_gun(turret, 3, MG::COAX, gun);
    yard.optic(3, 0, {0, 0.7, -1.95});
    yard.hatch("hatch_sliding", 0, {0, -2.45}, {{"width", 0.56}, {"length", 0.56}});
    yard.hatch("cupola_modern", turret, {0.62, 0.5}, {{"width", 0.78}, {"length", 0.78}, {"bracket", 3.0}});
    yard.hatch("hatch_round", turret, {-0.6, 0.5}, {{"width", 0.68}, {"length", 0.68}});
    yard.machine_gun(turret, 2, MG::ROOF);
    yard.accessory("exhaust_turbine", {0, 6, {0, 0.2, 5}});
    yard.accessory("antenna", {turret, 0, {0.9, 1, 1.9}}, {}, Sides::BOTH);
    // collisions.cpp knows dec033 as a basket to be filled, so the load laid in it below isn't
    // reported as overlapping. The basket still counts when the turret turns.
    yard.accessory("dec033", {turret, 6, {0, 0.3, 3}});
    yard.loose("dec036", turret, pose_at({-0.36, 0.15, 2.45}, {0, 180, 0}));
    yard.accessory("dec031", {0, 0, {1.1, 1, 2.6}});
  }
};

// Layers between two skins of steel.
const Dict CERAMIC{
    {"name", "陶瓷复合"},
    {"shell", 10.0},
    {"layers",
     Array{Dict{{"material", "hard"}, {"mm", 20.0}}, Dict{{"material", "ceramic"}, {"mm", 60.0}},
           Dict{{"material", "elastic"}, {"mm", 10.0}}, Dict{{"material", "fiber"}, {"mm", 30.0}}}}};

}  // namespace

// The variant with a human loader. Its barrel is 52 calibres of 105 mm, 5.46 m long.
Dict breakthrough_tank() {
  Breakthrough tank("凿山 突破坦克", GunFamily::RIFLED,
                    {{"size", 105.0}, {"calibers", 52.0}, {"profile", 1.0}, {"wall", 26.0}}, false);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  // A second call for the same turret: faces 4 and 5 go from the shared 140 to 175, the others
  // repeat their old values. The AV and AVM stay at 140 and hang composite blocks there instead.
  yard.armor(turret, 60, {{0, 35}, {1, 30}, {4, 175}, {5, 175}, {6, 40}, {7, 40}});
  yard.skirts(4, {{"count", 7.0}, {"height", 0.72}, {"vertical", -0.2}, {"thickness", 20.0}});
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, 0.6}}, {}, Sides::BOTH);
  yard.loose("dec068", turret, pose_at({0.5, 0.15, 2.45}, {}));
  yard.accessory("dec052", {0, 3, {3, 0.3, 1.9}});
  yard.accessory("pioneer", {0, 2, {-3, 0.3, 1.9}});
  yard.accessory("dec037", {0, 0, {-1.2, 1, 3.2}});
  // A sight names the gun it serves by number, stored as a real like the other fields.
  yard.accessory("opt05", {turret, 0, {0.85, 1, -0.5}}, {{"sight_weapon", double(tank.gun)}});
  // The rangefinder needs at least 80% of its base over armour, so moving it towards the roof's
  // edge can fail the build.
  yard.accessory("laser_rangefinder", {turret, 0, {-0.5, 1, -0.6}});
  yard.livery("CAM_D_006");
  return yard.design();
}

// For towns: layered blocks on the cheeks, bricks on the flanks, cages behind.
Dict breakthrough_tank_av() {
  // The barrel is 44 calibres of 120 mm, 5.28 m. With no power given the engine keeps the default
  // of 1.
  Breakthrough tank("凿山 AV", GunFamily::SMOOTHBORE, {{"size", 120.0}, {"calibers", 44.0}, {"wall", 26.0}},
                    true);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  yard.skirts(4, {{"count", 7.0}, {"height", 0.72}, {"vertical", -0.2}, {"thickness", 30.0}});
  yard.composite(CERAMIC, {turret, 4, {1.03, 0.42, -1.4}}, {{"width", 0.8}, {"height", 0.66}}, {},
                 Sides::BOTH);
  yard.tiles(3, {turret, 3, {2, 0.4, 0.0}}, {4, 2}, Sides::BOTH);
  // Further back than the 0.6 of the first variant, since the bricks now take the middle of the
  // same face.
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, 1.5}}, {}, Sides::BOTH);
  yard.loose("dec042", turret, pose_at({0.58, 0.15, 2.45}, {}));
  yard.accessory("dec074", {0, 0, {-0.4, 1, 3.2}});
  yard.accessory("th01", {turret, 0, {0.85, 1, -0.5}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("opt06", {turret, 0, {-0.45, 1, -0.6}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("laser_rangefinder", {turret, 0, {-0.95, 1, -0.5}});
  yard.livery("CAM_B_006");
  return yard.design();
}

// The newest: a loading machine, a longer gun and wedges before the turret.
Dict breakthrough_tank_avm() {
  // 55 calibres of 120 mm make 6.6 m, 1.32 m more than the AV's barrel.
  Breakthrough tank("凿山 AVM", GunFamily::SMOOTHBORE, {{"size", 120.0}, {"calibers", 55.0}, {"wall", 26.0}},
                    true, 2);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  yard.skirts(4, {{"count", 7.0}, {"height", 0.72}, {"vertical", -0.2}, {"thickness", 40.0}});
  yard.composite(CERAMIC, {turret, 4, {1.03, 0.42, -1.4}}, {{"width", 1.04}, {"height", 0.72}},
                 {{"shape", 1.0}, {"gap", 0.1}, {"fixing", 2.0}}, Sides::BOTH);
  // A block 1.3 wide around -0.15 reaches back to 0.5 on this face. The launchers below sit at
  // 1.25 to stay behind it.
  yard.composite(CERAMIC, {turret, 3, {2, 0.42, -0.15}}, {{"width", 1.3}, {"height", 0.68}}, {}, Sides::BOTH);
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, 1.25}}, {}, Sides::BOTH);
  yard.accessory("dec051", {0, 3, {3, 0.3, 2.2}}, {}, Sides::BOTH);
  // This shares the basket with the load the constructor put at x -0.36; keep the two apart in x.
  yard.loose("dec037", turret, pose_at({0.56, 0.15, 2.45}, {0, 180, 0}));
  yard.accessory("th03", {turret, 0, {0.85, 1, -0.5}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("opt06", {turret, 0, {-0.45, 1, -0.6}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("laser_rangefinder", {turret, 0, {-0.95, 1, -0.5}});
  yard.livery("CAM_D_008");
  return yard.design();
}

}  // namespace tess
