/*
 * Decides whether the records of a design have the fields, types and ranges that may be stored.
 * Each kind of part has a function that holds the record against tables of rules, then tests what
 * a table can't express, such as one field that depends on another. PART_LISTS joins the name of a
 * list to its check and its greatest length. storable_part uses it for a single part and also
 * measures the part's distance; valid_tree uses it for whole lists while it walks the fields of a
 * blank design. Types are tested before values are read, so the order of the conditions matters.
 */
#include "vehicle/compiler/part_checks.hpp"

#include <algorithm>
#include <array>

#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

using enum Rule::Kind;
using enum Rule::Presence;

// Accepts -1 and 1. The range test comes first, as the value may be of any type until it has
// passed.
bool either_side(const Value& side) {
  return whole_within(side, -1, 1) && side.whole() != 0;
}

// ---- Skirt groups

bool valid_removed_piece(const Value& piece, int kind) {
  // Proves that the piece is a pair of numbers before its two places are read.
  if (!numbers_within(piece, 2, -NUMBER_LIMIT, NUMBER_LIMIT)) return false;
  const Value &side = piece.array()[0], &slot = piece.array()[1];
  if (!whole_within(side, -1, 1) || !whole_within(slot, 0, NUMBER_LIMIT)) return false;
  // Side 0 is kept for grilles, from REAR_SLOT on. A pair such as [1, 3] is good for every kind;
  // [0, 3] needs a grille and a slot that is not below REAR_SLOT.
  return side.whole() != 0 || (External::is_grille(kind) && slot.whole() >= External::REAR_SLOT);
}

bool valid_skirt_group(const Dict& group) {
  // The list of removed pieces is left out of the comparison with the defaults. RULES asks only
  // that it is a list, and its pieces are tested one by one at the end.
  static const Dict MODEL = External::group_defaults().without({"removed"});
  constexpr Rule RULES[]{{"removed", LIST},
                         {"kind", WHOLE, 0, External::PROFILES.size() - 1},
                         {"coverage", WHOLE, 0, 2},
                         {"mode", WHOLE, 0, 1},
                         {"material", WHOLE, 0, 1},
                         {"count", WHOLE, 1, 40},
                         {"shape", WHOLE, 0, External::SHAPES.size() - 1},
                         {"start", REAL, -0.7, 0.7},
                         {"end", REAL, -0.7, 0.7},
                         {"height", REAL, 0.14, Plate::MAX_HEIGHT},
                         {"thickness", REAL, 2, Plate::MAX_MM},
                         {"gap", REAL, 0, 0.5},
                         {"unit", REAL, 0.14, Plate::MAX_WIDTH},
                         {"angle", REAL, -65, 65},
                         {"vertical", REAL, -3, 3},
                         {"longitudinal", REAL, -4, 4},
                         {"lateral", REAL, 0, 1.6},
                         {"x_shift", REAL, -1.6, 1.6}};
  // This table and the next two hold only for certain kinds and come on top of RULES. Where a
  // field stands in two tables both ranges apply: a long skirt with a count of 20 passes the 1 to
  // 40 of RULES but fails the 2 to 16 of LONG.
  constexpr Rule WHOLE_SIDE[]{{"front_extension", REAL, -0.8, 1.2},
                              {"rear_extension", REAL, -0.8, 1.2},
                              {"ground_gap", REAL, 0.12, 1.2},
                              {"lean", REAL, -12, 12}};
  // The extra thousandth at each end lets a value of 0.6 or 1.4 pass after rounding. Other tables
  // here widen their limits in the same way.
  constexpr Rule FULL_LENGTH[]{{"length_scale", REAL, 0.599, 1.401}};
  constexpr Rule LONG[]{{"length_scale", REAL, 0.349, 1.601},
                        {"count", WHOLE, 2, 16},
                        {"front_angle", REAL, -40, 40},
                        {"rear_angle", REAL, -40, 40}};
  // Has to pass before kind, coverage, start and end are read below, since it settles that they
  // exist and have the right type.
  if (!matches(MODEL, group) || !fits(group, RULES) || !either_side(group["side"])) return false;
  const int kind = int(group.whole("kind"));
  if (group.whole("coverage") != 0 && !External::is_grille(kind)) return false;
  // Equal ends are refused too: a group from 0.2 to 0.2 would have no length.
  if (group.real("start") >= group.real("end")) return false;
  if (External::is_full_length(kind) && !(fits(group, WHOLE_SIDE) && fits(group, FULL_LENGTH))) return false;
  if (External::is_long(kind) && !(fits(group, WHOLE_SIDE) && fits(group, LONG))) return false;
  return std::ranges::all_of(group.array("removed"),
                             [&](const Value& piece) { return valid_removed_piece(piece, kind); });
}

