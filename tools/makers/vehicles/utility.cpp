/*
 * Builds one tank in several versions and returns each as a design record. Constructing a Utility
 * lays down what they share, in an order that matters: the turret and the gun come before the
 * modules, hatches and machine guns that name them by id. Each maker then works on that same yard,
 * adds its own skirts, sights, tiles and loads, and hands back the finished Dict. Host 0 is the
 * hull. Where a maker sets something again, as with the turret's armour, the later call overwrites
 * the shared value.
 */
#include "vehicles/vehicles.hpp"
#include "vehicles/yard.hpp"

namespace tess {

using enum ModuleKind;

namespace {

// A compact battle tank with three men and a loading machine, kept in service for forty
// years. All its versions share hull, running gear and gun.
struct Utility {
  Yard yard;
  // Ids, not array indices. They are 0 until the constructor's body has installed both, and 0 as a
  // host means the hull, so nothing may be hung on them earlier.
  int turret = 0, gun = 0;

  // Name, engine levels and barrel length are all that a version can choose here. Everything else
  // is fixed, so a change in this body reaches every maker below.
  Utility(std::string_view name, const Tuning& diesel, double barrel)
      : yard(name, Yard::MEDIUM,
             {{"length", 6.5},
              {"width", 2.2},
              {"height", 1.08},
              {"nose", 0.0},
              {"tail", 0.0},
              {"roof", 0.0},
              {"recess", 0.0},
              {"front_upper", 67.0},
              {"front_lower", 51.0},
              {"front_upper_share", 0.5},
              {"rear_upper", 0.0},
              {"rear_lower", 20.0}}) {
    // The fields above were merged over the template's, which adds and overwrites keys but drops
    // none, so this one has to be taken out by hand.
    yard.hull().remove("outline");
    // 80 goes on the whole hull first, then the pairs replace single faces: face 0 ends at 30 and
    // face 4 at 150, while 2 and 3 are not listed and stay at 80.
    yard.armor(0, 80, {{0, 30}, {1, 20}, {4, 150}, {5, 130}, {6, 40}, {7, 30}});
    // Six wheels spread from -0.335 to 0.315 stand 0.65 / 5 = 0.13 of the hull's length apart. At
    // a length of 6.5 that is 0.845 m, which leaves about 0.095 m between wheels of 0.75 m
    // diameter. A larger radius or a shorter hull uses up that gap.
    yard.tracks({.wheels = 6,
                 .radius = 0.375,
                 .front = -0.335,
                 .rear = 0.315,
                 .road = "RW12",
                 .drive = "DS04",
                 .idler = "ID03",
                 .roller = "RR03",
                 .running = {{"offset", 1.37},
                             {"width", 0.58},
                             {"return_rollers", 3.0},
                             {"rear_drive", true},
                             {"drive_radius", 0.31},
                             {"idler_radius", 0.26},
                             {"drive_lift", 0.24},
                             {"idler_lift", 0.26},
                             {"end_gap", 0.5},
                             {"rest", 0.42},
                             {"mount_y", 0.06},
                             {"track_style", 2.0},
                             {"gear", 6.5},
                             {"speed", 17.5}}});
    // The cast values are laid over those that form 7 brings, so a key not named here keeps the
    // form's value.
    turret = yard.turret(7, {{"width", 2.3},
                             {"length", 2.75},
                             {"height", 0.84},
                             {"p", Array{0.0, 0.0, -0.25}},
                             {"ring_diameter", 2.02},
                             {"ring_height", 0.06},
                             {"cast", Dict{{"tuck", 0.05},
                                           {"bulge", 0.16},
                                           {"bias", 0.06},
                                           {"flat", 0.72},
                                           {"dome", 0.5},
                                           {"front", 0.62}}}});
    yard.armor(turret, 140, {{0, 40}, {1, 30}, {4, 170}, {5, 170}, {6, 65}, {7, 65}});
    // The barrel is counted in calibers: 48 of 125 make 6000, and the 51 of the last version make
    // 6375.
    gun = yard.gun(turret, GunFamily::SMOOTHBORE,
                   {{"size", 125.0},
                    {"calibers", barrel},
                    {"wall", 24.0},
                    {"split_load", true},
                    {"elevation", 10.0},
                    {"depression", -5.0},
                    {"p", Array{0.0, 0.0, 0.12}},
                    {"trunnion_z", -0.03}});

    yard.module(ENGINE, {.at = Vec3(0, -0.03, 1.62), .fields = engine("v_diesel", diesel)});
    yard.module(GEARBOX, {.at = Vec3(0, -0.24, 2.67), .fields = {{"gearbox_model", 1.0}}});
    yard.module(RADIATOR, {.at = Vec3(0, 0.14, 2.68), .fields = {{"tilt", 90.0}, {"radiator_model", 1.0}}});
    yard.module(DRIVER, {.at = Vec3(0, -0.11, -1.62)});
    yard.module(ELECTRIC_TRAVERSE_UNIT, {.host = turret});
    yard.module(ELECTRIC_ELEVATION_UNIT, {.gun = gun, .at = Vec3(0, 0, 0.13)});
    yard.module(AZIMUTH_STABILIZER, {.gun = gun, .at = Vec3(0, -0.1, 0.25)});
    yard.module(ELEVATION_STABILIZER, {.gun = gun});
    // The capacity and the mix are stored side by side and not derived from each other, so 5 and 5
    // have to be kept in step with the 10.
    yard.module(CAROUSEL_LOADER, {.gun = gun, .fields = mixed(10, {{"APFSDS", 5.0}, {"HEAT", 5.0}})});
    yard.module(GUNNER, {.at = Vec3(-0.55, -0.02, 0.12)});
    yard.module(COMMANDER, {.at = Vec3(0.55, -0.02, 0.12), .fields = {{"duties", 16.0}}});  // and the radio
    // These 16 rounds come on top of the 10 in the loader, 26 in all.
    yard.module(AMMO,
                {.gun = gun, .at = Vec3(0.65, -0.17, -1.7), .fields = rack({0.67, 0.66, 0.9}, 16, "HEAT")});
    yard.module(FUEL, {.at = Vec3(-0.66, -0.27, -2.27), .fields = tank({0.6, 0.46, 0.36})});
    // Only x changes its sign, so each tank gets a twin across the middle: 0.89 becomes -0.89 and
    // 0.89. Both turns install two tanks, and each works out its capacity from its own size.
    for (const double side : {-1.0, 1.0}) {
      yard.module(FUEL, {.at = Vec3(0.89 * side, -0.12, 1.6), .fields = tank({0.16, 0.7, 1.4})});
      yard.module(FUEL, {.at = Vec3(0.68 * side, -0.12, 2.68), .fields = tank({0.25, 0.7, 0.5})});
    }
    yard.module(FUEL, {.at = Vec3(0.68, -0.12, -2.29), .fields = tank({0.7, 0.7, 0.25})});
    yard.module(POWER_MODULE, {.at = Vec3(-0.74, -0.2, -1.67)});
    // Without a position the module stays where adding it has put it.
    yard.module(EXTINGUISHER);
    // The coaxial gun names the main gun as its parent; the one on the roof further down leaves
    // the parent at 0.
    yard.machine_gun(turret, 3, MG::COAX, gun);
    yard.optic(3, 0, {-0.28, 0.7, -1.94});
    yard.hatch("hatch_oval", 0, {0.25, -1.78}, {{"width", 0.55}, {"length", 0.55}});
    yard.hatch("cupola_soviet", turret, {0.48, 0.2},
               {{"width", 0.68}, {"length", 0.68}, {"height", 0.12}, {"bracket", 2.0}});
    yard.hatch("hatch_oval", turret, {-0.48, 0.15}, {{"width", 0.56}, {"length", 0.62}});
    yard.machine_gun(turret, 2, MG::ROOF);
    yard.accessory("exhaust_box", {0, 2, {-2, 0.43, 2.2}}, {{"stretch", Array{1.1, 0.9, 0.55}}});
    yard.accessory("antenna", {turret, 0, {0.1, 1, 0.9}});
  }
};

}  // namespace

// The first version.
Dict utility_assault_tank() {
  // Only the size is raised. Power and displacement keep their middle level 1, and cylinders stays
  // 0, which leaves the engine family's usual number.
  Utility tank("青岩 通用突击坦克", {.size = 2}, 48);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  // The covers have to be laid before the fender loads below, which rest on them.
  yard.skirts(9, {{"height", 0.5}, {"thickness", 4.0}}, {{"mid_depth", 0.3}});
  yard.accessory("optical_rangefinder", {turret, 0, {-0.13, 1, -0.6}});
  // The sight is tied to the main gun by id, passed as a double like the other numbers in these
  // fields.
  yard.accessory("opt04", {turret, 0, {-0.72, 1, -0.42}}, {{"sight_weapon", double(tank.gun)}});
  yard.fender_load("dec028", -1.9);
  yard.fender_load("dec028", -0.6);
  yard.fender_load("toolbox", 0.6);
  yard.fender_load("dec030", 1.5);
  // The empty braces stand for the fields, since the sides are the last parameter. BOTH adds the
  // mirror image of this drum.
  yard.accessory("drum", {0, 6, {0.5, 0.3, 4}}, {}, Sides::BOTH);
  yard.accessory("dec023", {0, 7, {0, -0.4, 4}});
  yard.loose("dec025", turret, pose_at({0, 0.4, 1.5}, {}));
  yard.livery("CAM_S_004");
  return yard.design();
}

// Ten years on: rubber skirts, smoke, a laser, and thicker cheeks.
Dict utility_assault_tank_b() {
  // Same size as the first version, but displacement goes to 2 while power stays at 1.
  Utility tank("青岩 B", {.size = 2, .displacement = 2}, 48);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  // Sets the turret's armour a second time. The same six faces are listed as in the constructor,
  // so none of its values remains: 4 and 5 rise from 170 to 190, and the unlisted 2 and 3 from 140
  // to 150. Leaving a face out here would change what it ends up with.
  yard.armor(turret, 150, {{0, 45}, {1, 30}, {4, 190}, {5, 190}, {6, 65}, {7, 65}});
  yard.skirts(10, {{"height", 0.74}, {"thickness", 10.0}});
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, -0.75}}, {}, Sides::BOTH);
  yard.accessory("laser_rangefinder", {turret, 0, {0.95, 1, -0.3}});
  yard.accessory("nv02", {turret, 0, {-0.45, 1, -0.55}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("opt06", {turret, 0, {0.02, 1, -0.6}}, {{"sight_weapon", double(tank.gun)}});
  yard.fender_load("dec028", -1.5);
  yard.fender_load("dec028", 0.3);
  yard.accessory("drum", {0, 6, {0.5, 0.3, 4}}, {}, Sides::BOTH);
  yard.accessory("log", {0, 7, {0, -0.4, 4}});
  yard.loose("dec027", turret, pose_at({0.55, 0.25, 1.45}, {0, 90, 0}), Sides::BOTH);
  yard.livery("CAM_S_005");
  return yard.design();
}

// The same in a coat of reactive bricks against shaped charges.
Dict utility_assault_tank_bv() {
  // Here power is the raised level and displacement is back at 1.
  Utility tank("青岩 BV", {.size = 2, .power = 2}, 48);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  yard.armor(turret, 150, {{0, 45}, {1, 30}, {4, 190}, {5, 190}, {6, 65}, {7, 65}});
  yard.skirts(11, {{"height", 0.76}, {"thickness", 26.0}});
  // A block of 6 by 6, 36 tiles, round the point on hull face 4 nearest to the one given.
  yard.tiles(0, {0, 4, {0, 0.06, -2.75}}, {6, 6});
  // Each angle gives a tile on either side, so six angles make twelve, and the two rows 24. The
  // upper row starts 2° further round than the lower.
  yard.girdle(0, turret, 0.24, {22, 38, 52, 66, 80, 94});
  yard.girdle(0, turret, 0.46, {24, 40, 54, 68, 82, 96});
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, 0.9}}, {}, Sides::BOTH);
  yard.accessory("laser_rangefinder", {turret, 0, {0.95, 1, -0.3}});
  yard.accessory("nv02", {turret, 0, {-0.45, 1, -0.55}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("opt06", {turret, 0, {0.02, 1, -0.6}}, {{"sight_weapon", double(tank.gun)}});
  yard.fender_load("dec028", 0.3);
  yard.fender_load("dec028", 1.1);
  yard.accessory("drum", {0, 6, {0.5, 0.3, 4}}, {}, Sides::BOTH);
  yard.loose("dec027", turret, pose_at({0.55, 0.25, 1.45}, {0, 90, 0}), Sides::BOTH);
  yard.livery("CAM_S_006");
  return yard.design();
}

namespace {

// The newest: heavy reactive armour, a sight for the night and half as much power again.
Dict bvm(std::string_view sight) {
  // Both power and displacement are raised, and the barrel is three calibers longer than in the
  // other versions.
  Utility tank("青岩 BVM", {.size = 2, .power = 2, .displacement = 2}, 51);
  Yard& yard = tank.yard;
  const int turret = tank.turret;
  yard.armor(turret, 150, {{0, 45}, {1, 30}, {4, 190}, {5, 190}, {6, 65}, {7, 65}});
  yard.skirts(13, {{"height", 0.86}, {"thickness", 26.0}});
  yard.tiles(2, {0, 4, {0, 0.06, -2.75}}, {4, 4});
  // Two angles a side make four chevrons towards the front; the next call continues past 62° with
  // another model at 88° and 106°, a little lower.
  yard.girdle(2, turret, 0.42, {32, 62}, ERA::Layout::CHEVRON);
  yard.girdle(1, turret, 0.4, {88, 106});
  yard.accessory("smoke_launcher", {turret, 3, {2, 0.4, 1.3}}, {}, Sides::BOTH);
  // The one thing the caller decides. Any kind passed in has to suit this spot on the roof and
  // take a sight_weapon field.
  yard.accessory(sight, {turret, 0, {-0.45, 1, -0.55}}, {{"sight_weapon", double(tank.gun)}});
  yard.accessory("laser_rangefinder", {turret, 0, {0.95, 1, -0.3}});
  yard.accessory("opt06", {turret, 0, {0.04, 1, -0.6}}, {{"sight_weapon", double(tank.gun)}});
  yard.fender_load("dec037", 0.9);
  yard.loose("dec033", turret, pose_at({0, 0.2, 1.69}, {0, 180, 0}));
  yard.accessory("dec024", {0, 6, {0, 0.25, 4}});
  yard.livery("CAM_S_007");
  return yard.design();
}

}  // namespace

// Differs from the early one in the sight alone; even the name in the design is the same, so a
// caller has to tell them apart by the function it called.
Dict utility_assault_tank_bvm() {
  return bvm("th02");
}

// The first ones still had no thermal sight.
Dict early_utility_assault_tank_bvm() {
  return bvm("nv02");
}

}  // namespace tess
