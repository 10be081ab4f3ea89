/*
 * Loads a fixed list of sounds at the first lookup into a table sorted by name, then finds them by
 * binary search. An unknown name gets an empty clip and a log entry from clip(), whereas engine()
 * turns to a file of its own for models outside the list.
 */
#include "audio/sound_bank.hpp"

#include <algorithm>
#include <string>
#include <vector>

#include "engine/core/log.hpp"

namespace tess::Sounds {

namespace {

// A name is also its file: "yard" is read from assets/audio/yard.wav. What clip() is to find has
// to be listed here.
constexpr const char* NAMES[] = {
    // Menus, workshop, places
    "ui_click", "ui_choose", "ui_back", "ui_save", "ui_error", "dock_mount", "dock_remove", "dock_snap",
    "ventilation", "yard",
    // Guns
    "muzzle_crack", "muzzle_body", "muzzle_tail", "recoil", "muzzle_brake", "mg42_shot", "mg34_shot",
    "m2_shot", "pkm_shot", "besa_shot", "autocannon_shot", "auto_cycle", "breech_open", "breech_close",
    "load_round", "return", "shell_case", "light_case",
    // Hits
    "earth_hit", "sand_hit", "hard_impact", "stone_hit", "wood_hit", "water_hit", "armor_stop", "ricochet",
    "penetration", "fragments", "terminal_dart", "terminal_jet", "terminal_scab", "terminal_burst",
    // Explosions, fire, work, failures
    "blast", "ammo_blast", "fire_ignite", "fire_loop", "wreck_landing", "repair_work", "extinguish_spray",
    "track_break", "engine_break", "tire_puncture", "module_break", "car_crush",
    // Running gear
    "fault", "belt", "belt_grouser", "belt_rubber", "belt_heavy", "tire_roll", "turf", "mud", "gravel",
    "concrete", "scrub", "tire_scrub", "track_brake", "transmission", "shift", "traverse", "elevate",
    "shoe_pin", "spring_creak", "track_obstacle", "tire_bump", "tire_pass",
    // The engines that most vehicles have
    "engine_inline_idle", "engine_inline_mid", "engine_inline_high", "engine_inline_start",
    "engine_inline_stop", "engine_v_idle", "engine_v_mid", "engine_v_high", "engine_v_start", "engine_v_stop",
    "engine_diesel_idle", "engine_diesel_mid", "engine_diesel_high", "engine_diesel_start",
    "engine_diesel_stop"};

struct Entry {
  std::string_view name;
  Clip clip;
};

Clip read(std::string_view name) {
  return Clip::load("assets/audio/" + std::string(name) + ".wav");
}

// The table is built once and not changed afterwards, so the pointers returned stay good. The
// search gives the first name not less than the one wanted, hence the test for equality.
const Entry* find(std::string_view name) {
  static const std::vector<Entry> table = [] {
    std::vector<Entry> all;
    for (const char* each : NAMES) all.push_back({each, read(each)});
    std::ranges::sort(all, {}, &Entry::name);
    return all;
  }();
  const auto found = std::ranges::lower_bound(table, name, {}, &Entry::name);
  return found != table.end() && found->name == name ? &*found : nullptr;
}

}  // namespace

const std::span<const char* const> CLIPS = NAMES;

// The reference is to static storage in both cases, so callers may keep it.
const Clip& clip(std::string_view name) {
  static const Clip none;
  if (const Entry* entry = find(name)) return entry->clip;
  Log::error_once(name, "there is no sound named " + std::string(name));
  return none;
}

// Returns a copy, since a clip read here has no place in the table to refer to. "v" and "mid" find
// engine_v_mid there; a missing stage calls read() at each request.
Clip engine(std::string_view model, std::string_view stage) {
  const std::string name = "engine_" + std::string(model) + "_" + std::string(stage);
  const Entry* entry = find(name);
  return entry ? entry->clip : read(name);
}

}  // namespace tess::Sounds
