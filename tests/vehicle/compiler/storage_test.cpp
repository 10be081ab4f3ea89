/*
 * Checks how stored designs come back. Design::decode brings older versions up to date, mends or
 * limits some values, and answers with an empty Dict for what it refuses; the slots carry designs
 * through files. armed_design gives a sound vehicle for tests to damage, and old_design takes a
 * blank one back in time by removing or reshaping fields. Dict and Array are shared handles, so a
 * change through a local such as hull reaches the design, and decode may change its argument too;
 * copy() is needed where two values must stay apart.
 */
#include "vehicle/compiler/storage.hpp"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/core/json.hpp"
#include "support/user_folder.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/materials.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/kit/mutations.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// A turret (1) with a cannon (2) and a machine gun (3) on a tracked hull.
Dict armed_design() {
  Dict design = Design::blank();
  // The order of insertion fixes the ids 1, 2 and 3 that the tests below refer to by number.
  const int turret = WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret());
  WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(turret));
  WeaponLayout::insert(design, "guns", WeaponLayout::new_machine_gun(turret, 0, 0, 0));
  design.array("wheels").array(0).push(Dict{{"z", 0.1}, {"y", 0.0}, {"radius", 0.3}});
  Dict engine = Design::module_at(ModuleKind::ENGINE, Vec3(0, 0, 1));
  engine.merge(Power::engine_config("v_gas"));
  design.array("modules").push(engine);
  return design;
}

// The same vehicle as a version of the game stored it that old.
Dict old_design(int version) {
  Dict design = Design::blank(), hull = design.dict("hull"), running = design.dict("running");
  design.set("version", version);
  // Only the keys matter and the values are ignored, so a Dict of defaults can serve as the list
  // of fields to remove.
  const auto strip = [](Dict record, const Dict& keys) {
    for (const auto& [key, value] : keys) record.remove(key);
  };
  Dict fuel{{"type", "fuel"}, {"p", Array{0, 0, 1}}, {"capacity", 120}, {"zone", "hull"}, {"turret_id", 0}};
  design.array("modules").push(fuel);
  // The steps run from the newest change to the oldest, and a version goes through each one that
  // came after it. Version 16 loses skirt_groups, hatches and two track fields and gains a drive
  // shaft, but keeps its optics.
  if (version < 23) design.remove("skirt_groups");
  if (version < 22)
    design.array("modules").push(Dict{{"type", "drive_shaft"}, {"zone", "hull"}, {"p", Array{0, 0, 0}}});
  if (version < 18) design.remove("hatches");
  if (version < 17) strip(running, {{"track_style", 0}, {"shoe_length", 0}});
  if (version < 15) design.set("smoke_profiles", "none yet");
  if (version < 13) design.remove("optics");
  // From version 11 on, turrets and guns are lists with ids. Older designs have one turret and one
  // gun record instead, which the rest builds.
  if (version >= 11) return design;

  strip(design, {{"turrets", 0}, {"guns", 0}, {"next_station_id", 0}});
  const auto module = [&](std::string_view type, double capacity) {
    design.array("modules").push(
        Dict{{"type", type}, {"p", Array{0, 0.1, 0}}, {"capacity", capacity}, {"zone", "turret"}});
  };
  module("breech", 0);
  module("traverse_unit", 0);
  module("ammo", 192);
  // The plating is copied so that the turret has rows of its own; a shared list would let a change
  // to one structure show in the other.
  Dict turret{
      {"enabled", true}, {"x", 0.1}, {"width", 1.9}, {"armor", 40}, {"plating", hull["plating"].copy()},
      {"growth", 0}};
  Dict gun{{"enabled", true},     {"size", 88},   {"length", 4.4}, {"mount_x", 0.05},
           {"mount_height", 0.5}, {"profile", 1}, {"shape", 0},    {"wall", 30}};
  design.merge({{"turret", turret}, {"gun", gun}});
  if (version < 10) {
    // Rows are cut to two entries here, before the step for versions under 5 removes the plating
    // altogether.
    for (const Dict& structure : {hull, turret})
      for (const Value& row : structure.array("plating")) resize(row.array(), 2);
  }
  if (version < 8) strip(gun, {{"profile", 0}, {"shape", 0}, {"wall", 0}});
  if (version < 7) strip(running, Design::running_defaults());
  if (version < 5)
    for (const Dict& structure : {hull, turret}) strip(structure, {{"plating", 0}, {"growth", 0}});
  if (version < 4) {
    strip(hull, {{"recess", 0}, {"shoulder", 0}});
    design.remove("suspension");
    for (Dict part : records(design, "modules")) part.remove("zone");
  }
  if (version < 3) strip(gun, Design::gun_mount_defaults());
  if (version < 2) strip(hull, Design::profile_defaults());
  return design;
}

