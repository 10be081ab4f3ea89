/*
 * Checks the way of the preferences from settings.cfg through load_values() into static state and
 * back through save_values(). Most tests write a file by hand, load it and then look at the live
 * values, the graphics tier, the frame cap or the file saved next. That state outlives a load, so
 * restart() is called wherever a value must be shown to come from the file. The table in rows()
 * serves two tests: one takes its values, the other its order.
 */
#include "settings/preferences.hpp"

#include "engine/system/main_loop.hpp"
#include "fresh_run.hpp"

using namespace tess;

namespace {

using P = Preferences;
const std::string PATH = "settings.cfg";

// An empty loaded means the value is kept just as it was stored. The order of the rows matters
// too: it is the order of sections and keys that a saved file must have.
struct Row {
  const char *section, *key;
  Value stored, loaded;  // a good one, and what it is kept as
  Value bad, repaired;
};

// Every key of the file. What is loaded is read back from the next save.
const std::vector<Row>& rows() {
  static const Value LEVELS = Graphics::profile_from({}).record();
  // The bad values show the kinds of repair. A number out of range goes to the nearest limit, as
  // volume 7.0 to 1.0 or hud_opacity 0.1 to 0.4. A choice that does not exist goes to the default,
  // as frame_limit 61 to 0, and so does a wrong type: 1 is no flag, and 2.0 is no font_size. Lists
  // lose only the entries that are not text. A whole number does pass for a real one, so
  // Environment 1 is kept as 1.0.
  static const std::vector<Row> ROWS{
      {"decorations", "favorites", Array{"flag", "box"}, {}, "flag", Array{}},
      {"decorations", "recent", Array{"box"}, {}, Array{1, "rope", 2.5}, Array{"rope"}},
      {"livery", "favorites", Array{"winter"}, {}, Dict{{"a", 1}}, Array{}},
      {"livery", "recent", Array{"winter", "sand"}, {}, Array{true}, Array{}},
      {"game", "volume", 0.4, {}, 7.0, 1.0},
      {"game", "sensitivity", 1.3, {}, 0.1, 0.45},
      {"game", "scope_sensitivity", 0.6, {}, "fast", 1.0},
      {"game", "invert_x", true, {}, 1, false},
      {"game", "invert_y", true, {}, "yes", false},
      {"game", "camera_shake", 0.0, {}, -3.0, 0.0},
      {"game", "graphics_quality", 5, {}, 7, 2},
      {"game", "show_fps", true, {}, 0.5, false},
      {"game", "frame_limit", 90, {}, 61, 0},
      {"game", "engineering_assist", 1, {}, 9, 2},
      {"interface", "scope_round", true, {}, "round", false},
      {"interface", "font_size", 2, {}, 2.0, 1},
      {"interface", "ui_size", 0, {}, 3, 1},
      {"interface", "hud_opacity", 0.5, {}, 0.1, 0.4},
      {"interface", "detailed_hud", true, {}, 1, false},
      {"interface", "show_touch_controls", true, {}, Array{}, false},
      {"quality_check", "invitation", "1/desktop", {}, 4, ""},
      {"quality_check", "result", Dict{{"fps", 60}, {"tier", 3}}, {}, "fast", Dict{}},
      {"controls",
       "layout",
       Dict{{"fire", Dict{{"current_geometry", true}, {"center", Vec2{0.5, 0.25}}}}},
       {},
       Array{1},
       Dict{}},
      {"controls", "direction_buttons", true, {}, "keys", false},
      {"audio", "crew_enabled", false, {}, 0, true},
      {"audio", "crew_language", "de", {}, "fr", "en"},
      {"audio", "crew_explicit", true, {}, "no", false},
      {"audio", "Music", 0.3, {}, 1.2, 1.0},
      {"audio", "Vehicle", 0.2, {}, "loud", 0.9},
      {"audio", "Weapons", 0.0, {}, -1.0, 0.0},
      {"audio", "Environment", 1, 1.0, true, 0.72},
      {"audio", "UI", 0.1, {}, Dict{}, 0.78},
      {"audio", "CrewVoice", 1.25, {}, 1.5, 1.3},
      {"audio", "RadioVoice", 0.5, {}, 2, 1.0},
  };
  return ROWS;
}

// A file with a single key, so that everything else in it is missing and a bad neighbour cannot
// disturb the result.
Dict with(const char* section, const char* key, const Value& value) {
  return {{section, Dict{{key, value}}}};
}

}  // namespace

// Works on the real settings path inside the fixture's own folder.
class PreferencesFile : public FreshRun {
 protected:
  // Starts with this file, saves, and answers what the new file holds.
  Dict pass(const Dict& file) {
    // Without this, values from the previous pass would still be live. It also turns safe mode
    // off, which a caller has to set again afterwards.
    restart();
    // EXPECT and not ASSERT, because a fatal assertion needs a function that returns nothing.
    EXPECT_EQ(SettingsFile::save(Files::user(PATH), file), FileError::NONE);
    Preferences::load_values();
    EXPECT_EQ(Preferences::save_values(), FileError::NONE);
    // Reads the raw file and not the live values, so the checks see what was really written.
    return SettingsFile::load(Files::user(PATH)).content;
  }
};

