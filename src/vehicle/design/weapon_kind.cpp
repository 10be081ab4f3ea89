/*
 * Tells what kind of weapon a gun's record or a message key stands for, and gives the fixed traits
 * of each kind from one table.
 */
#include "vehicle/design/weapon_kind.hpp"

#include <algorithm>

#include "engine/core/kind_table.hpp"
#include "engine/core/value.hpp"

namespace tess {

namespace {

constexpr auto WEAPONS = kind_table<WeaponTraits>({
    {.kind = WeaponKind::MAIN_GUN, .key = "main", .name = "主炮", .page = "gun"},
    {.kind = WeaponKind::AUTOCANNON, .key = "auto", .name = "机炮", .page = "autocannon"},
    {.kind = WeaponKind::MACHINE_GUN, .key = "mg", .name = "机枪", .page = "machine_gun"},
});
static_assert(WEAPONS.complete(), "a kind of weapon without a row, or with two");

}  // namespace

const WeaponTraits& weapon_traits(WeaponKind kind) {
  return WEAPONS[kind];
}

// Compares the whole key with each row; a key that no row has gives nullopt.
std::optional<WeaponKind> weapon_kind(std::string_view key) {
  const auto row = std::ranges::find(WEAPONS, key, &WeaponTraits::key);
  return row == WEAPONS.end() ? std::nullopt : std::optional(row->kind);
}

// The order decides: a record with both settings is a machine gun, and one with neither, even an
// empty one, is a main gun.
WeaponKind weapon_kind(const Dict& gun) {
  if (gun.has("mg")) return WeaponKind::MACHINE_GUN;
  return gun.has("auto") ? WeaponKind::AUTOCANNON : WeaponKind::MAIN_GUN;
}

bool is_main_gun(const Dict& gun) {
  return weapon_kind(gun) == WeaponKind::MAIN_GUN;
}
bool is_autocannon(const Dict& gun) {
  return weapon_kind(gun) == WeaponKind::AUTOCANNON;
}
bool is_machine_gun(const Dict& gun) {
  return weapon_kind(gun) == WeaponKind::MACHINE_GUN;
}

}  // namespace tess