// Goes through JSON text and back, so that numbers have the kinds a file would give them. The
// design must be writable, as both results are dereferenced unchecked.
Value stored(const Dict& design) {
  return *Json::parse(*Json::write(design));
}

TEST(Decode, BringsEveryVersionUpToDate) {
  for (int version = 1; version <= Design::VERSION; ++version) {
    const Dict design = Design::decode(stored(old_design(version)));
    ASSERT_FALSE(design.empty()) << "version " << version;
    // A version that came back as a real number would still compare equal as a whole one, so the
    // kind is checked separately.
    EXPECT_EQ(design["version"].kind(), Kind::WHOLE);
    EXPECT_EQ(design.whole("version"), Design::VERSION);
    // The count is the same for all versions, including those from which old_design removed
    // running fields.
    EXPECT_EQ(design.dict("running").size(), 27u);
    const Value once = stored(design);
    // Decoding a decoded design must change nothing. The copy keeps the expected value apart from
    // the one that decode may alter.
    EXPECT_EQ(Design::decode(once.copy()), once.dict()) << "version " << version;
  }
}

TEST(Decode, GivesOldTurretsAndGunsTheirIds) {
  const Dict design = Design::decode(old_design(10));
  const Dict gun = design.array("guns").dict(0), turret = design.array("turrets").dict(0);
  EXPECT_EQ(turret.whole("id"), 1);
  EXPECT_EQ(turret.vec3("p"), Vec3(0.1, 0, -0.26));
  EXPECT_EQ(gun.whole("id"), 2);
  // A length of 4.4 m at 88 mm is 4.4 / 0.088 = 50 calibers.
  EXPECT_DOUBLE_EQ(gun.real("calibers"), 50);
  EXPECT_TRUE(gun.flag("primary"));
  // The breech is no longer a module after decoding; breech_trim holds the 0, 0.1, 0 at which the
  // old module stood.
  EXPECT_EQ(gun.vec3("breech_trim"), Vec3(0, 0.1, 0));
  EXPECT_EQ(design.whole("next_station_id"), 3);
  // The old modules written above include a traverse unit but no elevation unit, yet gun 2 must
  // end up with one.
  EXPECT_GE(WeaponLayout::drive_index(design, ModuleKind::ELEVATION_UNIT, 2), 0);
  EXPECT_GE(WeaponLayout::drive_index(design, ModuleKind::TRAVERSE_UNIT, 1), 0);
  for (const Dict& part : records(design, "modules")) {
    EXPECT_NE(module_kind(part), ModuleKind::BREECH);
    if (module_kind(part) != ModuleKind::AMMO) continue;
    EXPECT_EQ(part.whole("gun_id"), 2);
    // The rack grows in proportion to the caliber: 0.66 * 2 * 88 / 75 = 1.5488.
    EXPECT_NEAR(part.vec3("rack_size").x, 0.66 * 2 * 88 / 75, 1e-9);
  }

  Dict bare = old_design(10);
  // With the turret switched off, its gun must go too, and no module may be left in a turret zone.
  bare.dict("turret").set("enabled", false);
  const Dict hull_only = Design::decode(bare);
  EXPECT_TRUE(hull_only.array("guns").empty());
  for (const Dict& part : records(hull_only, "modules")) {
    EXPECT_TRUE(part.is("zone", "hull"));
    EXPECT_NE(module_kind(part), ModuleKind::TRAVERSE_UNIT);
  }
}