TEST_F(PreferencesFile, KeepsGoodValuesAndRepairsBadOnes) {
  for (const Row& row : rows()) {
    SCOPED_TRACE(std::string(row.section) + "/" + row.key);
    const Value good = pass(with(row.section, row.key, row.stored)).dict(row.section)[row.key];
    EXPECT_EQ(good, row.loaded.is_none() ? row.stored : row.loaded);
    const Value repaired = pass(with(row.section, row.key, row.bad)).dict(row.section)[row.key];
    EXPECT_EQ(repaired, row.repaired);
    // The kind is compared as well, so that 1 for 1.0 or 0 for false cannot slip through, however
    // values of different kinds compare.
    EXPECT_EQ(repaired.kind(), row.repaired.kind());
  }
}

TEST_F(PreferencesFile, HoldsExactlyItsKeysInOrder) {
  // Neither the outdated vegetation key nor the unknown section may reach the new file.
  const Dict file =
      pass({{"game", Dict{{"vegetation", 0}, {"custom_graphics", Dict{{"msaa", 2}}}}}, {"old", Dict{}}});
  std::vector<std::string> keys, wanted;
  for (const auto& [section, content] : file)
    for (const auto& [key, value] : content.dict()) keys.push_back(section.text() + "/" + key.text());
  for (const Row& row : rows()) {
    wanted.push_back(std::string(row.section) + "/" + row.key);
    // custom_graphics is no row of the table because it is optional: it is written here, since the
    // file brought one, but not after an empty file. When present it follows graphics_quality
    // directly.
    if (wanted.back() == "game/graphics_quality") wanted.emplace_back("game/custom_graphics");
  }
  EXPECT_EQ(keys, wanted);
  EXPECT_FALSE(pass({}).dict("game").has("custom_graphics"));
}

TEST_F(PreferencesFile, TakesOlderGraphicsSettings) {
  const auto tier = [&](const Dict& game) {
    return pass({{"game", game}}).dict("game").whole("graphics_quality");
  };
  // The older scales begin at LOW, so 0 is LOW and 1 is MEDIUM. environment_quality goes before
  // vegetation, and its 5 is held at HIGH. Both count only while graphics_quality is missing or
  // unusable: 7 gives way to them, 3 does not.
  EXPECT_EQ(tier({{"vegetation", 0}}), Graphics::LOW);
  EXPECT_EQ(tier({{"vegetation", 1}}), Graphics::MEDIUM);
  EXPECT_EQ(tier({{"vegetation", 0}, {"environment_quality", 5}}), Graphics::HIGH);
  EXPECT_EQ(tier({{"graphics_quality", 7}, {"environment_quality", 0}}), Graphics::LOW);
  EXPECT_EQ(tier({{"graphics_quality", 3}, {"environment_quality", 0}}), Graphics::HIGH);

  // Tier 4 without levels of its own still ends up with a complete profile.
  pass({{"game", Dict{{"graphics_quality", 4}}}});
  EXPECT_EQ(Graphics::custom, Graphics::profile_from({}));
  // Custom levels are read and repaired even when another tier is chosen, so they are ready if the
  // player turns to them later.
  pass({{"game", Dict{{"graphics_quality", 1}, {"custom_graphics", Dict{{"scale", 12}, {"msaa", "x"}}}}}});
  EXPECT_EQ(Graphics::custom.levels[Graphics::SCALE], 8);
  EXPECT_EQ(Graphics::custom.levels[Graphics::MSAA], 1);
}

TEST_F(PreferencesFile, FirstStartWritesNothing) {
  // The first argument marks a first start, which begins low and capped at 30. It has an effect
  // only while there is no file, as the last load of this test shows.
  Preferences::load_values(true);
  EXPECT_EQ(Graphics::tier, Graphics::ULTRA_LOW);
  EXPECT_EQ(MainLoop::frame_cap(), 30);
  EXPECT_FALSE(Files::exists(Files::user(PATH)));
  // This resets the tier but not the frame cap, so the 0 below is the work of load_values()
  // itself.
  restart();
  Preferences::load_values(false);
  EXPECT_EQ(Graphics::tier, Graphics::MEDIUM);
  EXPECT_EQ(MainLoop::frame_cap(), 0);
  EXPECT_EQ(Preferences::live, Preferences());
  ASSERT_EQ(Preferences::save_values(), FileError::NONE);
  restart();
  Preferences::load_values(true);  // not the first start any more
  EXPECT_EQ(Graphics::tier, Graphics::MEDIUM);
}