// ---- Hatches and vision devices

bool valid_hatch(const Dict& hatch) {
  constexpr Rule RULES[]{
      {"width", REAL, 0.55, 1.42}, {"length", REAL, 0.55, 1.48},    {"thickness", REAL, 8, 200},
      {"wall", REAL, 8, 100},      {"frame", REAL, 0.02, 0.14},     {"height", REAL, 0, 0.56},
      {"angle", REAL, 40, 165},    {"lid_scale", REAL, 0.93, 1.08}, {"bracket", WHOLE, 0, 3},
      {"optic", WHOLE, 0, 2},      {"offset", REAL, -0.03, 0.03},   {"shield", FLAG, OPTIONAL}};
  // Null for an unknown style. The test of the pointer must stay in front, because the defaults
  // are taken from the model's style.
  const Hatch::Model* model = Hatch::model(hatch.text("style"));
  // The normal need not be exactly of unit length, but it must be at least about 0.89 long. That
  // refuses a zero vector, which gives no direction.
  return model && matches(Hatch::defaults(model->style), hatch) && fits(hatch, RULES) &&
         length_squared(hatch.vec3("normal")) >= 0.8;
}

bool valid_optic(const Dict& optic) {
  constexpr Rule RULES[]{{"type", WHOLE, 0, Observation::DEVICES.size() - 1},
                         {"p", VEC3},
                         {"thickness", REAL},
                         {"bearing", REAL, -180.001, 180.001},
                         {"mount", RECORD}};
  constexpr Rule MOUNT[]{{"host", TEXT}, {"turret_id", REAL}, {"face", REAL},    {"patch", REAL},
                         {"u", REAL},    {"v", REAL},         {"rotation", VEC3}};
  // The mount is opened only after RULES has found a record there.
  return fits(optic, RULES) && fits(optic.dict("mount"), MOUNT);
}

// ---- Turrets and guns

bool valid_turret(const Dict& turret) {
  // Compared with a freshly made turret, so a change to what new_turret returns also changes what
  // is accepted here. Guns work the same way.
  static const Dict MODEL = WeaponLayout::new_turret();
  constexpr Rule RULES[]{{"mount_mode", WHOLE, 0, 2, OPTIONAL}};
  return matches(MODEL, turret) && fits(turret, RULES);
}

bool valid_gun(const Dict& gun) {
  static const Dict MODEL = WeaponLayout::new_gun(0);
  // Most of these are optional: a gun without them passes, but one that is present must be in
  // range.
  constexpr Rule RULES[]{{"mount_height", REAL, -1, 2},
                         {"breech_trim", VEC3, -REACH, REACH, OPTIONAL},
                         {"recoil_unit_trim", VEC3, -REACH, REACH, OPTIONAL},
                         {"cannon_template", TEXT, OPTIONAL},
                         {"elevated_mount", FLAG, OPTIONAL},
                         {"muzzle_device", WHOLE, 0, 4, OPTIONAL},
                         {"horizontal_arc", REAL, 0, 25, OPTIONAL},
                         {"shield_style", WHOLE, 0, Mantlet::NAMES.size() - 1, OPTIONAL},
                         {"shield_width", REAL, 0.26, 2.5, OPTIONAL},
                         {"shield_height", REAL, 0.26, 1.6, OPTIONAL},
                         {"shield_mm", REAL, Armor::MIN_MM, Armor::MAX_MM, OPTIONAL},
                         {"shield_offset", VEC3, -0.401, 0.401, OPTIONAL},
                         {"shield_angles", VEC3, -18.001, 18.001, OPTIONAL},
                         {"shield_fixed", FLAG, OPTIONAL},
                         {"split_load", FLAG, OPTIONAL},
                         {"rigid_mount", FLAG, OPTIONAL},
                         {"trunnion_z", REAL, -0.151, 0.151, OPTIONAL}};
  if (!matches(MODEL, gun) || !fits(gun, RULES)) return false;
  // Asks for the presence of the field and not its value, so a gun of another template is refused
  // even if the flag is false.
  if (gun.has("elevated_mount") && !gun.is("cannon_template", "howitzer")) return false;
  if (!gun.has("cannon_template")) return true;
  // A template is allowed only on a main gun, and its name must be one of the known families.
  return is_main_gun(gun) &&
         std::ranges::find(Arms::FAMILIES, gun.text("cannon_template")) != Arms::FAMILIES.end();
}