TEST(Decode, RaisesOldCarousels) {
  for (const int version : {30, 31, 32}) {
    Dict design = armed_design(),
         loader = Design::module_at(ModuleKind::CAROUSEL_LOADER, Vec3(0.0), "turret");
    // The ids match the cannon and turret of armed_design, so the references are sound and only
    // the version varies.
    loader.merge({{"gun_id", 2.0}, {"turret_id", 1.0}, {"capacity", 8.0}});
    design.array("modules").push(loader);
    design.set("version", version);
    const double grown =
        Ammo::loader_size(ModuleKind::CAROUSEL_LOADER, 75).y - Ammo::single_deck_carousel_size(75).y;
    EXPECT_EQ(Design::decode(design).empty(), version == 32);  // its gun does not load in two pieces
    // decode moves the loader in the design it was given, so the local handle shows the result.
    // Only version 30 is raised, by half of the added height, which keeps the underside of a box
    // centred on p where it was.
    EXPECT_NEAR(loader.vec3("p").y, version < 31 ? grown / 2 : 0, 1e-12);
  }
}

TEST(Decode, MendsReferences) {
  Dict design = armed_design();
  Dict gun_sight{{"type", "opt01"}, {"p", Array{0, 1, 0}}, {"sight_weapon", 3}};
  design.array("accessories").push(gun_sight);
  design.set("crew_language", "fr");
  design.set("weapon_controls", Dict{{"guns", Array{2, 2, 3}}, {"mode", 1}, {"elevation_pct", 100}});
  const Dict decoded = Design::decode(design);
  ASSERT_FALSE(decoded.empty());
  // The sight is looked at through the handle that went into the design, so this shows that decode
  // mends its argument in place.
  EXPECT_FALSE(gun_sight.has("sight_weapon"));  // it names a machine gun
  EXPECT_FALSE(decoded.has("crew_language"));
  // Of guns 2, 2 and 3 only one 2 is left: the repeat and the machine gun are dropped, and so is
  // mode.
  EXPECT_EQ(decoded.dict("weapon_controls"), (Dict{{"guns", Array{2}}, {"elevation_pct", 100}}));
}

// The id is set directly, without drawing on next_station_id. The cases below accept 999998 and
// refuse 999999, whose successor would be 1000000, a number that is refused elsewhere as too
// large.
void add_launcher(const Dict& design, int id) {
  const Dict launcher{{"type", "smoke_launcher"}, {"p", Array{0, 0, 0}}, {"id", id}};
  Smoke::configure(launcher);
  design.array("accessories").push(launcher);
}

void add_antennas(const Dict& design, int count) {
  for (int i = 0; i < count; ++i)
    design.array("accessories").push(Dict{{"type", "antenna"}, {"p", Array{0, 0, 0}}});
}

