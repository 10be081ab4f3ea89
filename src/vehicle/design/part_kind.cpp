/*
 * Holds the figures of each kind of breakable part in one table and finds rows by kind and kinds
 * by text. Module rows come first and the other parts follow, both in the order of their enums, so
 * that a kind's row is found by arithmetic instead of a search. Checks at compile time guard this
 * order and the figures, and a row out of place stops the build. For lookups by text, KEYS repeats
 * the key column and is searched in two halves, since a module and another part may share a key.
 */
#include "vehicle/design/part_kind.hpp"

#include <algorithm>
#include <array>

#include "engine/core/kind_table.hpp"

namespace tess {

namespace {

using enum PartSpec::Need;

// PartKind::MODULE is left out of the count because it has no row of its own: the rows of
// ModuleKind stand for it. SPECS thus has 24 rows for modules and 28 for the other parts, 52 in
// all. Its size follows the enums, so a new enumerator also calls for a new row at the matching
// place.
constexpr int PARTS = count_kinds<PartKind>() - 1;  // without modules

// In the order of their enums.
// clang-format off
constexpr std::array<PartSpec, MODULE_KINDS + PARTS> SPECS{{
    // ---- Modules, page by page as the workshop offers them

    {.kind = ModuleKind::ENGINE, .key = "engine",
     .cover = 57, .durability = 0.88, .screening = 0.86, .repair_seconds = 14.5, .needed_for = DRIVING, .letter = "机", .vital = true,
     .module = {.name = "发动机", .page = "power", .size = {1.18, 0.7, 0.95},
                .mass = 620, .capacity = 220, .color = "d08360", .place = {0.0, 0.31}}},
    {.kind = ModuleKind::GEARBOX, .key = "gearbox",
     .cover = 39, .durability = 0.72, .screening = 0.67, .repair_seconds = 12, .needed_for = DRIVING, .letter = "传", .vital = true,
     .module = {.name = "变速箱", .page = "power", .size = {0.6, 0.37, 0.52},
                .mass = 155, .capacity = 1, .color = "8ba5a2", .place = {0.0, -0.37}}},
    {.kind = ModuleKind::FUEL, .key = "fuel",
     .cover = 19, .durability = 0.61, .screening = 0.56, .repair_seconds = 8.5, .needed_for = DRIVING, .letter = "油",
     .module = {.name = "油箱", .page = "power", .size = {0.4, 0.6, 0.8},
                .mass = 46, .capacity = 120, .color = "91ab79", .place = {0.32, 0.28}}},
    {.kind = ModuleKind::RADIATOR, .key = "radiator",
     .cover = 13, .durability = 0.56, .screening = 0.34, .repair_seconds = 7, .needed_for = DRIVING, .listed = false, .letter = "冷",
     .module = {.name = "散热器", .page = "power", .size = {0.75, 0.45, 0.22},
                .mass = 51, .capacity = 1, .color = "9faf9e", .place = {0.0, 0.36}}},
    {.kind = ModuleKind::ELEVATION_UNIT, .key = "elevation_unit",
     .cover = 14, .durability = 0.64, .screening = 0.24, .repair_seconds = 6.8, .needed_for = GUN, .letter = "高",
     .module = {.name = "高低机", .page = "equipment", .size = {0.16, 0.17, 0.21},
                .mass = 27, .color = "c2a775"}},
    {.kind = ModuleKind::TRAVERSE_UNIT, .key = "traverse_unit",
     .cover = 14, .durability = 0.64, .screening = 0.24, .repair_seconds = 7.8, .needed_for = GUN, .letter = "向",
     .module = {.name = "方向机", .page = "equipment", .size = {0.23, 0.17, 0.23},
                .mass = 33, .color = "9a886a"}},
    {.kind = ModuleKind::ELECTRIC_ELEVATION_UNIT, .key = "electric_elevation_unit",
     .cover = 6, .durability = 0.52, .screening = 0.17, .repair_seconds = 6.8, .needed_for = GUN,
     .module = {.name = "电动高低机", .page = "equipment", .size = {0.19, 0.18, 0.23},
                .mass = 31, .color = "697e6e"}},
    {.kind = ModuleKind::ELECTRIC_TRAVERSE_UNIT, .key = "electric_traverse_unit",
     .cover = 6, .durability = 0.52, .screening = 0.17, .repair_seconds = 7.8, .needed_for = GUN,
     .module = {.name = "电动方向机", .page = "equipment", .size = {0.26, 0.19, 0.24},
                .mass = 39, .color = "697e6e"}},
    {.kind = ModuleKind::HULL_MG, .key = "hull_mg",
     .cover = 14, .durability = 0.64, .screening = 0.24, .repair_seconds = 6.2, .needed_for = MACHINE_GUN,
     .module = {.name = "车体机枪", .page = "equipment", .size = {0.22, 0.2, 0.33},
                .mass = 26, .capacity = 120, .color = "7c8063", .place = {0.22, -0.41}}},
    {.kind = ModuleKind::POWER_MODULE, .key = "power_module",
     .cover = 12, .durability = 0.57, .screening = 0.28, .repair_seconds = 8.5, .needed_for = GUN, .vital = true,
     .module = {.name = "供电模块", .page = "electrical", .size = {0.4, 0.6, 0.8},
                .mass = 62, .color = "78915d", .place = {-0.32, 0.24}, .reserve = 30}},
    {.kind = ModuleKind::AZIMUTH_STABILIZER, .key = "azimuth_stabilizer",
     .cover = 6, .durability = 0.63, .screening = 0.23, .repair_seconds = 6.6, .needed_for = LATER,
     .module = {.name = "方向稳定器", .page = "stabilizers", .size = {0.19, 0.16, 0.21},
                .mass = 14, .color = "777f73"}},
    {.kind = ModuleKind::ELEVATION_STABILIZER, .key = "elevation_stabilizer",
     .cover = 6, .durability = 0.63, .screening = 0.23, .repair_seconds = 6.6, .needed_for = LATER,
     .module = {.name = "高低稳定器", .page = "stabilizers", .size = {0.17, 0.13, 0.23},
                .mass = 12, .color = "777f73"}},
    {.kind = ModuleKind::EXTINGUISHER, .key = "extinguisher",
     .cover = 7, .durability = 0.47, .screening = 0.21, .repair_seconds = 0, .listed = false, .letter = "灭",
     .module = {.name = "灭火器", .page = "safety", .size = {0.22, 0.41, 0.2},
                .mass = 4.8, .color = "8c4831", .place = {0.37, -0.16}}},
    {.kind = ModuleKind::AMMO, .key = "ammo",
     .cover = 15, .durability = 0.65, .screening = 0.38, .repair_seconds = 0, .letter = "弹", .vital = true,
     .module = {.name = "弹药架", .page = "ammo", .size = {0.6, 0.52, 0.67},
                .mass = 39, .color = "c5a56a", .place = {-0.29, 0.17}}},
    {.kind = ModuleKind::ROUND, .key = "round",
     .cover = 4, .durability = 0.34, .screening = 0.13, .repair_seconds = 0, .listed = false,
     .module = {.name = "独立炮弹", .page = "ammo", .size = {0.085, 0.085, 0.5},
                .mass = 0.7, .capacity = 1, .color = "c5a56a", .place = {0.42, 0.15}}},
    {.kind = ModuleKind::CAROUSEL_LOADER, .key = "carousel_loader",
     .cover = 16, .durability = 0.68, .screening = 0.39, .repair_seconds = 10.5, .needed_for = GUN, .letter = "自", .vital = true,
     .module = {.name = "底部转盘式装弹机", .page = "autoloaders", .size = {1.31, 0.257, 1.31},
                .mass = 165, .capacity = 6, .color = "71745e"}},
    {.kind = ModuleKind::BUSTLE_LOADER, .key = "bustle_loader",
     .cover = 21, .durability = 0.72, .screening = 0.44, .repair_seconds = 11.5, .needed_for = GUN, .letter = "自", .vital = true,
     .module = {.name = "尾舱式装弹机", .page = "autoloaders", .size = {0.75, 0.34, 0.8},
                .mass = 188, .capacity = 8, .color = "687363", .place = {0.0, 0.38}}},
    {.kind = ModuleKind::DRIVER, .key = "driver",
     .cover = 10, .durability = 0.65, .screening = 0.42, .repair_seconds = 0, .letter = "驾",
     .module = {.name = "驾驶员", .page = "crew", .size = {0.46, 0.7, 0.56},
                .mass = 82, .color = "789fbe", .place = {-0.24, -0.35}}},
    {.kind = ModuleKind::COMMANDER, .key = "commander",
     .cover = 10, .durability = 0.65, .screening = 0.42, .repair_seconds = 0, .letter = "长",
     .module = {.name = "车长", .page = "crew", .size = {0.46, 0.7, 0.56},
                .mass = 82, .color = "90aec5", .place = {0.12, 0.07}}},
    {.kind = ModuleKind::GUNNER, .key = "gunner",
     .cover = 10, .durability = 0.65, .screening = 0.42, .repair_seconds = 0, .letter = "炮",
     .module = {.name = "炮手", .page = "crew", .size = {0.46, 0.7, 0.56},
                .mass = 82, .color = "789fbe", .place = {0.21, -0.13}}},
    {.kind = ModuleKind::LOADER, .key = "loader",
     .cover = 10, .durability = 0.65, .screening = 0.42, .repair_seconds = 0, .letter = "装",
     .module = {.name = "装填手", .page = "crew", .size = {0.46, 0.7, 0.56},
                .mass = 82, .color = "90aec5", .place = {-0.24, -0.02}}},
    {.kind = ModuleKind::RADIO_OPERATOR, .key = "radio_operator",
     .cover = 10, .durability = 0.65, .screening = 0.42, .repair_seconds = 0, .letter = "讯",
     .module = {.name = "通讯员", .page = "crew", .size = {0.46, 0.7, 0.56},
                .mass = 82, .color = "90aec5", .place = {0.22, -0.31}}},
    {.kind = ModuleKind::BREECH, .key = "breech",
     .cover = 36, .durability = 0.79, .screening = 0.75, .repair_seconds = 8, .needed_for = LATER,
     .module = {.name = "炮闩", .size = {0.26, 0.29, 0.33},
                .mass = 46, .color = "ae9167"}},
    {.kind = ModuleKind::RECOIL_UNIT, .key = "recoil_unit",
     .cover = 14, .durability = 0.64, .screening = 0.24, .repair_seconds = 0,
     .module = {.name = "后坐机构", .size = {0.38, 0.18, 0.4},
                .mass = 40, .color = "858a6c"}},

    // ---- Other parts

    {.kind = PartKind::BREECH, .key = "breech",
     .cover = 36, .durability = 0.79, .screening = 0.75, .repair_seconds = 8, .needed_for = GUN},
    {.kind = PartKind::BARREL, .key = "barrel",
     .cover = 23, .durability = 0.66, .screening = 0.41, .repair_seconds = 9, .needed_for = GUN, .listed = false},
    {.kind = PartKind::FEED, .key = "feed",
     .cover = 14, .durability = 0.64, .screening = 0.24, .repair_seconds = 6.2, .needed_for = GUN},
    {.kind = PartKind::MG_MOUNT, .key = "mg_mount",
     .cover = 14, .durability = 0.64, .screening = 0.24, .repair_seconds = 5.2, .needed_for = MACHINE_GUN, .listed = false},
    {.kind = PartKind::SMOKE_MOUNT, .key = "smoke_mount",
     .cover = 6, .durability = 0.54, .screening = 0.13, .repair_seconds = 7.5, .needed_for = LATER},
    {.kind = PartKind::SMOKE_TUBE, .key = "smoke_tube",
     .cover = 4, .durability = 0.42, .screening = 0.1, .repair_seconds = 5.4, .needed_for = LATER},
    {.kind = PartKind::OPTIC, .key = "optic",
     .cover = 0, .durability = 0.62, .screening = 0.12, .repair_seconds = 4.4, .needed_for = SEEING},
    {.kind = PartKind::RANGEFINDER, .key = "rangefinder",
     .cover = 3, .durability = 0.52, .screening = 0.08, .repair_seconds = 6.1, .needed_for = LATER},
    {.kind = PartKind::SIGHT_DEVICE, .key = "sight_device",
     .cover = 1.8, .durability = 0.55, .screening = 0.1, .repair_seconds = 5.2, .needed_for = LATER},
    {.kind = PartKind::HATCH_FRAME, .key = "hatch_frame",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 7, .needed_for = LATER},
    {.kind = PartKind::HATCH_LEAF, .key = "hatch_leaf",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 5, .needed_for = LATER},
    {.kind = PartKind::CUPOLA, .key = "cupola",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 7.1, .needed_for = LATER},
    {.kind = PartKind::CUPOLA_BRACKET, .key = "cupola_bracket",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 5.8, .needed_for = LATER},
    {.kind = PartKind::CUPOLA_SHIELD, .key = "cupola_shield",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 0},
    {.kind = PartKind::EXTERNAL_ARMOR, .key = "external_armor",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 0},
    {.kind = PartKind::COMPOSITE, .key = "composite",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 0},
    {.kind = PartKind::ERA, .key = "era",
     .cover = 0, .durability = 1, .screening = 0, .repair_seconds = 0},
    {.kind = PartKind::WHEEL, .key = "wheel",
     .cover = 13, .durability = 0.61, .screening = 0.32, .repair_seconds = 6.6, .needed_for = DRIVING, .listed = false},
    {.kind = PartKind::SUSPENSION, .key = "suspension",
     .cover = 12, .durability = 0.62, .screening = 0.31, .repair_seconds = 8.2, .needed_for = DRIVING, .listed = false},
    {.kind = PartKind::TRACK, .key = "track",
     .cover = 12, .durability = 0.6, .screening = 0.23, .repair_seconds = 6.5, .needed_for = DRIVING},
    {.kind = PartKind::SPROCKET, .key = "sprocket",
     .cover = 24, .durability = 0.72, .screening = 0.54, .repair_seconds = 7.8, .needed_for = DRIVING, .listed = false},
    {.kind = PartKind::TRANSMISSION, .key = "transmission",
     .cover = 22, .durability = 0.65, .screening = 0.47, .repair_seconds = 9, .needed_for = DRIVING},
    {.kind = PartKind::TIRE, .key = "tire",
     .cover = 6, .durability = 0.58, .screening = 0.2, .repair_seconds = 6.7, .needed_for = DRIVING},
    {.kind = PartKind::HUB, .key = "hub",
     .cover = 19, .durability = 0.7, .screening = 0.41, .repair_seconds = 8.3, .needed_for = DRIVING},
    {.kind = PartKind::ROAD_SPRING, .key = "road_spring",
     .cover = 12, .durability = 0.65, .screening = 0.36, .repair_seconds = 9.2, .needed_for = DRIVING},
    {.kind = PartKind::ROAD_JOINT, .key = "road_joint",
     .cover = 17, .durability = 0.68, .screening = 0.41, .repair_seconds = 10.1, .needed_for = DRIVING},
    {.kind = PartKind::INTERIOR_BULKHEAD, .key = "interior_bulkhead",
     .cover = 13, .durability = 0.68, .screening = 0.31, .repair_seconds = 6, .needed_for = LATER},
    {.kind = PartKind::INTERIOR_LINER, .key = "interior_liner",
     .cover = 0, .durability = 0.53, .screening = 0.42, .repair_seconds = 4.8, .needed_for = LATER},
}};
// clang-format on

// Of a module that no design that passed its checks holds.
constexpr PartSpec NOTHING{.cover = 14, .durability = 0.64, .screening = 0.24, .repair_seconds = 0};

// Decides which half of SPECS a kind belongs to, and with it which field tells its row: `module`
// when this holds, `part` when it does not.
constexpr bool is_module(const Breakable& kind) {
  return kind.part == PartKind::MODULE;
}

// The index of a kind's row in SPECS. A module's number is its index, so FUEL is at 2. Other parts
// start after the modules, less one because PartKind::MODULE takes the number 0: BREECH, number 1,
// is at 24 + 1 - 1 = 24, and BARREL at 25. ModuleKind::UNKNOWN must not come here, as its number,
// 24, would land on the row of that BREECH.
constexpr std::size_t place_of(const Breakable& kind) {
  return std::size_t(is_module(kind) ? int(kind.module) : MODULE_KINDS + int(kind.part) - 1);
}

// Compares each row's index with the one that place_of() works out from the row's own kind. As
// every index has to match, no kind can be missing, doubled or moved. With the rows of fuel and
// radiator swapped, for example, index 2 would hold RADIATOR, whose place is 3, and the result
// would be false.
constexpr bool every_kind_has_its_row() {
  for (std::size_t i = 0; i < SPECS.size(); ++i)
    if (place_of(SPECS[i].kind) != i) return false;
  return true;
}
// part_spec() does not compare the kind of the row it returns with the one it was asked for.
// Without this check, a row in the wrong place would quietly lend its figures to another part.
static_assert(every_kind_has_its_row(), "a kind of part has no row in SPECS, or not in its enum's order");

// Tells whether a row has the figures it cannot do without. A field left out of a row raises no
// error by itself, so this is what notices a forgotten one. It sees only fields tested here:
// `page`, for instance, may stay empty, as it does for the modules "breech" and "recoil_unit".
constexpr bool complete(const PartSpec& row) {
  // Zero is allowed for `cover`, `screening` and `repair_seconds`, but not for `durability`. A
  // part with a repair time must also say what it is needed for: the track passes with 6.5 and
  // DRIVING, while the ammunition rack may leave that out because its time is 0. Only modules need
  // a name, a mass and a size, which must be above zero along all three axes.
  return !row.key.empty() && row.cover >= 0 && row.durability > 0 && row.screening >= 0 &&
         row.repair_seconds >= 0 && (row.repair_seconds == 0 || row.needed_for != UNKNOWN) &&
         (!is_module(row.kind) || (!row.module.name.empty() && row.module.mass > 0 && row.module.size.x > 0 &&
                                   row.module.size.y > 0 && row.module.size.z > 0));
}
// Covers the rows of SPECS alone. NOTHING stands outside the table and has neither a key nor a
// module's name, which this test would demand.
static_assert(std::ranges::all_of(SPECS, complete), "a row of SPECS lacks one of its figures");

// The key column of SPECS, copied at compile time so that text can be searched for without passing
// over whole rows. It is derived from the table and not written out again, so an index into KEYS
// is also the index of the row in SPECS.
constexpr auto KEYS = [] {
  std::array<std::string_view, SPECS.size()> keys;
  std::ranges::transform(SPECS, keys.begin(), &PartSpec::key);
  return keys;
}();
// Where the keys of modules end and those of other parts begin. The searches below stop or start
// here because "breech" stands in both halves, at 22 for the old module and at 24 for the part.
// One search over all keys would find the module each time.
constexpr auto FIRST_PART = KEYS.begin() + MODULE_KINDS;

}  // namespace

const PartSpec& part_spec(Breakable kind) {
  // The unknown module is caught before place_of(), which has no row for it. Both outcomes are
  // constants with static storage, so the reference stays valid while the program runs and callers
  // may keep it.
  return kind == Breakable() ? NOTHING : SPECS[place_of(kind)];
}

// Looks among the parts that are not modules. A key that only a module has, such as "engine",
// therefore gives an empty result, and so does an unknown one. PartKind::MODULE is never returned.
std::optional<PartKind> part_kind(std::string_view key) {
  const auto found = std::find(FIRST_PART, KEYS.end(), key);
  if (found == KEYS.end()) return {};
  // The distance is taken from the start of KEYS and not from FIRST_PART, since SPECS is indexed
  // over both halves. "track" is the twentieth part after the modules, so it is found at 24 + 19 =
  // 43, and row 43 holds PartKind::TRACK.
  return SPECS[found - KEYS.begin()].kind.part;
}

// ---- Modules alone

std::string_view key(ModuleKind kind) {
  // UNKNOWN is allowed here: part_spec() answers it with NOTHING, which sets no key. The other
  // kinds give the text that module_kind() turns back into the same kind.
  return part_spec(kind).key;
}

ModuleKind module_kind(std::string_view key) {
  // The search ends at FIRST_PART when nothing matches, and its distance from the start, 24, is
  // the number of ModuleKind::UNKNOWN. Failure thus needs no branch, as long as UNKNOWN stays the
  // last enumerator. A key of another part, such as "wheel", also ends there.
  return ModuleKind(std::find(KEYS.begin(), FIRST_PART, key) - KEYS.begin());
}

ModuleKind module_kind(const Dict& part) {
  const Value& type = part["type"];
  // A `type` that is not text gives UNKNOWN, the same answer as a text that names no module, so
  // callers have one case to handle. The string made here lives until the call is over, which is
  // enough because only an enum value comes back.
  return type.is_text() ? module_kind(type.as<std::string>()) : ModuleKind::UNKNOWN;
}

}  // namespace tess
