/*
 * Plays sine tones through a Mixer and measures what comes out. A voice is started, changed or
 * stopped by its handle, and the effect shows only as listen() draws the next stretch of sound, so
 * the order of these calls is the timeline of each test. Known tones make the expected values
 * exact: the loudness of a sine is its peak over the root of 2, and a click shows up as roughness.
 */
#include "engine/audio/mixer.hpp"

#include <gtest/gtest.h>

#include "engine/audio/sounds.hpp"

namespace tess {
namespace {

// For amplitudes, not power: half as loud gives about -6 dB.
double in_db(double after, double before) {
  return 20 * std::log10(after / before);
}

TEST(Mixer, EndsOnTimeAndLoopsWithoutAGap) {
  Mixer mixer;
  const auto voice = mixer.start(sine_clip(100, 10, 44100), {});
  listen(mixer, 9.95);
  EXPECT_TRUE(mixer.playing(voice));
  listen(mixer, 0.1);
  EXPECT_FALSE(mixer.playing(voice));

  // 440 Hz fits the loop exactly, so a lost or doubled frame would be a corner.
  const double smooth = 0.25 * std::pow(TAU * 440 / Mixer::RATE, 2) * 1.2;
  const auto loop = mixer.start(sine_clip(440, 0.1, 44100).looped(), {});
  // The start is passed by, so that only the steady tone is measured.
  listen(mixer, 0.01);
  const auto sound = listen(mixer, 3);
  EXPECT_TRUE(mixer.playing(loop));
  // The bound is the strongest curvature of the pure sine from one frame to the next, plus a
  // fifth.
  EXPECT_LT(roughness(sound), smooth);
  EXPECT_NEAR(loudness(sound), 0.25 / std::sqrt(2.0), 0.001);
}

TEST(Mixer, PitchShiftsTheTone) {
  for (const double pitch : {0.25, 0.8, 1.0, 1.5, 4.0}) {
    Mixer mixer;
    mixer.start(sine_clip(500, 1, 22050).looped(), {.pitch = pitch});
    listen(mixer, 0.1);
    const auto sound = listen(mixer, 2);
    int crossings = 0;
    for (std::size_t i = 1; i < sound.size(); ++i) crossings += (sound[i - 1] < 0) != (sound[i] < 0);
    // Two seconds of sound with two zero crossings per wave give four crossings per hertz. At
    // pitch 0.25 the 500 Hz tone makes about 500 crossings, or 125 Hz.
    EXPECT_NEAR(crossings / 4.0, 500 * pitch, 1) << pitch;
    EXPECT_NEAR(loudness(sound), 0.25 / std::sqrt(2.0), 0.002) << pitch;
  }
}

TEST(Mixer, ChangesMakeNoClicks) {
  constexpr double CLICK = 0.004;  // far below the 0.25 of a hard cut
  Mixer mixer;
  // 0.00125 s is a quarter of a 200 Hz wave, where a hard start would jump the furthest.
  const auto voice = mixer.start(sine_clip(200, 1).looped(), {}, 0.00125);  // from the top of a wave
  const auto check = [&](const char* what) { EXPECT_LT(roughness(listen(mixer, 0.05)), CLICK) << what; };
  check("start in the middle");
  // Each change hands over a whole set of parameters. Those not named return to their defaults,
  // which is also how the empty set below ends the hold.
  mixer.change(voice, {.left = 0.1});
  check("volume");
  mixer.change(voice, {.left = 1, .pitch = 1.3});
  check("pitch");
  mixer.change(voice, {.left = 1, .treble = 0.5});
  check("treble");
  mixer.change(voice, {.bus = Mixer::bus("Vehicle"), .left = 1});
  check("bus");
  mixer.set_volume(Mixer::bus("Vehicle"), -12);
  check("bus volume");
  mixer.change(voice, {.held = true});
  check("hold");
  EXPECT_EQ(peak(listen(mixer, 0.1)), 0);
  mixer.change(voice, {});
  check("go on");
  mixer.stop(voice);
  check("stop");
  EXPECT_EQ(peak(listen(mixer, 0.1)), 0);
}

TEST(Mixer, CabinBusesAreMuffledAndFollowTheirChannels) {
  for (const char* cabin : {"CabinVehicle", "CabinWeapons"}) {
    Mixer mixer;
    const int bus = Mixer::bus(cabin);
    mixer.start(sine_clip(8000, 1).looped(), {.bus = bus});
    listen(mixer, 0.1);
    const double open = loudness(listen(mixer, 0.2));
    EXPECT_NEAR(in_db(open, 0.25 / std::sqrt(2.0)), 0, 0.5);
    // Sixteen steps, one per frame at 60 Hz, move the cutoff far below the 8000 Hz tone.
    for (int frame = 0; frame <= 15; ++frame) {
      mixer.set_cutoff(bus, lerp(18000, 1550, frame / 15.0));
      listen(mixer, 1 / 60.0);
    }
    listen(mixer, 0.1);
    EXPECT_LT(in_db(loudness(listen(mixer, 0.2)), open), -30) << cabin;

    mixer.set_cutoff(bus, 18000);
    // Dropping the five letters of "Cabin" leaves the name of the ordinary channel. Muting that
    // must silence the cabin bus too.
    mixer.set_muted(Mixer::bus(std::string_view(cabin).substr(5)), true);
    listen(mixer, 0.1);
    EXPECT_EQ(peak(listen(mixer, 0.1)), 0) << cabin;
  }
}

TEST(Mixer, LimiterHoldsManyLoudVoicesAndLeavesQuietOnesAlone) {
  Mixer mixer;
  mixer.start(sine_clip(300, 1).looped(), {});
  // A voice with broken numbers must add nothing, so the peak stays that of the first voice.
  mixer.start(sine_clip(300, 1), {.left = NOT_A_NUMBER, .right = INF, .pitch = NOT_A_NUMBER, .treble = INF});
  const auto alone = listen(mixer, 0.5);
  EXPECT_NEAR(peak(alone), 0.25, 0.001);
  for (int i = 0; i < 60; ++i) mixer.start(sine_clip(100 + 37 * i, 0.3), {.left = 1.3, .right = 1.3});
  const auto crowd = listen(mixer, 0.35);
  EXPECT_LE(peak(crowd), Limiter::CEILING + 1e-4);
  EXPECT_GT(peak(crowd), 0.8);
  // The loud voices have ended, and this second lets the limiter recover. Afterwards the quiet
  // voice must be back at its old level.
  listen(mixer, 1);
  EXPECT_NEAR(peak(listen(mixer, 0.5)), 0.25, 0.001);
}

TEST(Mixer, SilentVoicesMoveOn) {
  Mixer mixer;
  const auto unheard = mixer.start(sine_clip(100, 1), {.left = 0, .right = 0});
  const auto held = mixer.start(sine_clip(100, 1), {.held = true});
  const auto heard = mixer.start(sine_clip(100, 2), {});
  // Moves all voices on by half a second without rendering any sound.
  mixer.advance(Mixer::RATE / 2);
  EXPECT_EQ(mixer.sounding(), 3);
  listen(mixer, 0.6);
  // 1.1 s have passed in all: too long for the unheard clip, not for the one of 2 s, while the
  // held one has not moved.
  EXPECT_FALSE(mixer.playing(unheard));
  EXPECT_TRUE(mixer.playing(held));
  EXPECT_TRUE(mixer.playing(heard));
  mixer.advance(Mixer::RATE);
  EXPECT_FALSE(mixer.playing(heard));

  // Every voice taken: no more sounds start until one has ended.
  for (int i = 0; i < Mixer::VOICES - 1; ++i) ASSERT_NE(mixer.start(sine_clip(100, 1), {}), 0u);
  EXPECT_EQ(mixer.start(sine_clip(100, 1), {}), 0u);
  mixer.stop(held);
  // The stopped voice gives up its place only as sound is rendered.
  listen(mixer, 0.01);
  EXPECT_NE(mixer.start(sine_clip(100, 1), {}), 0u);
  EXPECT_FALSE(mixer.playing(held));
}

}  // namespace
}  // namespace tess
