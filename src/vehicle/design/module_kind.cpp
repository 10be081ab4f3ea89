/*
 * Translates between module kinds and the text that names them in designs. One array serves both
 * directions: a kind's number is its index, and a search that fails ends on the number of UNKNOWN.
 */
#include "vehicle/design/module_kind.hpp"

#include <algorithm>
#include <array>

namespace tess {

namespace {

// The order must be that of ModuleKind, because the position is the only link between a text and
// its kind. A new kind needs its text at the same place as its enumerator.
constexpr std::array<std::string_view, MODULE_KINDS> KEYS{"engine",
                                                          "gearbox",
                                                          "fuel",
                                                          "radiator",
                                                          "elevation_unit",
                                                          "traverse_unit",
                                                          "electric_elevation_unit",
                                                          "electric_traverse_unit",
                                                          "hull_mg",
                                                          "power_module",
                                                          "azimuth_stabilizer",
                                                          "elevation_stabilizer",
                                                          "extinguisher",
                                                          "ammo",
                                                          "round",
                                                          "carousel_loader",
                                                          "bustle_loader",
                                                          "driver",
                                                          "commander",
                                                          "gunner",
                                                          "loader",
                                                          "radio_operator",
                                                          "breech",
                                                          "recoil_unit"};

}  // namespace

std::string_view key(ModuleKind kind) {
  // UNKNOWN equals the size of KEYS, so it would index one past the end.
  return kind == ModuleKind::UNKNOWN ? std::string_view() : KEYS[int(kind)];
}

ModuleKind module_kind(std::string_view key) {
  // A text that is not found gives the end of the array, whose distance of 24 from the start is
  // UNKNOWN; "fuel" is found at 2, which is FUEL.
  return ModuleKind(std::ranges::find(KEYS, key) - KEYS.begin());
}

ModuleKind module_kind(const Dict& part) {
  const Value& type = part["type"];
  // A `type` that is not text counts as an unknown kind.
  return type.is_text() ? module_kind(type.as<std::string>()) : ModuleKind::UNKNOWN;
}

}  // namespace tess
