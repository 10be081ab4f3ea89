#include "settings/preferences.hpp"

#include <algorithm>

#include "engine/audio/sound_system.hpp"
#include "engine/core/settings_file.hpp"
#include "engine/system/main_loop.hpp"
#include "settings/combat_layout.hpp"
#include "settings/graphics.hpp"
#include "vehicle/crew/crew_languages.hpp"

namespace tess {

Preferences Preferences::live;

namespace {

constexpr int SAFE_FRAME_LIMIT = 30;

std::string path() {
  return Files::user("settings.cfg");
}

// ---- Reading: whatever is missing or of another kind gives the default

double cut(const Dict& section, const char* key, double fallback, double low, double high) {
  return clamp(section.real(key, fallback), low, high);
}

std::vector<std::string> texts(const Dict& section, const char* key) {
  std::vector<std::string> list;
  for (const Value& entry : section.array(key))
    if (entry.is_text()) list.push_back(entry.text());
  return list;
}

int scale_index(const Value& value) {
  const bool good = value.kind() == Kind::WHOLE && value.whole() >= 0 && value.whole() <= 2;
  return good ? int(value.whole()) : Preferences::STANDARD_SCALE;
}

template <class List, class T>
T one_of(const List& list, const T& value, const T& fallback) {
  return std::ranges::find(list, value) == std::end(list) ? fallback : value;
}

// What older versions stored instead of a tier.
Graphics::Tier older_tier(const Dict& game, Graphics::Tier usual) {
  if (game.has("environment_quality"))
    return Graphics::Tier(std::clamp<std::int64_t>(game.whole("environment_quality"), 0, 2) + 1);
  if (!game.has("vegetation")) return usual;
  return game.whole("vegetation", 1) == 0 ? Graphics::LOW : Graphics::MEDIUM;
}

void read_graphics(const Dict& game, Graphics::Tier usual) {
  const std::int64_t stored = game["graphics_quality"].whole(-1, 0, Graphics::TIER_COUNT - 1);
  Graphics::tier = stored < 0 ? older_tier(game, usual) : Graphics::Tier(stored);
  Graphics::custom = {};
  if (game.has("custom_graphics") || Graphics::tier == Graphics::CUSTOM)
    Graphics::custom = Graphics::profile_from(game["custom_graphics"]);
}

Preferences read(const Dict& file) {
  Preferences p;
  const Dict decorations = file.dict("decorations"), livery = file.dict("livery");
  p.decor_favorites = texts(decorations, "favorites");
  p.decor_recent = texts(decorations, "recent");
  p.livery_favorites = texts(livery, "favorites");
  p.livery_recent = texts(livery, "recent");

  const Dict game = file.dict("game");
  p.volume = cut(game, "volume", p.volume, 0, 1);
  p.sensitivity = cut(game, "sensitivity", p.sensitivity, p.MIN_SENSITIVITY, p.MAX_SENSITIVITY);
  p.scope_sensitivity = cut(game, "scope_sensitivity", p.sensitivity, p.MIN_SENSITIVITY, p.MAX_SENSITIVITY);
  p.invert_x = game.flag("invert_x");
  p.invert_y = game.flag("invert_y");
  p.camera_shake = cut(game, "camera_shake", p.camera_shake, 0, 1);
  p.show_fps = game.flag("show_fps");
  p.frame_limit = one_of(p.FRAME_LIMITS, int(game["frame_limit"].whole(0, 0, 1000)), 0);
  p.engineering_assist = int(std::clamp<std::int64_t>(game.whole("engineering_assist"), 0, 2));

  const Dict interface = file.dict("interface");
  p.scope_round = interface.flag("scope_round");
  p.font_size_index = scale_index(interface["font_size"]);
  p.ui_size_index = scale_index(interface["ui_size"]);
  p.hud_opacity = cut(interface, "hud_opacity", p.hud_opacity, 0.4, 1);
  p.detailed_hud = interface.flag("detailed_hud");
  p.show_touch_controls = interface.flag("show_touch_controls");
  p.workshop_rail = int(std::clamp<std::int64_t>(interface.whole("workshop_rail"), 0, 2));

  const Dict test = file.dict("quality_check"), controls = file.dict("controls"), audio = file.dict("audio");
  p.quality_invitation = test.text("invitation");
  p.quality_result = test.dict("result");
  p.combat_layout = CombatLayout::read(controls["layout"]);
  p.direction_buttons = controls.flag("direction_buttons");
  p.crew_enabled = audio.flag("crew_enabled", true);
  p.crew_language = one_of(CrewLanguages::IDS, audio.text("crew_language"), std::string("en"));
  p.crew_explicit = audio.flag("crew_explicit");
  for (int i = 0; i < p.CHANNEL_COUNT; ++i)
    p.channels[i] = cut(audio, p.CHANNEL_NAMES[i], p.AUDIO_DEFAULTS[i], 0, p.channel_volume_max(i));
  return p;
}

// ---- Writing

Array list(const std::vector<std::string>& texts) {
  Array values;
  for (const std::string& text : texts) values.push(text);
  return values;
}

Dict written(const Preferences& p) {
  Dict game{{"volume", p.volume},
            {"sensitivity", p.sensitivity},
            {"scope_sensitivity", p.scope_sensitivity},
            {"invert_x", p.invert_x},
            {"invert_y", p.invert_y},
            {"camera_shake", p.camera_shake},
            {"graphics_quality", int(Graphics::tier)}};
  if (!Graphics::custom.empty()) game.set("custom_graphics", Graphics::custom.record());
  game.set("show_fps", p.show_fps);
  game.set("frame_limit", p.frame_limit);
  game.set("engineering_assist", p.engineering_assist);

  Dict audio{{"crew_enabled", p.crew_enabled},
             {"crew_language", p.crew_language},
             {"crew_explicit", p.crew_explicit}};
  for (int i = 0; i < p.CHANNEL_COUNT; ++i) audio.set(p.CHANNEL_NAMES[i], p.channels[i]);

  Dict interface {
    {"scope_round", p.scope_round}, {"font_size", p.font_size_index}, {"ui_size", p.ui_size_index},
        {"hud_opacity", p.hud_opacity}, {"detailed_hud", p.detailed_hud}, {
      "show_touch_controls", p.show_touch_controls
    }
  };
  if (p.workshop_rail != 0) interface.set("workshop_rail", p.workshop_rail);

  return {{"decorations", Dict{{"favorites", list(p.decor_favorites)}, {"recent", list(p.decor_recent)}}},
          {"livery", Dict{{"favorites", list(p.livery_favorites)}, {"recent", list(p.livery_recent)}}},
          {"game", game},
          {"interface", interface},
          {"quality_check", Dict{{"invitation", p.quality_invitation}, {"result", p.quality_result}}},
          {"controls", Dict{{"layout", p.combat_layout}, {"direction_buttons", p.direction_buttons}}},
          {"audio", audio}};
}

}  // namespace

// A file that cannot be read leaves everything as it is; the next save keeps it aside.
void Preferences::load_values(bool low_memory_start, bool no_graphics_card) {
  // A processor that draws the pictures too manages a battle only like this.
  const Graphics::Tier usual = no_graphics_card ? Graphics::ULTRA_LOW : Graphics::MEDIUM;
  const Loaded<Dict> file = SettingsFile::load(path());
  if (file) {
    live = read(file.content);
    read_graphics(file.content.dict("game"), usual);
  } else if (file.error == FileError::MISSING) {
    if (low_memory_start || no_graphics_card) Graphics::tier = Graphics::ULTRA_LOW;
    if (low_memory_start) live.frame_limit = SAFE_FRAME_LIMIT;
  }
  apply_audio();
  apply_frame_limit();
}

FileError Preferences::save_values() {
  return SettingsFile::save(path(), written(live));
}

FileError Preferences::reset_graphics() {
  Loaded<Dict> file = SettingsFile::load(path());
  if (file.error == FileError::MISSING) return FileError::NONE;
  if (!file) return file.error;
  Dict game = file.content.dict("game");
  for (const char* key :
       {"graphics_quality", "custom_graphics", "frame_limit", "environment_quality", "vegetation"})
    game.remove(key);
  file.content.remove("quality_check");
  return SettingsFile::save(path(), file.content);
}

void Preferences::apply_frame_limit() {
  MainLoop::set_frame_cap(Graphics::safe_mode ? SAFE_FRAME_LIMIT : live.frame_limit);
}

void Preferences::apply_audio() {
  constexpr double SILENCE = 0.001;
  SoundSystem& sound = SoundSystem::get();
  const auto set = [&](std::string_view bus, double gain) {
    sound.set_muted(bus, gain < SILENCE);
    sound.set_volume(bus, 20 * std::log10(std::max(SILENCE, gain)));
  };
  set(Mixer::bus_name(Mixer::MASTER), live.volume);
  for (int i = 0; i < CHANNEL_COUNT; ++i) set(CHANNEL_NAMES[i], live.channels[i]);
}

Vec2 Preferences::orient_camera_drag(const Vec2& delta) {
  return {live.invert_x ? -delta.x : delta.x, live.invert_y ? -delta.y : delta.y};
}

}  // namespace tess
