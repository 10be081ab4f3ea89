#pragma once

// Every sound of the game by name, but for the lines of crews and the field music.
//
//   player.set_clip(Sounds::clip("muzzle_crack"));
//
// The first call of clip() reads all that battles need, so that no shot waits for a file.
// Clips that are meant to go on for ever bring their own loop.

#include <array>
#include <span>
#include <string_view>

#include "engine/audio/clip.hpp"

namespace tess::Sounds {

extern const std::span<const char* const> CLIPS;  // the names: each is assets/audio/<name>.wav
const Clip& clip(std::string_view name);          // of one of them

// ---- Engines. A model is the `sound` of an engine's profile.

// "idle", "mid", "high", "start" or "stop"; turbines also have "fault", "spool" and "decel".
// Engines that are rare are read when one is first heard. No clip when there is no such file.
Clip engine(std::string_view model, std::string_view stage);

inline constexpr std::array ENGINE_BANDS = {"idle", "mid", "high"};

// The rpm at which each band plays at the pitch it was made at; of an unknown model, those of "v".
struct EngineModel {
  std::string_view name;
  std::array<double, 3> rpm;
};
inline constexpr EngineModel ENGINE_RPM[] = {
    {"inline", {700, 1630, 2650}},         {"v", {730, 1800, 2880}},
    {"diesel", {590, 1310, 2180}},         {"radial", {660, 1460, 2480}},
    {"inline_diesel", {610, 1370, 2240}},  {"turbine_compact", {4380, 6400, 9150}},
    {"turbine_heavy", {4100, 6630, 9620}},
};
constexpr const EngineModel& engine_model(std::string_view name) {
  for (const EngineModel& model : ENGINE_RPM)
    if (model.name == name) return model;
  return ENGINE_RPM[1];
}

// What the ground sounds like under wheels and tracks, by the index that every kind of ground has.
inline constexpr std::array SURFACES = {"turf", "mud", "gravel", "concrete"};

}  // namespace tess::Sounds
