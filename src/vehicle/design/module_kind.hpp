#pragma once

// The kinds of modules: everything that sits inside a vehicle. A module record names
// its kind by the text in `type`; whoever asks often reads it once, with module_kind().
// What is known of each kind stands in its row in part_kind.cpp.

#include <string_view>

#include "engine/core/value.hpp"

namespace tess {

// In the order of the workshop's pages.
enum class ModuleKind {
  ENGINE,
  GEARBOX,
  FUEL,
  RADIATOR,
  ELEVATION_UNIT,
  TRAVERSE_UNIT,
  ELECTRIC_ELEVATION_UNIT,
  ELECTRIC_TRAVERSE_UNIT,
  HULL_MG,
  POWER_MODULE,
  AZIMUTH_STABILIZER,
  ELEVATION_STABILIZER,
  EXTINGUISHER,
  AMMO,  // a rack
  ROUND,
  CAROUSEL_LOADER,
  BUSTLE_LOADER,
  DRIVER,
  COMMANDER,
  GUNNER,
  LOADER,
  RADIO_OPERATOR,
  BREECH,  // of designs before guns had their own
  RECOIL_UNIT,
  UNKNOWN  // what no design that passed its checks holds
};
inline constexpr int MODULE_KINDS = int(ModuleKind::UNKNOWN);

std::string_view key(ModuleKind kind);  // its text in designs and messages
ModuleKind module_kind(std::string_view key);
ModuleKind module_kind(const Dict& part);  // by its `type`

constexpr bool is_power_train(ModuleKind kind) {
  return kind == ModuleKind::ENGINE || kind == ModuleKind::GEARBOX || kind == ModuleKind::FUEL ||
         kind == ModuleKind::RADIATOR;
}
constexpr bool is_elevation(ModuleKind kind) {
  return kind == ModuleKind::ELEVATION_UNIT || kind == ModuleKind::ELECTRIC_ELEVATION_UNIT;
}
constexpr bool is_traverse(ModuleKind kind) {
  return kind == ModuleKind::TRAVERSE_UNIT || kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT;
}
constexpr bool is_drive(ModuleKind kind) {
  return is_elevation(kind) || is_traverse(kind);
}
constexpr bool is_stabilizer(ModuleKind kind) {
  return kind == ModuleKind::AZIMUTH_STABILIZER || kind == ModuleKind::ELEVATION_STABILIZER;
}
constexpr bool is_autoloader(ModuleKind kind) {
  return kind == ModuleKind::CAROUSEL_LOADER || kind == ModuleKind::BUSTLE_LOADER;
}
constexpr bool is_ammunition(ModuleKind kind) {
  return kind == ModuleKind::AMMO || kind == ModuleKind::ROUND || is_autoloader(kind);
}
constexpr bool is_crew(ModuleKind kind) {
  return kind >= ModuleKind::DRIVER && kind <= ModuleKind::RADIO_OPERATOR;
}

}  // namespace tess
