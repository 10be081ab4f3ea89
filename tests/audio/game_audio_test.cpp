/*
 * Sends cues and music through GameAudio and judges them by the volume and playing state of its
 * child players, not by sound put out. The cue test moves the held clock and steps no frame; the
 * music test steps frames and leaves the clock alone.
 */
#include "audio/game_audio.hpp"

#include <gtest/gtest.h>

#include "engine/audio/sounds.hpp"
#include "engine/core/clock.hpp"
#include "engine/scene/tree.hpp"

namespace tess {
namespace {

class GameAudioTest : public testing::Test {
 protected:
  void pass(double seconds) {
    for (int i = 0; i < std::lround(seconds * 60); ++i) tree.frame(1 / 60.0);
  }
  SoundPlayer& player(const char* name) { return *audio.child<SoundPlayer>(name); }

  HeldClock clock;
  SceneTree tree;
  GameAudio& audio = GameAudio::get();
};

TEST_F(GameAudioTest, DropsOnlyHurriedClicksAndSnaps) {
  clock.advance(10);
  // A dropped cue doesn't restart the wait. The first click is heard at 0 ms, those at 30 and 120
  // are dropped, and the one at 126 is heard, although it comes 6 ms after a dropped one. "choose"
  // in between is not held up by it.
  const struct {
    double after;  // milliseconds since the cue before it
    bool menu;
    const char* cue;
    bool heard;
  } CUES[] = {
      {0, true, "click", true},   {30, true, "click", false}, {30, true, "choose", true},
      {60, true, "click", false}, {6, true, "click", true},   {1, true, "back", true},
      {1, true, "back", true},    {0, false, "snap", true},   {100, false, "snap", false},
      {1, false, "mount", true},  {5, false, "snap", true},   {0, false, "remove", true},
  };
  for (const auto& [after, menu, cue, heard] : CUES) {
    clock.advance(after / 1000);
    SoundPlayer& sound = player(menu ? "Feedback" : "Mechanics");
    // Zero serves as a marker: a cue that is played sets a volume below it, a dropped one leaves
    // it as it is.
    sound.set_volume(0);
    menu ? audio.ui(cue) : audio.workshop(cue);
    EXPECT_EQ(sound.volume() < 0, heard) << cue << " after " << after;
  }
}

TEST_F(GameAudioTest, FieldMusicStepsBackForImpactsAndFadesWithThePlace) {
  SoundPlayer& music = player("FieldMusic");
  music.set_clip(sine_clip(100, 1).looped());
  audio.set_ambience("field");
  pass(3);
  const double full = db_from_gain(0.285);
  EXPECT_NEAR(music.volume(), full, 0.01);

  audio.foreground_impact();
  pass(0.2);
  EXPECT_NEAR(music.volume(), full - 3.5, 0.1);
  pass(2);
  EXPECT_NEAR(music.volume(), full, 0.01);

  // An urgent call lowers it less, and never on top of that.
  EXPECT_TRUE(audio.crew_voice.report("friendly_lost", {{"external", true}}));
  pass(0.5);
  EXPECT_NEAR(music.volume(), full - 1.5, 0.01);
  audio.foreground_impact();
  pass(0.2);
  EXPECT_NEAR(music.volume(), full - 3.5, 0.1);
  pass(6);
  EXPECT_NEAR(music.volume(), full, 0.01);

  tree.set_paused(true);
  audio.set_ambience("menu");
  audio.foreground_impact();
  pass(0.3);
  EXPECT_TRUE(music.playing());
  // More than 5 dB down is deeper than the 3.5 of an impact, so the fade must be running too, even
  // in a paused tree.
  EXPECT_LT(music.volume(), full - 5);
  pass(2);
  EXPECT_FALSE(music.playing());
}

}  // namespace
}  // namespace tess