// ---- Road wheels

bool valid_road_wheel(const Dict& wheel) {
  constexpr Rule RULES[]{{"z", REAL, -0.49, 0.49},
                         {"y", REAL, -0.3, 0.3},
                         {"radius", REAL, 0.18, 0.65},
                         {"style", WHOLE, 0, 2, OPTIONAL}};
  // The table limits single values; whether the wheel as a whole suits the role of a road wheel is
  // left to TrackWheels.
  return fits(wheel, RULES) && TrackWheels::valid_part(wheel, TrackWheels::Role::ROAD);
}

// ---- Modules

bool stored_round(std::string_view kind) {
  // Compares with the text keys of the round types in STORAGE_TYPES, so MIX has to be allowed
  // separately by the caller.
  return std::ranges::any_of(Arms::STORAGE_TYPES, [&](RoundKind type) { return Arms::key(type) == kind; });
}

bool valid_load_mix(const Dict& part) {
  if (!part.has("load_mix")) return true;
  // Single rounds count as ammunition but can't carry a mix. An empty mix passes, and the limit of
  // 120 holds for each entry, not for their sum.
  const bool carries = is_ammunition(module_kind(part)) && module_kind(part) != ModuleKind::ROUND;
  return carries && part["load_mix"].is_dict() &&
         std::ranges::all_of(part.dict("load_mix"), [](const Dict::Entry& load) {
           return stored_round(load.key.text()) && whole_within(load.value, 0, 120);
         });
}

bool valid_single_round(const Dict& part) {
  if (part.is("round_type", Arms::MIX)) return false;
  // A round without a wall is taken to be on the left side.
  const Value wall = part.has("wall") ? part["wall"] : Value(Armor::LEFT_SIDE);
  // The wall may be a fraction and is cut to a whole index, so 2.7 means wall 2. The upper bound
  // just below COUNT keeps the index inside the list of walls.
  return real_within(wall, 0, Armor::COUNT - 0.001) && int(wall.real()) != Armor::STEP_UNDERSIDE;
}

bool valid_crew_member(const Dict& part) {
  constexpr Rule RULES[]{{"pose", REAL, 0, 3, OPTIONAL},
                         {"duties", REAL, 0, 63, OPTIONAL},
                         {"appearance", REAL, 0, 2, OPTIONAL},
                         {"seat_height", REAL, -0.181, 0.181, OPTIONAL}};
  return fits(part, RULES);
}

