/*
 * Gathers the game's clips under readable names and checks their decoded samples against what
 * playback relies on: one channel, the right loop flag, a peak within bounds and a smooth joint
 * where a loop closes. A second test looks at how soon shots and hits become loud and how long
 * machine gun shots last.
 */
#include "audio/sound_bank.hpp"

#include <gtest/gtest.h>

#include <set>
#include <string>

#include "engine/audio/reader.hpp"
#include "engine/audio/sounds.hpp"

namespace tess {
namespace {

// The buffer has the length of the clip and once() takes the looping away, so a loop is read
// through a single time.
std::vector<float> samples(const Clip& clip) {
  std::vector<float> all(std::size_t(clip.frames()));
  ClipReader(clip.once(), 0).read(all.data(), nullptr, int(all.size()));
  return all;
}

// Sharper corners where a loop closes than anywhere else in it are heard as a tick.
void expect_closed(const Clip& clip, const std::string& name) {
  auto sound = samples(clip);
  const double inside = roughness(sound);
  // The last two samples followed by the first two, as they meet when the loop starts again. Their
  // roughness is held against that of the whole clip, so a noisy sound may have a rougher joint
  // than a smooth one.
  std::vector<float> joint(sound.end() - 2, sound.end());
  joint.insert(joint.end(), sound.begin(), sound.begin() + 2);
  EXPECT_LE(roughness(joint), inside) << name;
}

// All that the game asks for exists, can stand somewhere in the field, and goes on when it should.
TEST(SoundBank, HoldsEverySoundOfTheGame) {
  // Checked in both directions: a clip listed here must loop, and one that neither stands here nor
  // fits the name endings below must not.
  const std::set<std::string> loops = {
      "ventilation", "yard",        "fire_loop",    "fault",    "belt",   "belt_grouser", "belt_rubber",
      "belt_heavy",  "tire_roll",   "turf",         "mud",      "gravel", "concrete",     "scrub",
      "tire_scrub",  "track_brake", "transmission", "traverse", "elevate"};
  std::vector<std::pair<std::string, Clip>> all;
  // The other engine clips are fetched by engine and stage in the next loop; engine_break belongs
  // to no single engine.
  for (const std::string name : Sounds::CLIPS)
    if (!name.starts_with("engine_") || name == "engine_break") all.emplace_back(name, Sounds::clip(name));
  for (const auto& engine : Sounds::ENGINE_RPM) {
    const bool turbine = engine.name.starts_with("turbine");
    for (const char* stage : {"idle", "mid", "high", "start", "stop", "fault", "spool", "decel"}) {
      // Leaving the loop is enough because the stages that turbines alone have stand at the end of
      // the list. A common stage put after "fault" would be passed over for the other engines.
      if (!turbine && std::string(stage) == "fault") break;
      all.emplace_back(std::string(engine.name) + " " + stage, Sounds::engine(engine.name, stage));
    }
  }
  for (const char* name : {"rain", "rain_soft", "rain_hard", "rain_metal", "wind_gust", "thunder"})
    all.emplace_back(std::string("weather_") + name,
                     Clip::load("assets/audio/weather_" + std::string(name) + ".wav"));

  EXPECT_EQ(Clip::load("assets/audio/contact_line.ogg").channels(), 2);

  for (const auto& [name, clip] : all) {
    // A missing clip ends the test here, since what follows reads its samples.
    ASSERT_TRUE(clip) << name;
    EXPECT_EQ(clip.channels(), 1) << name;
    const bool loop = loops.contains(name) || name.ends_with(" idle") || name.ends_with(" mid") ||
                      name.ends_with(" high") || name.ends_with(" fault") ||
                      name.starts_with("weather_rain") || name == "weather_wind_gust";
    EXPECT_EQ(clip.loops(), loop) << name;
    if (loop) expect_closed(clip, name);
    const double loudest = peak(samples(clip));
    EXPECT_GT(loudest, 0.1) << name;
    EXPECT_LT(loudest, 0.97) << name;
  }
}

// A shot is heard when it is fired, and a burst does not pile up.
TEST(SoundBank, ShotsBeginAtOnceAndMachineGunsAreShort) {
  for (const char* name :
       {"muzzle_crack", "muzzle_body", "autocannon_shot", "mg42_shot", "mg34_shot", "m2_shot", "pkm_shot",
        "besa_shot", "armor_stop", "ricochet", "penetration", "terminal_burst", "terminal_dart",
        "terminal_jet", "terminal_scab", "earth_hit", "stone_hit", "blast"}) {
    auto sound = samples(Sounds::clip(name));
    // Taken before the sound is cut to its first 48 samples. With a peak of 0.8, for example, that
    // first part must go above 0.08.
    const double whole = peak(sound);
    sound.resize(48);  // a millisecond
    EXPECT_GT(peak(sound), whole / 10) << name;
  }
  EXPECT_LE(Sounds::clip("mg42_shot").seconds(), 0.2);
  EXPECT_LE(Sounds::clip("m2_shot").seconds(), 0.46);
}

}  // namespace
}  // namespace tess