TEST_F(PreferencesFile, BeginLowWithoutAGraphicsCard) {
  // The second argument says that there is no graphics card. It lowers the tier but, unlike a
  // first start, sets no frame cap.
  Preferences::load_values(false, true);
  EXPECT_EQ(Graphics::tier, Graphics::ULTRA_LOW);
  EXPECT_EQ(MainLoop::frame_cap(), 0);
  pass({{"game", Dict{{"graphics_quality", 3}}}});
  Preferences::load_values(false, true);
  EXPECT_EQ(Graphics::tier, Graphics::HIGH) << "the player has chosen";
  // The file stays and loses only its graphics keys. So it is the missing choice, not a missing
  // file, that brings the low tier back.
  ASSERT_EQ(Preferences::reset_graphics(), FileError::NONE);
  Preferences::load_values(false, true);
  EXPECT_EQ(Graphics::tier, Graphics::ULTRA_LOW) << "and taken it back";
}

TEST_F(PreferencesFile, BrokenOnesAreSetAsideBeforeTheFirstSave) {
  ASSERT_EQ(Files::write(Files::user(PATH), "volume = loud"), FileError::NONE);
  Preferences::live.volume = 0.33;
  // A file that cannot be read still counts as a file: the first start's low tier is not applied,
  // the live values stay, and the text is left untouched.
  Preferences::load_values(true);
  EXPECT_EQ(Preferences::live.volume, 0.33);
  EXPECT_EQ(Graphics::tier, Graphics::MEDIUM);
  EXPECT_EQ(Files::read_text(Files::user(PATH)).content, "volume = loud");
  // A reset would have to rewrite contents it cannot read, so it fails. A save has the live values
  // to write, so it moves the broken file to .damaged and makes a new one.
  EXPECT_NE(Preferences::reset_graphics(), FileError::NONE);
  ASSERT_EQ(Preferences::save_values(), FileError::NONE);
  EXPECT_EQ(Files::read_text(Files::user(PATH + ".damaged")).content, "volume = loud");
  restart();
  Preferences::load_values();
  EXPECT_EQ(Preferences::live.volume, 0.33);
}

TEST_F(PreferencesFile, KeepsWhatAnotherGameHasChosen) {
  Preferences::load_values();  // both begin without a file
  // Plays the other game: the file appears after this one has loaded, so its values are unknown to
  // the live state.
  ASSERT_EQ(
      SettingsFile::save(Files::user(PATH), {{"game", Dict{{"volume", 0.25}, {"graphics_quality", 3}}}}),
      FileError::NONE);
  Preferences::live.decor_favorites = {"flag"};
  Preferences::live.sensitivity = 1.5;
  // Saving writes only what has changed here since the load and takes the rest from the file as it
  // is now. Writing out the live state whole would put the default volume over 0.25.
  ASSERT_EQ(Preferences::save_values(), FileError::NONE);
  restart();
  Preferences::load_values();
  EXPECT_EQ(Preferences::live.volume, 0.25);
  EXPECT_EQ(Graphics::tier, Graphics::HIGH);
  EXPECT_EQ(Preferences::live.sensitivity, 1.5);
  EXPECT_EQ(Preferences::live.decor_favorites, std::vector<std::string>{"flag"});
}

TEST_F(PreferencesFile, ResetsOnlyTheGraphics) {
  // With no file there is nothing to reset, and none is created.
  EXPECT_EQ(Preferences::reset_graphics(), FileError::NONE);
  EXPECT_FALSE(Files::exists(Files::user(PATH)));
  const Dict game{{"volume", 0.2},      {"graphics_quality", 5}, {"custom_graphics", Dict{}},
                  {"frame_limit", 120}, {"vegetation", 1},       {"environment_quality", 2},
                  {"mine", 3}};
  const Dict file{{"game", game}, {"quality_check", Dict{{"invitation", "x"}}}, {"else", Dict{{"a", 1}}}};
  ASSERT_EQ(SettingsFile::save(Files::user(PATH), file), FileError::NONE);
  EXPECT_EQ(Preferences::reset_graphics(), FileError::NONE);
  // The frame limit, the older graphics keys and the quality check go along with the tier. Unknown
  // keys such as mine stay, unlike in save_values(), which drops them.
  const Dict wanted{{"game", Dict{{"volume", 0.2}, {"mine", 3}}}, {"else", Dict{{"a", 1}}}};
  EXPECT_EQ(SettingsFile::load(Files::user(PATH)).content, wanted);
  EXPECT_EQ(Files::list(Files::user()).size(), 1u);  // no temporary file left
}

TEST_F(PreferencesFile, SafeModeCapsTheFrameRateWithoutTouchingTheChoice) {
  Graphics::safe_mode = true;
  pass({{"game", Dict{{"frame_limit", 120}, {"graphics_quality", 5}}}});
  // Set after pass(), whose restart has cleared it. The cap of 30 and the level 0 are then worked
  // out on loading and asking, while 120 and ULTRA_HIGH remain as chosen.
  Graphics::safe_mode = true;
  Preferences::load_values();
  EXPECT_EQ(MainLoop::frame_cap(), 30);
  EXPECT_EQ(Preferences::live.frame_limit, 120);
  EXPECT_EQ(Graphics::tier, Graphics::ULTRA_HIGH);
  EXPECT_EQ(Graphics::level(Graphics::SHADOWS), 0);
}
