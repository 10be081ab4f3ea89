/*
 * Carries the player's settings between memory and the settings file, and hands volumes and the
 * frame cap to the sound system and the main loop. carry() and its helper list the sections and
 * keys for both directions: a Sections object either fills the variables or stores them, depending
 * on how it was made. Loading works on fresh objects that are then assigned to `live` and to
 * Graphics, and saving works on copies of those. reset_graphics() edits the file alone and leaves
 * the running values as they are.
 */
#include "settings/preferences.hpp"

#include <algorithm>
#include <ranges>

#include "engine/audio/sound_system.hpp"
#include "engine/core/field_count.hpp"
#include "engine/core/shared_settings.hpp"
#include "engine/system/main_loop.hpp"
#include "settings/combat_layout.hpp"
#include "settings/graphics.hpp"
#include "vehicle/crew/crew_languages.hpp"

namespace tess {

Preferences Preferences::live;

namespace {

constexpr int SAFE_FRAME_LIMIT = 30;

// The file on its way in or out. What is missing in it, or of another kind, leaves a value as it is.
class Sections {
 public:
  // Made without a record, it writes into a new one; made from a record, it reads that. The
  // direction is fixed for the life of the object.
  Sections() : writes_(true) {}
  explicit Sections(const Dict& file) : file_(file), writes_(false) {}

  bool writes() const { return writes_; }
  const Dict& file() const { return file_; }
  const Dict& section() const { return section_; }
  // Has to come before the fields of a section, since they all go to section_. Writing relies on
  // make_dict() giving a record that still belongs to file_: nothing puts section_ back
  // afterwards.
  void begin(const char* name) { section_ = writes_ ? file_.make_dict(name) : file_.dict(name); }

  void flag(const char* key, bool& x) { writes_ ? write(key, x) : void(x = section_.flag(key, x)); }
  void text(const char* key, std::string& x) { writes_ ? write(key, x) : void(x = section_.text(key, x)); }
  void record(const char* key, Dict& x) { writes_ ? write(key, x) : void(x = section_.dict(key)); }
  void texts(const char* key, std::vector<std::string>& list);
  // The range is applied on the way in, not on the way out: a volume of 1.5 in the file is read as
  // 1.
  void real(const char* key, double& x, double low, double high) {
    writes_ ? write(key, x) : void(x = clamp(section_.real(key, x), low, high));
  }
  void whole(const char* key, int& x, int low, int high) {
    // Clamped in 64 bits before the cast, so that a huge number ends at `high` instead of being
    // cut to some other int.
    writes_ ? write(key, x) : void(x = int(std::clamp<std::int64_t>(section_.whole(key, x), low, high)));
  }
  void step(const char* key, int& x, int steps) {  // 2.0 is none, other than for whole()
    // Out of range is ignored here, not clamped: with three steps, 7 equals none of 0, 1 and 2,
    // and x stays.
    if (writes_ || section_[key].kind() == Kind::WHOLE) one_of(key, x, std::views::iota(0, steps));
  }
  // Takes a stored value only if it equals one of the choices. A frame limit of 60 is accepted,
  // while 75 leaves the one there was.
  template <class T, class List>
  void one_of(const char* key, T& x, const List& choices) {
    if (writes_) return write(key, x);
    for (const auto& choice : choices)
      if (section_[key] == Value(choice)) x = choice;
  }
  void write(const char* key, const Value& value) { section_.set(key, value); }