bool valid_module(const Dict& part) {
  constexpr Rule RULES[]{{"type", TEXT},
                         {"p", VEC3},
                         {"capacity", REAL},
                         {"zone", TEXT},
                         {"turret_id", REAL},
                         {"mixture", REAL, 0.849, 1.151, OPTIONAL},
                         {"round_type", TEXT, OPTIONAL},
                         {"caliber", REAL, 5, Arms::MAIN_GUN_MAX_MM, OPTIONAL},
                         {"variant", WHOLE, 0, 2, OPTIONAL},
                         {"rate", REAL, 0.49, 1.51, OPTIONAL},
                         {"drive_type", WHOLE, 0, 1, OPTIONAL},
                         {"scale", REAL, 0.3, 3, OPTIONAL}};  // the garage offers half of that
  // This table and the next are applied at the end to ammunition racks and fuel tanks alone. Other
  // modules are not refused for what they hold in these fields.
  constexpr Rule RACK[]{{"rack_size", VEC3, 0, Ammo::MAX_RACK, OPTIONAL}};
  constexpr Rule TANK[]{{"size_scale", REAL, 0.45, 1.55, OPTIONAL}, {"fill", REAL, 0, 100, OPTIONAL}};
  constexpr Rule SERVES_A_GUN[]{{"gun_id", WHOLE}};
  constexpr std::array<std::string_view, 3> ZONES{"hull", "turret", "ring"};
  if (!fits(part, RULES) || !valid_load_mix(part)) return false;
  const ModuleKind type = module_kind(part);
  // A missing round type counts as AP, so the test below always has a name to look up.
  const std::string round = part.text("round_type", "AP");
  // An unknown type must be turned away before its spec is asked for the page.
  if (type == ModuleKind::UNKNOWN || std::ranges::find(ZONES, part.text("zone")) == ZONES.end()) return false;
  if (round != Arms::MIX && !stored_round(round)) return false;

  // The page selects the further checks, so a new module type on an existing page comes under that
  // page's rules.
  const std::string_view page = module_spec(type).page;
  if (page == "power" && !Power::valid_module(part)) return false;
  if (page == "crew" && !valid_crew_member(part)) return false;
  if (page == "stabilizers" || page == "autoloaders") {
    if (!fits(part, SERVES_A_GUN)) return false;
  }
  // RULES only asks for a number; here the capacity must also be whole and within the limit for
  // this type of loader.
  if (page == "autoloaders" && !whole_within(part["capacity"], 0, WeaponLayout::loader_limit(type)))
    return false;
  if (type == ModuleKind::ROUND && !valid_single_round(part)) return false;
  // Each half reads as a condition: if it is a rack, RACK must fit, and if it is a tank, TANK must
  // fit. Any other type passes both.
  return (type != ModuleKind::AMMO || fits(part, RACK)) && (type != ModuleKind::FUEL || fits(part, TANK));
}

// ---- Accessories

bool valid_accessory(const Dict& part) {
  // Loading makes the id counter pass a launcher's id, and a counter can't reach the limit.
  constexpr double LAST_LAUNCHER = NUMBER_LIMIT - 2;
  // Holds the fields shared by all accessories. The range of stretch is not among them, because it
  // differs between sights and the rest.
  constexpr Rule RULES[]{{"type", TEXT},
                         {"p", VEC3},
                         {"sight_weapon", WHOLE, 0, NUMBER_LIMIT, OPTIONAL},
                         {"scale", REAL, 0.55, 1.65, OPTIONAL},
                         {"length", REAL, 0.45, 2.45, OPTIONAL},
                         {"antenna_strength", REAL, 0, 2, OPTIONAL},
                         {"shift", VEC3, -REACH, REACH, OPTIONAL},
                         {"mount", RECORD, OPTIONAL}};
  constexpr Rule SIGHT[]{{"stretch", VEC3, Sights::MIN_SCALE, Sights::MAX_SCALE, OPTIONAL}};
  constexpr Rule OTHERS[]{{"stretch", VEC3, 0.15, 5, OPTIONAL}};
  constexpr Rule MOUNT[]{
      {"host", TEXT},    {"turret_id", REAL},          {"face", REAL},         {"patch", REAL},
      {"profile", REAL}, {"plane_index", REAL},        {"segment", REAL},      {"u", REAL},
      {"v", REAL},       {"gap", REAL, -REACH, REACH}, {"local_normal", VEC3}, {"rotation", VEC3}};
  if (!fits(part, RULES)) return false;
  const std::string type = part.text("type");
  const bool sight = Sights::contains(type);
  // The type must have a spec, and only a sight may name a weapon that it serves.
  if (!Addons::spec(type) || (part.has("sight_weapon") && !sight)) return false;
  // Decorations have a check of their own. Any other part must not have decor_local at all, since
  // in_reach counts that field as a position.
  if (Decor::has(type) ? !Addons::valid_decoration(part) : part.has("decor_local")) return false;
  if (type == Smoke::KIND && !(Smoke::valid_part(part) && part.real("id") <= LAST_LAUNCHER)) return false;
  // One of the two stretch tables applies, never both.
  if (sight ? !fits(part, SIGHT) : !fits(part, OTHERS)) return false;
  return !part.has("mount") || fits(part.dict("mount"), MOUNT);
}

