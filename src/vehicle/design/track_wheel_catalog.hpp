#pragma once

// The wheel models of the tracked running gear.

#include <array>
#include <string_view>

#include "engine/core/kind_table.hpp"

namespace tess::TrackWheelCatalog {

inline constexpr std::string_view DIRECTORY = "assets/running_gear/wheels/";
inline constexpr double NEUTRAL_GAP = 0.3;  // between twin discs, as a share of the width

enum class Role { ROAD, DRIVE, IDLER, ROLLER };
inline constexpr PerKind<Role, std::string_view> PREFIXES({"RW", "DS", "ID", "RR"});
inline constexpr PerKind<Role, std::string_view> ROLES({"负重轮", "主动轮", "诱导轮", "托带轮"});

struct Model {
  std::string_view id, name, era, description;
  double radius = 0, width = 0;  // m
  double rubber = 0;             // share of the radius where the rim begins; 0 all steel
  bool paired = false;           // twin discs
  int triangles = 0;
};
extern const std::array<Model, 27> MODELS;  // in catalogue order
const Model* find(std::string_view id);     // null when unknown

}  // namespace tess::TrackWheelCatalog
