/*
 * Checks which clips FieldAudio plays for cues, shots, hits, fires and vehicles, at what volume,
 * and which voice it gives up when all are taken. Tests look at the sound players in the tree: the
 * shared ones named "Voice" under the audio node, and those that hang on a tank or its modules. A
 * held clock and a tree stepped by the same sixtieths keep the timing exact. The driving tests
 * change the state that their vehicle reports and then read its loops by name.
 */
#include "audio/field_audio.hpp"

#include <gtest/gtest.h>

#include "audio/sound_bank.hpp"
#include "engine/audio/sound_system.hpp"
#include "engine/core/clock.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

struct FieldAudioTest : testing::Test {
  HeldClock clock;
  SceneTree tree;
  FieldAudio& audio = tree.add<FieldAudio>("FieldAudio");
  Node3D& camera = tree.add<Node3D>("Camera");

  // The sound system is shared between tests, so each one sets its own listener. The camera stays
  // at the origin, so the length of a position is its distance.
  FieldAudioTest() { SoundSystem::get().set_listener(&camera); }

  void pass(double seconds) {
    for (int i = 0; i < std::lround(seconds * 60); ++i) {
      clock.advance(1 / 60.0);
      tree.frame(1 / 60.0);
    }
  }
  // Their order is stable, so tests can tell by index which voice was taken.
  std::vector<SoundPlayer*> voices() { return audio.below<SoundPlayer>("Voice"); }
  int heard(std::string_view clip) {  // how many voices play it
    const Clip wanted = Sounds::clip(clip);
    // Voices that have ended keep their clip, so the clip alone would not do.
    return int(std::ranges::count_if(
        voices(), [&](auto* voice) { return voice->playing() && voice->clip() == wanted; }));
  }
  void fill(int count, int priority, std::string_view clip) {
    for (int i = 0; i < count; ++i) audio.cue({.clip = clip, .priority = priority});
  }
};

TEST_F(FieldAudioTest, TheLeastImportantVoiceGivesWay) {
  // Sixteen cues take all voices. A lesser sound is then refused, while an equal one replaces the
  // oldest.
  fill(16, 5, "blast");
  audio.cue({.clip = "ricochet", .priority = 4});
  EXPECT_EQ(heard("ricochet"), 0);
  audio.cue({.clip = "ricochet", .priority = 5});
  EXPECT_EQ(heard("ricochet"), 1);
  EXPECT_EQ(voices()[0]->clip(), Sounds::clip("ricochet")) << "the oldest of equals";

  audio.reset();
  EXPECT_EQ(heard("blast"), 0);
  // Voices 2 and 3 get the lower priority. The next cue takes voice 2: first the least important,
  // then the oldest of those, so one "recoil" plays on.
  fill(2, 5, "blast");
  fill(2, 3, "recoil");
  fill(12, 5, "blast");
  audio.cue({.clip = "ricochet", .priority = 5});
  EXPECT_EQ(voices()[2]->clip(), Sounds::clip("ricochet"));
  EXPECT_EQ(heard("recoil"), 1);

  // The ranks fit a priority that falls evenly to nothing at 180 m and is rounded up: at 100 m, 4
  // * (1 - 100 / 180) = 1.78 counts as 2.
  const struct {
    double distance;
    int rank;  // of a sound of priority 4: 0 is not heard at all
  } FAR[] = {{0, 4}, {44, 4}, {46, 3}, {100, 2}, {179, 1}, {180, 0}};
  for (const auto& [distance, rank] : FAR) {
    // An equal priority already gives way, hence heard up to and including the rank.
    for (int others = 1; others <= 5; ++others) {
      audio.reset();
      fill(16, others, "blast");
      audio.cue({.clip = "ricochet", .at = {0, 0, -distance}, .priority = 4});
      EXPECT_EQ(heard("ricochet"), others <= rank) << distance << " m against " << others;
    }
  }
  audio.reset();
  // Without a listener there is no distance, so even 500 m away is heard.
  camera.free();
  audio.cue({.clip = "ricochet", .at = {500, 0, 0}});
  EXPECT_EQ(heard("ricochet"), 1) << "nobody is anywhere";
  // While paused, new cues are not played at all.
  tree.set_paused(true);
  audio.cue({.clip = "recoil"});
  EXPECT_EQ(heard("recoil"), 0);
}

TEST_F(FieldAudioTest, FarGunsOfOthersHaveOneLayer) {
  // At 50 m all five layers play, at 80 m the body alone; the limit lies somewhere between.
  audio.shot({.muzzle = {50, 0, 0}, .brake_ports = 2});
  for (const char* layer : {"muzzle_crack", "muzzle_body", "muzzle_tail", "recoil", "muzzle_brake"})
    EXPECT_EQ(heard(layer), 1) << layer;
  audio.reset();
  audio.shot({.muzzle = {80, 0, 0}, .brake_ports = 2});
  EXPECT_EQ(std::ranges::count_if(voices(), &SoundPlayer::playing), 1);
  EXPECT_EQ(heard("muzzle_body"), 1);
}