// ---- The whole design

struct PartList {
  std::string_view key;
  // A plain function pointer, so that the table can be constexpr; an entry can be a function or a
  // lambda without captures.
  bool (*valid)(const Dict& part);
  std::size_t most;
};
// Entries are found by key, so their order is free. A list without an entry gets no check of its
// parts from storable_part, and valid_tree merely matches it against the blank design.
constexpr std::array<PartList, 8> PART_LISTS{{
    {"armor", [](const Dict& part) { return valid_armor_part(part); }, MAX_PARTS},
    {"skirt_groups", valid_skirt_group, MAX_PARTS},
    {"accessories", valid_accessory, MAX_PARTS},
    {"modules", valid_module, MAX_MODULES},
    {"turrets", valid_turret, WeaponLayout::MAX_TURRETS},
    {"guns", valid_gun, WeaponLayout::MAX_GUNS},
    {"optics", valid_optic, Observation::LIMIT},
    {"hatches", valid_hatch, MAX_PARTS},
}};
// Kept out of the table because this field holds two lists, one for each side, and the limit
// counts for each of them.
constexpr PartList ROAD_WHEELS{"wheels", valid_road_wheel, MAX_WHEELS};  // of a side

bool valid_list(const PartList& list, const Value& value) {
  // The length is tested before the parts, so an oversized list is refused without looking at
  // them. An empty list passes.
  return value.is_array() && value.array().size() <= list.most &&
         std::ranges::all_of(value.array(),
                             [&](const Value& part) { return part.is_dict() && list.valid(part.dict()); });
}

bool valid_wheels(const Value& sides) {
  // There must be exactly two sides, though either may be empty.
  return sides.is_array() && sides.array().size() == 2 &&
         std::ranges::all_of(sides.array(), [](const Value& side) { return valid_list(ROAD_WHEELS, side); });
}

}  // namespace

bool in_reach(const DesignContext& design, std::string_view list, const Dict& part) {
  // The larger value on each axis of the two positions. Distance is then measured by the longest
  // axis and not as a straight line: (3, 1, 4) counts as 4.
  const Vec3 away = glm::max(glm::abs(part.vec3("p")), glm::abs(part.vec3("decor_local")));
  // Turrets have the difference added, so that comparing with REACH amounts to comparing their own
  // distance with TURRET_REACH. If REACH were 10 and TURRET_REACH 8, a turret at 7 would count as
  // 9 and pass, and one at 9 would count as 11.
  const double farthest = std::max({away.x, away.y, away.z}) + (list == "turrets" ? REACH - TURRET_REACH : 0);
  // A hull that reaches farther than REACH widens the limit for its parts. Its reach is worked out
  // only if the fixed limit is exceeded.
  return farthest <= REACH || farthest <= Hull::reach(design);
}

bool storable_part(const DesignContext& design, std::string_view list, const Dict& part) {
  const auto checks = std::ranges::find(PART_LISTS, list, &PartList::key);
  // The part's own check goes first, so a record that fails it is not measured.
  return checks == PART_LISTS.end() || (checks->valid(part) && in_reach(design, list, part));
}

bool valid_tree(Dict design) {
  static const Dict MODEL = blank();
  // Walks the fields of the blank design and stops at the first that fails; a field that the blank
  // design lacks is not looked at. The regular plates are counted last, when the armor list is
  // known to be sound.
  return std::ranges::all_of(
             MODEL,
             [&](const Dict::Entry& field) {
               const Value& value = design[field.key];
               // Must come before the lookup: wheels have no entry in the table and would
               // otherwise only be matched against the blank design.
               if (field.key == Key(ROAD_WHEELS.key)) return valid_wheels(value);
               const auto list = std::ranges::find(PART_LISTS, field.key.text(), &PartList::key);
               return list == PART_LISTS.end() ? matches(field.value, value) : valid_list(*list, value);
             }) &&
         Plate::count_regular(design.array("armor")) <= Plate::MAX_REGULAR;
}

}  // namespace tess::Design
