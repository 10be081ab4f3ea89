/*
 * Turns a stored design of version 1 to VERSION into a current one, or answers with an empty Dict
 * when it is refused. Control enters at decode: it checks the version, lets migrate run the steps
 * that the record still needs, validates the result, then repairs details that a sound design may
 * still carry. Dict and Array act as handles here, so steps and repairs edit the one record in
 * place and report failure by false. Order matters throughout: later steps build on keys and lists
 * that earlier ones left, and the repairs expect the current layout.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/crew/crew_languages.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

using enum Rule::Kind;
using enum Rule::Presence;

// ---- Steps from one version of the record to the next. False: the record is broken.

bool fill(const Dict& design, std::string_view record, const Dict& defaults) {
  // Anything but a dict under this key makes the record broken, which ends the migration.
  if (!design[record].is_dict()) return false;
  design.dict(record).fill(defaults);
  return true;
}

// Cannot fail: entries that are no dicts are passed over, and the true lets it stand in a chain of
// && or as the result of a step. A caller that needs sound entries checks them first.
bool fill_each(const Dict& design, std::string_view list, const Dict& defaults) {
  for (const Value& item : design.array(list))
    if (item.is_dict()) item.dict().fill(defaults);
  return true;
}

bool add_suspension_and_zones(Dict design) {
  const Array modules = design.array("modules");
  // all_of is true for an empty list, so the type of the list needs its own check. Both come
  // before the first write.
  if (!design["modules"].is_array() || !std::ranges::all_of(modules, &Value::is_dict)) return false;
  design.set("suspension", Array{true, true});
  return fill_each(design, "modules", {{"zone", "hull"}}) && fill(design, "running", running_defaults()) &&
         fill(design, "hull", {{"recess", 0.0}, {"shoulder", 0.43}});
}

// The single `armor` number of hull and turret becomes the starting value of their plating. If the
// turret is refused, the hull has been changed already; that does no harm to the result, as decode
// gives up the whole design on false.
bool add_plating(Dict design) {
  for (const char* key : {"hull", "turret"}) {
    Dict structure = design.dict(key);
    if (!structure["armor"].is_number()) return false;
    structure.set("plating", Armor::initial(structure.real("armor")));
    structure.set("growth", 0.0);
  }
  return true;
}

bool widen_plating(Dict design) {
  for (const char* key : {"hull", "turret"}) {
    const Dict structure = design.dict(key);
    const Value& rows = structure["plating"];
    if (!rows.is_array() || !std::ranges::all_of(rows.array(), &Value::is_array)) return false;
    // Short rows are padded in place at the end: 40, 30, 20 becomes 40, 30, 20, 0. Rows of four or
    // more stay as they are.
    for (const Value& row : rows.array())
      while (row.array().size() < 4) row.array().push(0.0);
  }
  return true;
}

// Engines lose their `power_id` together with the shafts. The removal works on the design's own
// list, since `modules` is a handle to it.
bool drop_drive_shafts(Dict design) {
  const Array modules = design.array("modules");
  remove_records(modules, [](const Dict& module) { return module.is("type", "drive_shaft"); });
  for (Dict module : records(modules))
    if (module_kind(module) == ModuleKind::ENGINE) module.remove("power_id");
  return true;
}

// A value already stored under the key stays, whatever its type; this step does not judge it.
bool add_list(Dict design, std::string_view key) {
  if (!design.has(key)) design.set(key, Array());
  return true;
}

// ---- Version 11: a design's one turret and one gun became lists

int upgrade_turret(Dict design, const Dict& old) {
  // 0 means "no turret" to the callers: upgrade_gun then makes no gun, and upgrade_module puts the
  // modules into the hull.
  if (!old.flag("enabled")) return 0;
  Dict turret = WeaponLayout::new_turret();
  for (const char* key : {"width", "length", "height", "speed", "armor", "plating", "growth", "provisional"})
    if (old.has(key)) turret.set(key, old[key]);
  turret.set("p", numbers(Vec3(old.real("x"), 0, old.real("z", -0.26))));
  return WeaponLayout::insert(design, "turrets", turret);
}

// These modules live on as `_trim` and `_variant` fields of the gun, so upgrade_weapons takes them
// out of the list afterwards.
bool is_gun_part(ModuleKind kind) {
  return kind == ModuleKind::BREECH || kind == ModuleKind::RECOIL_UNIT;
}

// Its breech and recoil gear were modules.
Dict upgrade_gun(Dict design, const Dict& old, int host) {
  const double size = old.real("size");
  // A gun needs a turret to stand in, and its size is a divisor below, so zero or less is turned
  // away. The empty record stands for "no gun".
  if (!old.flag("enabled") || host == 0 || size <= 0) return {};
  Dict gun = WeaponLayout::new_gun(host);
  // Copies just the fields that a new gun knows. What follows is set after the copy, so that an
  // old value under the same key cannot win.
  for (const Key& key : gun.keys())
    if (old.has(key)) gun.set(key, old[key]);
  gun.set("turret_id", double(host));
  // Barrel length in calibers: 2.85 m with a 75 mm gun gives 2.85 * 1000 / 75 = 38.
  gun.set("calibers", old.real("length", 2.85) * 1000 / size);
  gun.set("p", numbers(Vec3(old.real("mount_x"), 0, 0)));
  gun.set("primary", true);
  for (const Dict& part : records(design, "modules")) {
    if (!is_gun_part(module_kind(part))) continue;
    const std::string type = part.text("type");
    // The place of the module turns into a trim, zero where it had none. With two modules of one
    // type, the later one overwrites the earlier.
    gun.set(type + "_trim", part.has("p") ? part["p"] : Value(numbers(Vec3(0.0))));
    if (part.has("variant")) gun.set(type + "_variant", part["variant"]);
  }
  WeaponLayout::insert(design, "guns", gun);
  return gun;
}

void upgrade_rack(Dict rack, double caliber) {
  const double rounds = rack.has("capacity") ? std::max(1.0, rack.real("capacity")) : 24;
  rack.set("caliber", caliber);
  if (!rack.has("round_type")) rack.set("round_type", "AP");
  // The count of rounds fills a volume, so a side grows with its cube root: 192 rounds of 75 mm
  // give cbrt(8) = 2, twice the size. Few or small rounds do not shrink the rack, as the factor is
  // at least 1, and MAX_RACK caps each side on its own.
  const Vec3 size = Ammo::RACK_SIZE * std::max(1.0, std::cbrt(rounds / 24) * caliber / 75);
  rack.set("rack_size", numbers(glm::min(size, Ammo::MAX_RACK)));
}

// The zone has to be settled first, because `turret_id` is derived from it: 0 in the hull, else
// the turret. Without a turret all modules go to the hull; with one, drives go to the turret
// wherever they were.
void upgrade_module(Dict module, int host, int gun, double caliber) {
  const ModuleKind type = module_kind(module);
  if (host == 0) module.set("zone", "hull");
  if (host != 0 && is_drive(type)) module.set("zone", "turret");
  module.set("turret_id", module.is("zone", "hull") ? 0.0 : double(host));
  if (type == ModuleKind::AMMO || is_elevation(type)) module.set("gun_id", double(gun));
  if (type == ModuleKind::AMMO) upgrade_rack(module, caliber);
}

bool upgrade_weapons(Dict design) {
  constexpr Rule TURRET[]{{"enabled", FLAG, OPTIONAL}, {"x", REAL, OPTIONAL}, {"z", REAL, OPTIONAL}};
  constexpr Rule GUN[]{{"enabled", FLAG, OPTIONAL},
                       {"size", REAL, OPTIONAL},
                       {"length", REAL, OPTIONAL},
                       {"mount_x", REAL, OPTIONAL}};
  constexpr Rule MODULE[]{{"type", TEXT}, {"zone", TEXT}, {"capacity", REAL, OPTIONAL}};
  const Dict old_turret = design.dict("turret"), old_gun = design.dict("gun");
  const Array modules = design.array("modules");
  // All checks up to the merge below come before the first write. The upgrade functions read these
  // fields without checking their types again.
  if (!design["turret"].is_dict() || !design["gun"].is_dict() || !design["modules"].is_array()) return false;
  if (!fits(old_turret, TURRET) || !fits(old_gun, GUN)) return false;
  if (!std::ranges::all_of(modules,
                           [&](const Value& part) { return part.is_dict() && fits(part.dict(), MODULE); }))
    return false;

  // The lists and the counter must exist before anything is inserted. Ids begin at 1, which leaves
  // 0 free for "none".
  design.merge({{"turrets", Array()}, {"guns", Array()}, {"next_station_id", 1.0}});
  // The turret comes first, as the gun needs its id; the gun comes before the removal, as it reads
  // breech and recoil gear from the modules.
  const int host = upgrade_turret(design, old_turret);
  const int gun = id_of(upgrade_gun(design, old_gun, host));
  // Drives with nothing left to move go as well: elevation without a gun, traverse without a
  // turret.
  remove_records(modules, [&](const Dict& module) {
    const ModuleKind type = module_kind(module);
    return is_gun_part(type) || (gun == 0 && is_elevation(type)) || (host == 0 && is_traverse(type));
  });
  for (const Dict& module : records(modules)) upgrade_module(module, host, gun, old_gun.real("size", 75));
  for (const Dict& plate : records(design, "armor")) {
    Dict mount = plate.dict("mount");
    if (mount.is("host", "turret")) mount.set("turret_id", double(host));
  }
  design.remove("gun");
  design.remove("turret");
  return true;
}

// Gun and turret of such a design need a drive each.
void add_missing_drives(const Dict& design) {
  // Looks for a drive by the id of its gun, then by the id of its turret, and adds one just where
  // none is found. Upgraded designs need this because upgrade_weapons drops and rebinds drives but
  // creates none.
  for (const Dict& gun : records(design, "guns")) {
    const int id = id_of(gun), host = host_of(gun);
    if (WeaponLayout::drive_index(design, ModuleKind::ELEVATION_UNIT, id) >= 0) continue;
    add_module(design, {.kind = ModuleKind::ELEVATION_UNIT, .zone = "turret", .host = host, .gun_id = id});
  }
  for (const Dict& turret : records(design, "turrets")) {
    const int id = id_of(turret);
    if (WeaponLayout::drive_index(design, ModuleKind::TRAVERSE_UNIT, id) >= 0) continue;
    add_module(design, {.kind = ModuleKind::TRAVERSE_UNIT, .zone = "turret", .host = id});
  }
}

// ---- All steps in their order

struct Migration {
  // A version 10 record skips the step with 10 here and begins with the one for 11.
  int below;  // for records older than this version
  bool (*apply)(Dict design);
};
// Keep the entries in ascending order. Those before 11 work on `gun` and `turret`, which
// upgrade_weapons removes, and the skirt steps for 24 and 25 work on the list that 23 adds.
constexpr std::array MIGRATIONS{
    Migration{2, [](Dict design) { return fill(design, "hull", profile_defaults()); }},
    Migration{3, [](Dict design) { return fill(design, "gun", gun_mount_defaults()); }},
    Migration{4, add_suspension_and_zones},
    Migration{5, add_plating},
    Migration{7, [](Dict design) { return fill(design, "running", running_defaults()); }},
    Migration{8, [](Dict design) { return fill(design, "gun", Arms::gun_defaults()); }},
    Migration{10, widen_plating},
    Migration{11, upgrade_weapons},
    Migration{13, [](Dict design) { return add_list(design, "optics"); }},
    Migration{15, [](Dict design) { return design.set("smoke_profiles", Dict()), true; }},
    Migration{17, [](Dict design) { return fill(design, "running", running_defaults()); }},
    Migration{18, [](Dict design) { return add_list(design, "hatches"); }},
    Migration{22, drop_drive_shafts},
    Migration{23, [](Dict design) { return add_list(design, "skirt_groups"); }},
    Migration{24,
              [](Dict design) {
                return fill_each(design, "skirt_groups", {{"x_shift", 0.0}, {"auto_clearance", true}});
              }},
    Migration{25,
              [](Dict design) {
                // Apart from the step above, so that version 24 records, which skip that one,
                // still receive `coverage`.
                return fill_each(design, "skirt_groups", {{"coverage", 0.0}});
              }},
};

// `version` stays that of the stored record through all steps. all_of stops at the first step that
// fails, so later ones do not see a broken record.
bool migrate(const Dict& design, int version) {
  return std::ranges::all_of(
      MIGRATIONS, [&](const Migration& step) { return version >= step.below || step.apply(design); });
}

// ---- Repairs of a sound design

// Carousels feed rounds in two pieces, and grew by a deck, upward from the same floor.
void repair_carousels(const Dict& design, int version) {
  if (version >= 32) return;
  for (Dict loader : records(design, "modules")) {
    if (module_kind(loader) != ModuleKind::CAROUSEL_LOADER) continue;
    Dict gun = WeaponLayout::served_gun(design, loader);
    if (!gun.empty()) gun.set("split_load", true);
    // Version 31 already has the taller carousel and lacks just the split load; moving it again
    // would lift it off its floor.
    if (version >= 31) continue;
    const double caliber = Ammo::caliber(design, loader);
    const double grown = Ammo::loader_size(ModuleKind::CAROUSEL_LOADER, caliber).y -
                         Ammo::single_deck_carousel_size(caliber).y;
    // `p` moves by half the growth to hold the floor: 0.4 m more height means 0.2 m up. The
    // rotation makes that the loader's own up, also when it is tilted.
    loader.set("p", numbers(loader.vec3("p") + rotation(loader) * UP * (grown / 2)));
  }
}

void repair_accessories(Dict design) {
  for (Dict part : records(design, "accessories")) {
    if (part.has("sight_weapon")) {
      // A sight keeps its link just to an existing gun that is no machine gun and shares its host.
      // The empty check comes first, so the others see a real gun.
      const Dict gun = WeaponLayout::gun(design, int(part.whole("sight_weapon")));
      if (gun.empty() || is_machine_gun(gun) || host_of(gun) != Addons::host(part))
        part.remove("sight_weapon");
    }
    if (part.is("type", Smoke::KIND))
      design.set("next_station_id", std::max(design.real("next_station_id"), part.real("id") + 1));
  }
}

// An unsupported language does not cost the design; the key is dropped instead.
void repair_language(Dict design) {
  if (!CrewLanguages::supported(design.text("crew_language"))) design.remove("crew_language");
}

}  // namespace

Dict decode(const Value& data) {
  Dict design = data.dict();
  if (!data.is_dict() || !whole_within(design["version"], 1, VERSION)) return {};
  const int version = int(design.whole("version"));
  // Has to be asked before migrate, whose step for 13 adds an empty `optics` list and would hide
  // the difference.
  const bool before_optics = version < 13 && !design.has("optics");
  // Migration comes first, since valid_tree and the checks after it meet older records in their
  // upgraded form.
  if (!migrate(design, version) || !valid_tree(design) || !InteriorLayout::validate(design)) return {};
  repair_carousels(design, version);

  if (!draft_limits(design) || !decode_weapon_controls(design) || !LiveryCatalog::validate(design) ||
      !Addons::normalize_decorations(design) || (design.has("road") && !RoadLayout::valid(design["road"])) ||
      !Smoke::valid_profiles(design["smoke_profiles"], design.array("accessories")))
    return {};
  repair_accessories(design);
  if (version < 11) add_missing_drives(design);
  if (before_optics) seed_observation(design);
  if (version < 14)
    for (const Dict& gun : records(design, "guns")) WeaponLayout::bind_cupola(design, gun, true);
  repair_language(design);
  // Marks the steps as done. Decoded again under its old number, a design below 15 would lose its
  // smoke profiles, and one below 31 would have its carousels lifted twice.
  design.set("version", VERSION);
  return design;
}

}  // namespace tess::Design