TEST_F(FieldAudioTest, HitsSoundLikeWhatTheyDo) {
  Node3D& tank = tree.add<Node3D>("Tank");
  // Each row names a clip that must play exactly once; others may sound along with it.
  // Neighbouring rows show which facts decide, such as a ricochet that turns into "terminal_dart"
  // once it also penetrates.
  const struct {
    const char* clip;
    ImpactSound hit;
  } HITS[] = {
      {"wood_hit", {.surface = "wood_hit", .family = "projectile"}},
      {"terminal_burst", {.family = "burst"}},
      {"armor_stop", {.report = true}},
      {"penetration", {.report = true, .penetrated = true}},
      {"fragments", {.family = "jet", .report = true, .internal = true}},
      {"armor_stop", {.report = true, .internal = true, .layers = true}},
      {"ricochet", {.family = "dart", .report = true, .ricochet = true}},
      {"terminal_dart",
       {.family = "dart", .report = true, .ricochet = true, .internal = true, .penetrated = true}},
      {"terminal_burst", {.family = "fused", .report = true, .penetrated = true, .detonated = true}},
      {"terminal_burst",
       {.family = "fused", .report = true, .penetrated = true, .detonated = true, .burst = Vec3()}},
      {"fragments",
       {.own = true, .report = true, .penetrated = true, .passed_through = true, .exit = Vec3()}},
  };
  for (const auto& [clip, hit] : HITS) {
    audio.reset();
    audio.impact(hit);
    EXPECT_EQ(heard(clip), 1) << clip << " " << &hit - &HITS[0].hit;
  }

  // Bullets drum on a vehicle only so often, on the ground as they come.
  audio.reset();
  // Eight rounds at 0.05 s span 0.35 s. Two sounds on the vehicle mean a pause of between 0.15 and
  // 0.35 s. The ten sounds expected fit into the sixteen voices, so none is pushed out.
  for (int i = 0; i < 8; ++i) {
    audio.impact({.caliber = 7.9, .target = &tank, .report = true});
    audio.impact({.surface = "sand_hit", .caliber = 7.9});
    clock.advance(0.05);
  }
  EXPECT_EQ(heard("armor_stop"), 2);
  EXPECT_EQ(heard("sand_hit"), 8);
}

TEST_F(FieldAudioTest, FourFiresBurnAtOnce) {
  Node3D& tank = tree.add<Node3D>("Tank");
  std::vector<Node3D*> modules;
  for (int i = 0; i < 5; ++i) modules.push_back(&tank.add<Node3D>("Module"));
  // Every fire is heard to ignite, but only four get a loop that burns on. Reporting the first one
  // again adds neither.
  for (Node3D* module : modules) audio.fire_changed(tank, *module, true);
  audio.fire_changed(tank, *modules[0], true);
  EXPECT_EQ(heard("fire_ignite"), 5);
  EXPECT_EQ(tank.below<SoundPlayer>().size(), 4);
  pass(8);
  EXPECT_TRUE(modules[0]->first<SoundPlayer>()->playing()) << "it burns on by itself";
  audio.fire_changed(tank, *modules[0], false);
  // Time for the loop to fade, after which its player is gone.
  pass(0.3);
  EXPECT_EQ(tank.below<SoundPlayer>().size(), 3);
  // The player hangs on the module and goes with it, which leaves two. That makes room for the
  // fifth fire, so there are three again.
  modules[1]->free();
  audio.fire_changed(tank, *modules[4], true);
  EXPECT_EQ(tank.below<SoundPlayer>().size(), 3);
  audio.reset();
  pass(0.1);
  EXPECT_EQ(tank.below<SoundPlayer>().size(), 0);
}

// ---- Engines and running gear

struct DrivingTest : FieldAudioTest {
  Node3D& tank = tree.add<Node3D>("Tank");
  EngineState engine{.phase = EnginePhase::DRIVE, .rpm = 1800, .load = 0.5};
  RunningState running{.mass = 10000, .engine_running = true, .has_drive = true};
  // Asked anew whenever the audio wants them, so a test can change engine and running after
  // attaching.
  VehicleFacts facts{.engine_now = [&] { return engine; },
                     .running_now = [&](RunningState& now) { now = running; }};

  // The player has to exist; where it should be gone, tests ask find() themselves.
  SoundPlayer& part(const char* name) { return *tank.find<SoundPlayer>(name); }
};