// Each change alone decides.
TEST(Decode, RefusesWhatIsOutOfOrder) {
  // change is a plain function pointer, so the lambdas cannot capture anything. It takes the Dict
  // by value, but that is a handle, and edits reach the design under test.
  struct Case {
    const char* what;
    void (*change)(Dict design);
    bool accepted = false;
  };
  // Refusal is the default, so only cases marked true must pass. Several come in pairs around a
  // limit: a spring of 999999.9 passes and 1e6 does not, 2000 antennas pass and 2001 do not.
  const Case cases[]{
      {"nothing", [](Dict) {}, true},
      {"version text", [](Dict d) { d.set("version", "33"); }},
      {"version 33.5", [](Dict d) { d.set("version", 33.5); }},
      {"version 34", [](Dict d) { d.set("version", 34); }},
      {"a missing list", [](Dict d) { d.remove("optics"); }},
      {"ten plating rows", [](Dict d) { resize(d.dict("hull").array("plating"), 10); }},
      {"a flag for a number", [](Dict d) { d.dict("hull").set("length", true); }},
      {"a number for a flag", [](Dict d) { d.array("tracks").set(0, 1); }},
      {"a huge number", [](Dict d) { d.dict("running").set("spring", 1e6); }},
      {"a large number", [](Dict d) { d.dict("running").set("spring", 999999.9); }, true},
      {"a hull too long", [](Dict d) { d.dict("hull").set("length", 8.6); }},
      {"a fractional counter", [](Dict d) { d.set("next_station_id", 7.5); }},
      {"an id beyond the counter", [](Dict d) { d.set("next_station_id", 3); }},
      {"two parts of one id", [](Dict d) { d.array("guns").dict(0).set("id", 1); }},
      {"a gun on nothing", [](Dict d) { d.array("guns").dict(0).set("turret_id", 9); }},
      {"a shoe length of 5 cm", [](Dict d) { d.dict("running").set("shoe_length", 0.05); }},
      {"controls that are a list", [](Dict d) { d.set("weapon_controls", Array()); }},
      {"control of an unborn gun",
       [](Dict d) {
         d.set("weapon_controls", Dict{{"guns", Array{9}}});
       }},
      {"a chassis without axles",
       [](Dict d) {
         d.set("road", Dict{{"active", true}});
       }},
      {"a sound chassis", [](Dict d) { d.set("road", RoadLayout::quick(d.dict("hull"), 3)); }, true},
      {"thirteen wheels",
       [](Dict d) {
         // Twelve copies join the wheel that armed_design put there. Without copy() the list would
         // hold one wheel thirteen times.
         for (int i = 0; i < 12; ++i)
           d.array("wheels").array(0).push(d.array("wheels").array(0).dict(0).copy());
       }},
      {"sixty-five modules",
       [](Dict d) {
         // With the engine of armed_design these 64 make 65.
         for (int i = 0; i < 64; ++i)
           d.array("modules").push(Design::module_at(ModuleKind::RADIATOR, Vec3(0.0)));
       }},
      {"a round under the step",
       [](Dict d) {
         Dict round = Design::module_at(ModuleKind::ROUND, Vec3(0.0));
         round.set("wall", 8);
         d.array("modules").push(round);
       }},
      {"33 plates",
       [](Dict d) {
         const Dict plate{{"p", Array{0, 0, 0}}, {"width", 1}, {"height", 1},
                          {"thickness", 20},     {"yaw", 0},   {"tilt", 0}};
         for (int i = 0; i < 33; ++i) d.array("armor").push(plate.copy());
       }},
      {"a turret in the next field",
       [](Dict d) {
         d.array("turrets").dict(0).set("p", Array{0, 0, 40});
       }},
      {"an antenna beyond the horizon",
       [](Dict d) {
         add_antennas(d, 1);
         d.array("accessories").dict(0).set("p", Array{90000, 0, 0});
       }},
      {"a rack for rounds of no size",
       [](Dict d) {
         d.array("modules").push(with(Design::module_at(ModuleKind::AMMO, Vec3(0.0)), {{"caliber", -75.0}}));
       }},
      {"two thousand antennas", [](Dict d) { add_antennas(d, 2000); }, true},
      {"one more", [](Dict d) { add_antennas(d, 2001); }},
      {"a launcher", [](Dict d) { add_launcher(d, 999998); }, true},
      {"a launcher that leaves no ids", [](Dict d) { add_launcher(d, 999999); }},
  };
  for (const Case& c : cases) {
    Dict design = armed_design();
    c.change(design);
    EXPECT_EQ(!Design::decode(design).empty(), c.accepted) << c.what;
  }
  // A root that is not a Dict is refused in the same way, with an empty result.
  EXPECT_TRUE(Design::decode(Array()).empty());
}

// Figures that no garage offers are brought back into its range.
TEST(Decode, TamesFigures) {
  Dict design = armed_design(), hull = design.dict("hull");
  design.dict("running").merge({{"spring", 9000.0}, {"damper", 0.0}, {"grip", 1.0}});
  for (int i = 0; i < 10; ++i) {  // out with the one, in with the other
    for (const int direction : {1, 2}) {
      // Left unlimited, the swing between 300 and 8 mm could shift the outer face by 292 mm a
      // round, almost 3 m after ten. set_plate must hold it at 0.3 m.
      hull.set("growth", double(direction));
      Armor::set_plate(hull, 2, direction == 1 ? 300 : 8);
    }
  }
  EXPECT_LE(Armor::offset(hull, 2, ArmorSide::OUTER), 0.3);
  // Writes the row directly, past the limit in set_plate, so that decode has to apply it.
  hull.array("plating").array(3).set(1, 5000.0);
  const Dict decoded = Design::decode(design);
  ASSERT_FALSE(decoded.empty());
  EXPECT_EQ(Armor::offset(decoded.dict("hull"), 3, ArmorSide::OUTER), 0.3);
  const Dict running = decoded.dict("running");
  // Vec3 serves only to compare three numbers at once: 9000 comes down to 420, 0 goes up to 5, and
  // a grip of 1 is in range and stays.
  EXPECT_EQ(Vec3(running.real("spring"), running.real("damper"), running.real("grip")), Vec3(420, 5, 1));
}