 private:
  Dict file_, section_;
  const bool writes_;
};

// Reading appends, and skips entries that are not text. The list has to be empty beforehand, as in
// a fresh Preferences, or its entries would double.
void Sections::texts(const char* key, std::vector<std::string>& list) {
  if (writes_) {
    Array texts = section_.make_array(key);
    for (const std::string& text : list) texts.push(text);
  } else {
    for (const Value& entry : section_.array(key))
      if (entry.is_text()) list.push_back(entry.text());
  }
}

// What older versions stored instead of a tier.
Graphics::Tier older_tier(const Dict& game, Graphics::Tier otherwise) {
  // The old scale of 0 to 2 lacked the lowest tier, so it moves up by one: 0 becomes LOW, 2
  // becomes HIGH. This key wins over "vegetation" if both are there.
  if (game.has("environment_quality"))
    return Graphics::Tier(std::clamp<std::int64_t>(game.whole("environment_quality"), 0, 2) + 1);
  if (!game.has("vegetation")) return otherwise;
  return game.whole("vegetation", 1) == 0 ? Graphics::LOW : Graphics::MEDIUM;
}

void carry_graphics(Sections& file, Graphics::Choice& choice) {
  if (file.writes()) {
    file.write("graphics_quality", int(choice.tier));
    // Custom levels are written beside any tier, so they outlast a change to a preset; an empty
    // profile leaves no key.
    if (!choice.custom.empty()) file.write("custom_graphics", choice.custom.record());
    return;
  }
  const Dict& game = file.section();
  const std::int64_t stored = game["graphics_quality"].whole(-1, 0, Graphics::TIER_COUNT - 1);
  // A negative number means that no tier could be read, which sends the search on to the older
  // keys and last to the tier that the caller set.
  choice.tier = stored < 0 ? older_tier(game, choice.tier) : Graphics::Tier(stored);
  choice.custom = {};
  // With CUSTOM chosen but its levels missing, profile_from() still runs and fills them from its
  // default base, MEDIUM, so that the tier does not stand on an empty profile.
  if (game.has("custom_graphics") || choice.tier == Graphics::CUSTOM)
    choice.custom = Graphics::profile_from(game["custom_graphics"]);
}

// Everything that the file holds, in its order. Sections and keys never change: players have them.
void carry(Sections& file, Preferences& p, Graphics::Choice& graphics) {
  // The base class counts as one field: nineteen of its own and SetElsewhere make the 20 of
  // Preferences. The check sees only the numbers, not whether a field really has its line below.
  static_assert(field_count<Preferences>() == 20 && field_count<SetElsewhere>() == 9,
                "a new setting isn't kept yet: give it a line here, then count it");

  file.begin("decorations");
  file.texts("favorites", p.decor_favorites);
  file.texts("recent", p.decor_recent);
  file.begin("livery");
  file.texts("favorites", p.livery_favorites);
  file.texts("recent", p.livery_recent);

  file.begin("game");
  file.real("volume", p.volume, 0, 1);
  file.real("sensitivity", p.sensitivity, p.MIN_SENSITIVITY, p.MAX_SENSITIVITY);
  // Must stand between the two reads, as the value set here is the fallback of the next one: a
  // file with only a sensitivity of 1.2 gives 1.2 for both.
  if (!file.writes()) p.scope_sensitivity = p.sensitivity;  // older files have only one
  file.real("scope_sensitivity", p.scope_sensitivity, p.MIN_SENSITIVITY, p.MAX_SENSITIVITY);
  file.flag("invert_x", p.invert_x);
  file.flag("invert_y", p.invert_y);
  file.real("camera_shake", p.camera_shake, 0, 1);
  carry_graphics(file, graphics);
  file.flag("show_fps", p.show_fps);
  file.one_of("frame_limit", p.frame_limit, p.FRAME_LIMITS);
  file.whole("engineering_assist", p.engineering_assist, 0, 2);

  file.begin("interface");
  file.flag("scope_round", p.scope_round);
  file.step("font_size", p.font_size_index, int(std::size(p.SCALE_NAMES)));
  file.step("ui_size", p.ui_size_index, int(std::size(p.SCALE_NAMES)));
  file.real("hud_opacity", p.hud_opacity, 0.4, 1);
  file.flag("detailed_hud", p.detailed_hud);
  file.flag("show_touch_controls", p.show_touch_controls);
  // When writing, 0 leaves the key out, and reading then finds the default of 0 again.
  if (!file.writes() || p.workshop_rail != 0) file.whole("workshop_rail", p.workshop_rail, 0, 2);

  file.begin("quality_check");
  file.text("invitation", p.quality_invitation);
  file.record("result", p.quality_result);

  file.begin("controls");
  file.record("layout", p.combat_layout);
  if (!file.writes()) p.combat_layout = CombatLayout::read(p.combat_layout);
  file.flag("direction_buttons", p.direction_buttons);

  file.begin("audio");
  file.flag("crew_enabled", p.crew_enabled);
  file.one_of("crew_language", p.crew_language, CrewLanguages::IDS);
  file.flag("crew_explicit", p.crew_explicit);
  for (int i = 0; i < p.CHANNEL_COUNT; ++i)
    file.real(p.CHANNEL_NAMES[i], p.channels[i], 0, p.channel_volume_max(i));
}

// Takes copies, because carry() wants variables that it could change even when it only stores
// them.
Dict written(Preferences preferences, Graphics::Choice graphics) {
  Sections sections;
  carry(sections, preferences, graphics);
  return sections.file();
}

// Brings a record to the form that this code would write: keys unknown to carry() drop out,
// numbers come back within their ranges, and the older graphics keys turn into "graphics_quality".
Dict read_and_written(const Dict& file) {
  Preferences preferences;
  Graphics::Choice graphics{Graphics::MEDIUM, {}};
  Sections sections(file);
  carry(sections, preferences, graphics);
  return written(preferences, graphics);
}

// Made on first use and kept for the whole run, so that loading and saving go through the same
// object.
SharedSettings& settings() {
  static SharedSettings file("settings.cfg", read_and_written);
  return file;
}

}  // namespace

// A file that cannot be read leaves everything as it is; the next save keeps it aside.
void Preferences::load_values(bool low_memory_start, bool no_graphics_card) {
  const Loaded<Dict> file = settings().load();
  if (file) {
    // A processor that draws the pictures too manages a battle only like this.
    Graphics::Choice graphics{no_graphics_card ? Graphics::ULTRA_LOW : Graphics::MEDIUM, {}};
    // A fresh object, so that what the file lacks gets its default and not a value from earlier in
    // the run.
    Preferences read;
    Sections sections(file.content);
    carry(sections, read, graphics);
    live = read;
    Graphics::tier = graphics.tier;
    Graphics::custom = graphics.custom;
  } else if (file.error == FileError::MISSING) {
    if (low_memory_start || no_graphics_card) Graphics::tier = Graphics::ULTRA_LOW;
    if (low_memory_start) live.frame_limit = SAFE_FRAME_LIMIT;
  }
  // Outside the branches, so that the defaults too reach the mixer and the main loop when there
  // was no file.
  apply_audio();
  apply_frame_limit();
}

FileError Preferences::save_values() {
  return settings().save(written(live, {Graphics::tier, Graphics::custom}));
}

// Takes the graphics choices and the test's record out of the file. A missing file has nothing to
// reset and counts as success.
FileError Preferences::reset_graphics() {
  const std::string path = Files::user("settings.cfg");
  Loaded<Dict> file = SettingsFile::load(path);
  if (file.error == FileError::MISSING) return FileError::NONE;
  if (!file) return file.error;
  // Copies of a Dict share their content, so what is removed from `game` is gone from file.content
  // as well.
  Dict game = file.content.dict("game");
  // The two older keys have to go too, or older_tier() would bring a tier back from them at the
  // next load.
  for (const char* key :
       {"graphics_quality", "custom_graphics", "frame_limit", "environment_quality", "vegetation"})
    game.remove(key);
  file.content.remove("quality_check");
  return SettingsFile::save(path, file.content);
}

void Preferences::apply_frame_limit() {
  // The limit of safe mode goes only to the main loop; live.frame_limit keeps the player's choice
  // for the next save.
  MainLoop::set_frame_cap(Graphics::safe_mode ? SAFE_FRAME_LIMIT : live.frame_limit);
}

void Preferences::apply_audio() {
  // Below this gain a bus is muted. It is also the floor that keeps log10() away from zero: 0.001
  // gives −60 dB, 0.5 about −6 dB, and 1.3 about +2.3 dB.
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