TEST_F(DrivingTest, EnginesBlendTheirSpeedsWithinTheirReach) {
  // The tier is shared by all tests and put back at the end. It is fixed here because the reach of
  // engines is tested, at 50 m and 40 m.
  const auto tier = std::exchange(Graphics::tier, Graphics::LOW);
  ASSERT_EQ(Graphics::level(Graphics::EFFECTS), 1);
  audio.attach(tank, facts);
  tank.set_position({50, 0, 0});
  pass(0.5);
  EXPECT_FALSE(part("mid").playing());
  tank.set_position({40, 0, 0});
  pass(2);
  EXPECT_TRUE(part("mid").playing());
  EXPECT_FALSE(part("idle").playing());
  EXPECT_FALSE(part("high").playing());
  // The gain grows with the load, here to 0.58. Vehicles that are not the driver's get 0.64 of it,
  // about 0.37.
  const double gain = 0.4 + 0.36 * 0.5;
  EXPECT_NEAR(gain_from_db(part("mid").volume()), 0.64 * gain, 0.003);

  // Halfway between the speeds of the two loops, 1265 rpm. Each then plays at the root of a half,
  // about 0.41, so their power adds up to that of one. The pitch of "mid" drops to 1265 / 1800 =
  // 0.70.
  engine.rpm = (730 + 1800) / 2.0;
  audio.set_driver(&tank);
  pass(2);
  EXPECT_NEAR(gain_from_db(part("mid").volume()), gain * std::sqrt(0.5), 0.003);
  EXPECT_NEAR(gain_from_db(part("idle").volume()), gain * std::sqrt(0.5), 0.003);
  EXPECT_NEAR(part("mid").pitch(), engine.rpm / 1800, 0.001);

  audio.set_driver(nullptr);
  tank.set_position({50, 0, 0});
  engine.phase = EnginePhase::SHUTTING_DOWN;
  pass(0.4);
  EXPECT_FALSE(part("mid").playing());
  EXPECT_FALSE(part("Cue").playing()) << "it stopped out of reach";
  Graphics::tier = tier;
}

TEST_F(DrivingTest, TurbinesRunDownOnceInAWhile) {
  facts.engine = {.sound = "turbine_compact", .turbine = true};
  engine.rpm = 6400;
  audio.attach(tank, facts, true);
  pass(0.1);
  engine.phase = EnginePhase::DECELERATING;
  pass(0.1);
  EXPECT_EQ(part("Cue").clip(), Sounds::engine("turbine_compact", "decel"));
  // Stopped by hand, so that a cue found playing below must be a new one.
  part("Cue").stop();
  // The first time the turbine slows again after about 0.2 s and stays silent; the second time
  // over 2 s have gone by and it is heard.
  for (const bool heard : {false, true}) {
    engine.phase = EnginePhase::DRIVE;
    pass(0.1);
    engine.phase = EnginePhase::DECELERATING;
    pass(0.1);
    EXPECT_EQ(part("Cue").playing(), heard);
    pass(2);
  }
}

TEST_F(DrivingTest, TracksFollowTheGroundTheySpeedOver) {
  facts.running.sides = {{.track = RunningSpec::Track::HEAVY, .x = -1},
                         {.track = RunningSpec::Track::HEAVY, .x = 1}};
  for (auto& side : facts.running.sides) side.ends = {{0.3, &tank}, {0.3, &tank}};
  running.engine_running = false;
  // A change of gear counts only with the engine running, so the step from 1 to 2 below is the one
  // heard.
  running.gear = 1;
  audio.attach(tank, facts, true);
  pass(0.1);
  EXPECT_EQ(heard("shift"), 0) << "the engine stands";
  running.engine_running = true;
  running.gear = 2;
  pass(0.1);
  EXPECT_EQ(heard("shift"), 1);

  // Both tracks run as fast as the vehicle moves, so nothing slips or brakes. Each carries half
  // the weight of 10000 kg, 49000 N, and all ten contacts are on mud.
  running.velocity = {0, 0, -6};
  running.track_speed = {6, 6};
  running.track_load = {49000, 49000};
  running.contacts = 10;
  running.surfaces = {0, 10, 0, 0};
  pass(1);
  EXPECT_TRUE(part("belt_heavy").playing());
  EXPECT_TRUE(part("mud").playing());
  EXPECT_FALSE(part("turf").playing());
  EXPECT_FALSE(part("track_brake").playing());
  EXPECT_NEAR(gain_from_db(part("mud").volume()), 0.48, 0.01);

  // Pins click once for 2.18 radii of way or a fifth of a second, whichever is rarer.
  audio.reset();
  int clicks = 0;
  // Emptied after each frame, so that no click is counted twice. At 6 m/s a way of 2.18 * 0.3 m
  // takes 0.11 s, so the fifth of a second decides: five clicks a second for each of two tracks.
  for (int i = 0; i < 60; ++i, audio.reset()) {
    pass(1 / 60.0);
    clicks += heard("shoe_pin");
  }
  EXPECT_NEAR(clicks, 2 * 5, 2);

  // The bump lasts for twelve frames but is heard once.
  running.bump = 0.9;
  pass(0.2);
  EXPECT_EQ(heard("track_obstacle"), 1);
  // Standing, without engine, drive or contact, so all loops have to die away.
  running = {.mass = 10000};
  pass(2);
  for (const char* name : {"belt_heavy", "mud", "transmission"}) EXPECT_FALSE(part(name).playing()) << name;

  // This was the driver's vehicle, so releasing it also leaves the audio without a driver, and its
  // players are removed.
  audio.release_vehicle(tank);
  pass(0.1);
  EXPECT_EQ(audio.driver(), nullptr);
  EXPECT_EQ(tank.find<SoundPlayer>("mud"), nullptr);
}

}  // namespace
}  // namespace tess
