/*
 * Runs the sounds that belong to no vehicle: short answers to menu and workshop actions, and three
 * backgrounds that fade with the place. It also muffles the cabin buses that the vehicles' sounds
 * are sent to. Callers set goals or start a short sound, and frame() moves gains, ducking and
 * cutoffs towards those goals.
 */
#include "audio/game_audio.hpp"

#include <cmath>

#include "audio/sound_bank.hpp"
#include "engine/audio/sound_system.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/random.hpp"
#include "engine/scene/tree.hpp"

namespace tess {

namespace {

constexpr int CLICK_GAP = 65, SNAP_GAP = 105;  // milliseconds between two of them
// Far enough back that the first click or snap passes even when the clock still stands at 0.
constexpr std::int64_t LONG_AGO = -1000;

constexpr const char* FIELD_TRACK = "assets/audio/contact_line.ogg";
constexpr double FIELD_MUSIC_GAIN = 0.285;
constexpr double MENU_AIR = 0.045, WORKSHOP_AIR = 0.062, FIELD_AIR = 0.031;  // linear gains
constexpr double SILENT = 0.001;                                             // a gain that nobody hears

constexpr double MUSIC_RATE = 4.7, AIR_RATE = 3;  // of fading, each second
constexpr double DUCK_RATE = 24, RELEASE_RATE = 3.8;
constexpr double DUCK_SECONDS = 0.2, DUCK_DB = 3.5, VOICE_DUCK_DB = 1.5;
constexpr double CABIN_RATE = 4.2;  // of the whole way, each second
constexpr double OPEN_HZ = 18000, CABIN_VEHICLE_HZ = 1150, CABIN_WEAPONS_HZ = 1550;

// Exponential, so the result doesn't depend on how the time is cut into frames, and a long frame
// can't overshoot. At a rate of 4.7, about 10% of the way is left after half a second.
double approach(double value, double goal, double rate, double seconds) {
  return goal + (value - goal) * std::exp(-rate * seconds);
}

}  // namespace

GameAudio& GameAudio::get() {
  SceneTree& tree = *SceneTree::current();
  GameAudio* audio = tree.service<GameAudio>(NAME);
  return audio ? *audio : tree.add_service<GameAudio>(NAME);
}

GameAudio::GameAudio()
    : crew_voice(add<CrewVoice>("CrewVoice")),
      feedback_(player("Feedback", "UI", 2)),
      mechanics_(player("Mechanics", "Vehicle", 2)),
      music_{player("FieldMusic", "Music")},
      ventilation_(bed("ventilation")),
      yard_(bed("yard")),
      last_click_(LONG_AGO),
      last_snap_(LONG_AGO) {
  set_mode(Mode::ALWAYS);  // menus answer while the game is paused
}

SoundPlayer& GameAudio::player(std::string_view name, std::string_view bus, int overlap) {
  SoundPlayer& made = add<SoundPlayer>(name);
  made.set_bus(bus);
  made.set_overlap(overlap);
  return made;
}

GameAudio::Bed GameAudio::bed(std::string_view name) {
  SoundPlayer& made = player(name, "Environment");
  made.set_clip(Sounds::clip(name).looped());
  return {made};
}

// ---- Feedback

void GameAudio::ui(std::string_view cue) {
  const bool click = cue == "click";
  const std::int64_t now = Clock::milliseconds();
  if (click && now - last_click_ < CLICK_GAP) return;
  // Other cues set this time too, so a click within 65 ms of a "save" is dropped, while the "save"
  // itself is not held back.
  last_click_ = now;
  feedback_.set_clip(Sounds::clip("ui_" + std::string(cue)));
  feedback_.set_volume(click ? -11 : -8);
  feedback_.play();
}

void GameAudio::workshop(std::string_view cue) {
  const bool snap = cue == "snap";
  const std::int64_t now = Clock::milliseconds();
  if (snap && now - last_snap_ < SNAP_GAP) return;
  // Unlike in ui(), just snaps count here: a snap right after a "mount" is heard.
  if (snap) last_snap_ = now;
  mechanics_.set_clip(Sounds::clip("dock_" + std::string(cue)));
  mechanics_.set_volume(snap ? -16 : -10);
  mechanics_.set_pitch(Random::common().real(0.96, 1.04));
  mechanics_.play();
}

// ---- Places

void GameAudio::set_ambience(std::string_view place) {
  const bool field = place == "field";
  crew_voice.bind(nullptr);
  ventilation_.goal = place == "menu" ? MENU_AIR : place == "workshop" ? WORKSHOP_AIR : 0;
  yard_.goal = field ? FIELD_AIR : 0;
  // A track that could not be read is tried again the next time.
  if (field && !music_.player.clip()) music_.player.set_clip(Clip::load_anew(FIELD_TRACK).looped());
  // Without a clip the goal stays 0, so fade() doesn't try to start an empty player.
  music_.goal = field && music_.player.clip() ? FIELD_MUSIC_GAIN : 0;
  if (field) return;
  duck_hold_ = 0;
  set_cabin(false);
}

void GameAudio::foreground_impact() {
  // Further impacts restart the 0.2 s; they don't add up.
  if (music_.goal > 0) duck_hold_ = DUCK_SECONDS;
}

void GameAudio::set_cabin(bool inside) {
  cabin_goal_ = inside ? 1 : 0;
}

void GameAudio::frame(double seconds) {
  // Read before the hold is reduced, so that even a frame longer than 0.2 s ducks the music once.
  const bool ducked = duck_hold_ > 0;
  duck_hold_ = std::max(0.0, duck_hold_ - seconds);
  duck_ = approach(duck_, ducked ? 1 : 0, ducked ? DUCK_RATE : RELEASE_RATE, seconds);
  // The stronger of the two reductions counts, not their sum: at most 3.5 dB.
  music_.fade(seconds, MUSIC_RATE,
              std::max(DUCK_DB * duck_, crew_voice.has_urgent_call() ? VOICE_DUCK_DB : 0));
  ventilation_.fade(seconds, AIR_RATE);
  yard_.fade(seconds, AIR_RATE);
  if (cabin_ != cabin_goal_) move_cabin(seconds);
}

void GameAudio::Bed::fade(double seconds, double rate, double duck) {
  if (goal == 0 && !player.playing()) return;
  gain = approach(gain, goal, rate, seconds);
  player.set_volume(db_from_gain(gain) - duck);
  if (goal > 0 && !player.playing()) return player.play();
  // The gain nears 0 without reaching it, so the player is stopped below SILENT. Music at 0.285
  // gets there in about 1.2 s.
  if (goal > 0 || gain > SILENT) return;
  player.stop();
  gain = 0;
}

void GameAudio::move_cabin(double seconds) {
  const double way = CABIN_RATE * seconds;
  // Clamping the goal to one step either way lands exactly on it, which ends the calls from
  // frame(). The whole way takes about 0.24 s.
  cabin_ = clamp(cabin_goal_, cabin_ - way, cabin_ + way);
  auto& sound = SoundSystem::get();
  sound.set_cutoff("CabinVehicle", lerp(OPEN_HZ, CABIN_VEHICLE_HZ, cabin_));
  sound.set_cutoff("CabinWeapons", lerp(OPEN_HZ, CABIN_WEAPONS_HZ, cabin_));
}

}  // namespace tess