TEST(Decode, ChecksReactiveTilesAndTwins) {
  // Each call starts from a new vehicle, so only the given parts decide. They are inserted as
  // handles, and the caller can see afterwards what became of them.
  const auto accepted = [](const std::vector<Dict>& parts) {
    Dict design = armed_design();
    for (Dict part : parts) WeaponLayout::insert(design, "armor", part);
    return !Design::decode(design).empty();
  };
  const auto tile = [](int model, std::initializer_list<std::pair<Key, Value>> changes = {}) {
    Dict part = ERA::new_part(model);
    part.merge(Dict(changes));
    return part;
  };
  const Dict loose = tile(0);
  EXPECT_TRUE(accepted({loose}));
  // This is the tile that the design held, so it shows the mount as it stands after insertion and
  // decoding.
  EXPECT_EQ(loose.dict("mount"), (Dict{{"host", "hull"}, {"turret_id", 0}, {"free", true}, {"gun_id", 0}}));
  EXPECT_FALSE(accepted({tile(2, {{"era_layout", 1}})}));  // no such group of that model
  // The thickness belongs to the model, and a tile that disagrees with it is refused.
  EXPECT_FALSE(accepted({tile(0, {{"thickness", 90}})}));
  EXPECT_FALSE(accepted(
      {tile(0, {{"mount", Dict{{"host", "hull"}, {"turret_id", 1}, {"free", true}, {"gun_id", 0}}}})}));
}

// Numbers, kinds and fields changed at random: nothing crashes, and what is accepted stays so.
TEST(Decode, SurvivesMutations) {
  // The fixed seed repeats the same changes in each run, so a failure can be reproduced.
  Random random(7);
  int accepted = 0;
  for (int i = 0; i < 3000; ++i) {
    // Odd rounds damage the current vehicle and even rounds one of an older version, with one to
    // three changes each.
    const Value design = i % 2 ? armed_design() : old_design(1 + i % Design::VERSION);
    for (int change = 0; change < 1 + i % 3; ++change) mutate(random, design);
    const Dict decoded = Design::decode(design);
    if (decoded.empty()) continue;
    ++accepted;
    const Value again = stored(decoded);
    EXPECT_EQ(Design::decode(again.copy()), again.dict());
  }
  // If nearly everything were refused, the check above would hardly run; more than 300 of the 3000
  // must get through.
  EXPECT_GT(accepted, 300);
}

// Holds a user folder for as long as the test runs, so that slot files are written there.
class Slots : public testing::Test {
  const UserFolder folder_;
};

TEST_F(Slots, KeepWhatTheyAreGiven) {
  const Dict design = armed_design();
  ASSERT_EQ(Design::save_slot(3, design), FileError::NONE);
  ASSERT_EQ(Design::save_slot(12, old_design(12)), FileError::NONE);

  Dict broken = design.copy();
  // Damages a copy, because the untouched design is still needed for the comparison with slot 3.
  broken.dict("hull").set("curve", INF);  // would make a text that nobody reads
  EXPECT_NE(Design::save_slot(3, broken), FileError::NONE);
  EXPECT_EQ(Design::save_slot(3, Dict{{"version", 1}}), FileError::INVALID) << "could not be loaded again";
  // Both failed saves went to slot 3, and neither may have replaced the good design stored first.
  EXPECT_EQ(Design::load_slot(3), Design::decode(design));
  EXPECT_EQ(Design::load_slot(12).whole("version"), Design::VERSION);
  // Loading brings the design up to date in memory only; the file still says version 12.
  EXPECT_EQ(Json::load(Design::slot_file(12)).content.dict().whole("version"), 12);

  // Cut off after 200 bytes, the text is no longer complete JSON. A damaged slot and one never
  // written both load as an empty Dict.
  std::filesystem::resize_file(Design::slot_file(3), 200);
  EXPECT_TRUE(Design::load_slot(3).empty());
  EXPECT_TRUE(Design::load_slot(4).empty());
}

}  // namespace
}  // namespace tess
