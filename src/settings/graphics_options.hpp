#pragma once

// The table of everything that has a level of detail of its own.

#include <array>
#include <span>

#include "engine/core/kind_table.hpp"

namespace tess::Graphics {

// In the order of the settings page and of the diagnostics.
enum Option {
  SCALE,
  MSAA,
  LOD,
  SHADOWS,
  SHADOW_DISTANCE,
  GLOW,
  TERRAIN,
  TREES,
  GRASS,
  HORIZON,
  CLOUDS,
  FOG,
  RAIN,
  LIGHTNING,
  PARTICLES,
  EFFECTS,
  FIRE,
  SMOKE,
  MARKS,
  TRACKS,
  CASINGS,
  EXHAUST,
  HAZE,
  WORKSHOP
};
inline constexpr int OPTION_COUNT = count_kinds<Option>();

using Levels = std::array<int, 5>;  // for the presets from lowest to highest

struct OptionInfo {
  const char* key;  // in files and reports
  const char* label;
  std::span<const char* const> names;  // of its levels
  Levels presets;
  Levels android;
};

extern const PerKind<Option, OptionInfo> OPTIONS;

}  // namespace tess::Graphics
