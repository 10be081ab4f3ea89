#pragma once

// The kinds of weapons. A gun's record tells its kind by the settings that only such a gun has.

#include <optional>
#include <string_view>

namespace tess {

class Dict;

// From the largest to the smallest.
enum class WeaponKind { MAIN_GUN, AUTOCANNON, MACHINE_GUN };

struct WeaponTraits {
  WeaponKind kind{};
  std::string_view key;   // its text in messages
  std::string_view name;  // what players read
  std::string_view page;  // of the workshop
};
const WeaponTraits& weapon_traits(WeaponKind kind);

std::optional<WeaponKind> weapon_kind(std::string_view key);

WeaponKind weapon_kind(const Dict& gun);
bool is_main_gun(const Dict& gun);
bool is_autocannon(const Dict& gun);
bool is_machine_gun(const Dict& gun);

}  // namespace tess
