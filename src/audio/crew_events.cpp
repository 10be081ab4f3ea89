/*
 * Holds the fixed table of what a crew can talk about and answers questions about its rows. A
 * lookup turns a name into a pointer to a row, and the predicates then sort that row into groups
 * the voice treats differently. Rows are static and constant, so pointers to them and views of
 * their names stay good for the whole run; CrewVoice uses those names as map keys. Groups are told
 * by name alone, so renaming a row means renaming it in the predicates and in whatever reports it.
 */
#include "audio/crew_events.hpp"

#include <algorithm>

namespace tess::CrewEvents {

namespace {

constexpr Duty COMMANDER = Duty::COMMANDER, GUNNER = Duty::GUNNER, DRIVER = Duty::DRIVER,
               LOADER = Duty::LOADER, RADIO = Duty::RADIO_OPERATOR;
constexpr Mood CALM = Mood::CALM, ALERT = Mood::ALERT, TENSE = Mood::TENSE, PANIC = Mood::PANIC,
               CRITICAL = Mood::CRITICAL;

// Columns follow CrewEvent: name, speaker, priority, mood, pause. "kill" is the gunner's, at top
// priority 3, and stays quiet for 5 s after it is dispatched. An empty speaker lets anybody say
// it. "reload_done" has pause 0 so that one gun's reload does not silence the next gun's.
constexpr CrewEvent TABLE[] = {
    {"battle_ready", COMMANDER, 1, CALM, 8},
    {"driver_ready", DRIVER, 1, CALM, 8},
    {"gunner_ready", GUNNER, 1, CALM, 8},
    {"loader_ready", LOADER, 1, CALM, 8},
    {"start", COMMANDER, 1, CALM, 8},
    {"enemy_seen", COMMANDER, 1, ALERT, 12},
    {"contact_ack", GUNNER, 0, ALERT, 12},
    {"enemy_lost", COMMANDER, 0, CALM, 12},
    {"friendly_lost", RADIO, 2, TENSE, 10},
    {"kill", GUNNER, 3, ALERT, 5},
    {"win", COMMANDER, 2, ALERT, 15},
    {"loss", COMMANDER, 2, TENSE, 15},
    {"draw", COMMANDER, 1, CALM, 15},
    {"reload_start", LOADER, 0, CALM, 10},
    {"reload_done", LOADER, 1, CALM, 0},
    {"ammo_changed", LOADER, 0, CALM, 5},
    {"ammo_low", LOADER, 1, ALERT, 15},
    {"ammo_empty", LOADER, 2, TENSE, 12},
    {"weapon_fault", GUNNER, 2, TENSE, 12},
    {"shot", COMMANDER, 0, ALERT, 16},
    {"hit", GUNNER, 2, ALERT, 8},
    {"blocked", GUNNER, 2, TENSE, 10},
    {"ricochet", GUNNER, 2, TENSE, 10},
    {"attack", COMMANDER, 2, PANIC, 10},
    {"breach", COMMANDER, 2, PANIC, 10},
    {"engine_start_command", COMMANDER, 1, ALERT, 3},
    {"engine_stop_command", COMMANDER, 1, ALERT, 3},
    {"range_tank", GUNNER, 1, ALERT, 5},
    {"engine_running", DRIVER, 0, CALM, 12},
    {"engine_damage", DRIVER, 2, TENSE, 10},
    {"engine_failure", DRIVER, 2, PANIC, 10},
    {"engine_heat", DRIVER, 2, TENSE, 15},
    {"track_damage", DRIVER, 2, TENSE, 12},
    {"track_failure", DRIVER, 2, PANIC, 12},
    {"tire_damage", DRIVER, 2, TENSE, 12},
    {"tire_failure", DRIVER, 2, PANIC, 12},
    {"drive_failure", DRIVER, 2, PANIC, 12},
    {"traverse_damage", GUNNER, 2, TENSE, 12},
    {"elevation_damage", GUNNER, 2, TENSE, 12},
    {"gun_drive_failure", GUNNER, 2, PANIC, 12},
    {"fuel_damage", DRIVER, 2, TENSE, 12},
    {"rack_damage", LOADER, 2, TENSE, 12},
    {"cooling_damage", DRIVER, 2, TENSE, 12},
    {"crew_injury", COMMANDER, 2, PANIC, 10},
    {"self_injury", {}, 2, TENSE, 10},
    {"crew_down", COMMANDER, 3, PANIC, 10},
    {"crew_down_driver", COMMANDER, 3, PANIC, 10},
    {"crew_down_gunner", COMMANDER, 3, PANIC, 10},
    {"crew_down_loader", COMMANDER, 3, PANIC, 10},
    {"crew_down_commander", GUNNER, 3, PANIC, 10},
    {"crew_switch", {}, 1, ALERT, 8},
    {"fire", DRIVER, 3, PANIC, 14},
    {"extinguish_start", COMMANDER, 2, TENSE, 8},
    {"extinguished", COMMANDER, 1, ALERT, 10},
    {"extinguisher_empty", COMMANDER, 2, TENSE, 12},
    {"repair_start", DRIVER, 1, ALERT, 10},
    {"repair_done", DRIVER, 1, CALM, 10},
    {"repair_interrupted", DRIVER, 2, TENSE, 10},
    {"engine_restored", DRIVER, 1, ALERT, 12},
    {"track_restored", DRIVER, 1, ALERT, 12},
    {"weapon_restored", GUNNER, 1, ALERT, 12},
    {"capture_start", RADIO, 0, ALERT, 14},
    {"captured", RADIO, 2, ALERT, 12},
    {"capture_lost", RADIO, 2, TENSE, 12},
    {"ahead", RADIO, 0, ALERT, 30},
    {"behind", RADIO, 1, TENSE, 30},
    {"ending", RADIO, 1, ALERT, 30},
    {"catastrophe", COMMANDER, 3, CRITICAL, 14},
    {"wreck", COMMANDER, 3, CRITICAL, 14},
};

bool is_one_of(const CrewEvent& event, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, event.name) != names.end();
}

}  // namespace

const std::span<const CrewEvent> EVENTS = TABLE;

// A linear search by exact name; names are unique here, so the row's position does not matter.
const CrewEvent* find(std::string_view name) {
  // Other names are replaced before the search, so the caller gets the row "hit" with its name.
  // Lines, pause and history are therefore shared between both names.
  if (name == "penetrated") name = "hit";
  if (name == "engine_fire") name = "fire";
  const CrewEvent* found = std::ranges::find(TABLE, name, &CrewEvent::name);
  return found == std::end(TABLE) ? nullptr : found;
}

// READY_CALLS is also the order in which the calls follow each other. "start" is not among them,
// so finishing it does not set off another round.
bool is_ready_call(const CrewEvent& event) {
  return std::ranges::find(READY_CALLS, event.name) != std::end(READY_CALLS);
}

// These get a history of their own in CrewVoice, so other remarks in between do not push their
// last lines out of memory.
bool is_varied(const CrewEvent& event) {
  return is_one_of(event, {"attack", "fire", "hit", "kill"});
}

// A call of this group removes a waiting or spoken "shot", and a "shot" reported while one is
// pending is refused.
bool is_shot_result(const CrewEvent& event) {
  return is_one_of(event, {"hit", "blocked", "ricochet", "kill"});
}

bool is_last_word(const CrewEvent& event) {
  return is_one_of(event, {"wreck", "catastrophe"});
}

}  // namespace tess::CrewEvents
