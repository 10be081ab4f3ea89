/*
 * Drives sound players through whole frames of a SceneTree and measures what the shared
 * SoundSystem records meanwhile. Up to the last test, game time moves the sounds on, so no device
 * is needed. Measurements follow a pass() that lets the latest change take effect first.
 */
#include "engine/audio/sound_player.hpp"

#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/audio/sound_system.hpp"
#include "engine/audio/sounds.hpp"
#include "support/patience.hpp"

namespace tess {
namespace {

struct SoundPlayerTest : testing::Test {
  SceneTree tree;
  SoundSystem& system = SoundSystem::get();

  void pass(double seconds) {
    // Rounding to whole frames makes 0.15 s exactly 9 frames, whatever the last bits of the
    // product.
    for (int i = 0; i < std::lround(seconds * 60); ++i) tree.frame(1 / 60.0);
  }
  // What the next seconds sound like in one ear.
  std::vector<float> hear(double seconds, int ear = 0) {
    // The recording holds left and right in turn. Listening moves the tree on, so asking for one
    // ear and then the other hears two successive stretches, which compares well only for a steady
    // sound.
    system.record();
    pass(seconds);
    const auto both = system.take_recording();
    std::vector<float> one(both.size() / 2);
    for (std::size_t i = 0; i < one.size(); ++i) one[i] = both[2 * i + ear];
    return one;
  }
  SoundPlayer& player(const char* name, const Clip& clip) {
    auto& made = tree.add<SoundPlayer>(name);
    made.set_clip(clip);
    return made;
  }
};

TEST_F(SoundPlayerTest, SixteenCuesOfOneFrameTakeSixteenVoices) {
  std::vector<SoundPlayer*> pool;
  for (int i = 0; i < 16; ++i) pool.push_back(&player("Voice", sine_clip(200, 0.5)));
  for (int cue = 0; cue < 16; ++cue) {
    // No frame passes between the cues, so playing() has to be true as soon as play() returns, or
    // the same player would be picked again.
    const auto free = std::find_if(pool.begin(), pool.end(), [](auto* voice) { return !voice->playing(); });
    ASSERT_NE(free, pool.end()) << cue;
    (*free)->set_volume(-24);
    (*free)->play();
  }
  // All of them started at the same instant: sixteen equal waves add up.
  pass(0.1);
  // One wave gives 0.063 * 0.25 / 1.414 = 0.011, sixteen in step give 0.18. Waves out of step
  // would partly cancel.
  EXPECT_NEAR(loudness(hear(0.2)), 16 * gain_from_db(-24) * 0.25 / std::sqrt(2.0), 0.005);
}

TEST_F(SoundPlayerTest, EndsOnTimeWithoutADeviceAndHoldsInAPausedTree) {
  auto& music = player("Music", sine_clip(200, 10));
  int ends = 0;
  music.finished.connect(&music, [&] { ++ends; });
  music.play();
  EXPECT_TRUE(music.playing());
  // 5 s are played, the 20 paused ones do not count, 4.9 more make 9.9 of the 10 s, and 0.15 more
  // pass the end.
  pass(5);
  tree.set_paused(true);
  pass(20);
  tree.set_paused(false);
  pass(4.9);
  EXPECT_TRUE(music.playing());
  pass(0.15);
  EXPECT_FALSE(music.playing());
  EXPECT_EQ(ends, 1);

  // Begun at 9 s, the sound has 1 s left, so the 2 s waited after stop() would bring out a late
  // end.
  music.play(9);
  pass(0.5);
  music.stop();
  EXPECT_FALSE(music.playing());
  pass(2);
  EXPECT_EQ(ends, 1) << "stop() is no end";

  music.set_clip({});
  music.play();
  EXPECT_FALSE(music.playing());
}

TEST_F(SoundPlayerTest, OverlappingSoundsKeepWhatTheyBeganWith) {
  auto& feedback = player("Feedback", sine_clip(200, 1));
  feedback.set_overlap(2);
  feedback.set_volume(-6);
  feedback.play();
  feedback.set_clip(sine_clip(3000, 1));
  feedback.set_volume(-80);
  feedback.play();
  pass(0.1);
  const double one = gain_from_db(-6) * 0.25 / std::sqrt(2.0);
  EXPECT_NEAR(loudness(hear(0.2)), one, 0.002);
  feedback.play();  // the third replaces the oldest, the only one that can be heard
  pass(0.1);
  // This is 0.4 to 0.6 s after the first sound began, which lasts 1 s, so silence means that it
  // was replaced. The two at -80 dB have to count as exactly nothing.
  EXPECT_EQ(peak(hear(0.2)), 0);

  auto& single = player("Single", sine_clip(200, 1));
  single.play();
  pass(0.1);
  // Without set_overlap(), a new volume does reach the sound that is already playing.
  single.set_volume(-6);
  pass(0.1);
  EXPECT_NEAR(loudness(hear(0.2)), one, 0.002);
}

TEST_F(SoundPlayerTest, PlaceDecidesLoudnessAndSide) {
  auto& truck = player("Truck", sine_clip(200, 1).looped());
  truck.set_reach(8, 60);
  truck.set_position({30, 0, 0});
  truck.play();
  pass(0.1);
  const double full = 0.25 / std::sqrt(2.0);
  EXPECT_NEAR(loudness(hear(0.1)), full, 0.002) << "nobody listens from anywhere: in the middle, undamped";

  auto& camera = tree.add<Node3D>("Camera");
  system.set_listener(&camera);
  pass(0.1);
  const double left = loudness(hear(0.1, 0)), right = loudness(hear(0.1, 1));
  EXPECT_GT(right, 3 * left);
  // Both ears together depend on the distance alone, however the sound is split between them: 0.25
  // * (8 / 30)^0.65 = 0.106.
  EXPECT_NEAR(std::hypot(left, right), full * std::sqrt(2.0) * std::pow(8 / 30.0, 0.65), 0.002);
  truck.set_reach(18, 60);
  pass(0.1);
  EXPECT_NEAR(std::hypot(loudness(hear(0.1, 0)), loudness(hear(0.1, 1))),
              full * std::sqrt(2.0) * std::pow(18 / 30.0, 0.35), 0.002)
      << "guns carry further than engines";
  truck.set_reach(8, 60);
  pass(0.1);
  camera.set_yaw(180);
  pass(0.1);
  // After half a turn the truck is on the left, as loud there as it was on the right.
  EXPECT_NEAR(loudness(hear(0.1, 0)), right, 0.002);
  truck.set_position({61, 0, 0});
  pass(0.1);
  EXPECT_EQ(peak(hear(0.1)), 0);
  EXPECT_TRUE(truck.playing());
  // Without its listener the system goes back to undamped sound in the middle, even for a truck 61
  // m out.
  camera.free();
  pass(0.1);
  EXPECT_NEAR(loudness(hear(0.1)), full, 0.002);
}

TEST_F(SoundPlayerTest, StopsWithItsNode) {
  auto& siren = player("Siren", sine_clip(200, 1).looped());
  auto& cue = player("Cue", sine_clip(200, 0.1));
  // The handler frees the very player whose signal is being sent. The siren is looped, so only its
  // freeing can silence it.
  cue.finished.connect(&siren, [&] { siren.free(), cue.free(); });
  siren.play();
  cue.play();
  pass(0.3);
  EXPECT_EQ(peak(hear(0.1)), 0);
}

TEST_F(SoundPlayerTest, PlaysOnADevice) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);  // a card that nobody hears, at real speed
  ASSERT_EQ(system.open_device(), "");
  unsetenv("SDL_AUDIODRIVER");
  auto& cue = player("Cue", sine_clip(200, 0.05));
  cue.play();
  // Frames of 0 s add no game time, so only the device can bring the cue to its end.
  EXPECT_TRUE(comes_true([&] { return !cue.playing(); }, [this] { tree.frame(0); }));
}

}  // namespace
}  // namespace tess
