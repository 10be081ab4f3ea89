// Fires and exhausts.

#include "effects/exhaust_stream.hpp"
#include "effects/fire_effect.hpp"
#include "scene.hpp"

namespace tess {
namespace {

TEST_F(EffectsTest, AFireShowsWhatItsStrengthAllows) {
  // The fire asks for its strength through a callback that refers to this variable, so assigning
  // to it is enough to change the fire.
  double strength = 1;
  auto& part = tree.add<Node3D>("Engine");
  part.set_position({4, 1, 0});
  auto& fire = scene.add<FireEffect>("Fire", FireEffect::Source{&part, [&] { return strength; }});
  auto emits = [&](std::string_view name) {
    // The child may be missing altogether, which counts as not emitting.
    auto* particles = fire.child<Particles>(name);
    return particles && particles->emitting();
  };
  EXPECT_EQ(fire.world_position(), Vec3(4, 1, 0));
  EXPECT_TRUE(emits("Smoke") && emits("Flames") && emits("Embers"));
  strength = 0.3;
  // Gives the fire time to read the new strength. As it falls, the embers go first, then the
  // flames and last the smoke.
  pass(0.2);
  EXPECT_TRUE(emits("Smoke") && emits("Flames") && !emits("Embers"));
  strength = 0.1;
  pass(0.2);
  EXPECT_TRUE(emits("Smoke") && !emits("Flames"));
  strength = NOT_A_NUMBER;
  pass(0.2);
  EXPECT_FALSE(emits("Smoke"));
  strength = 1;
  // The part is turned upside down, but the fire takes over only its position.
  part.set_pose(pose_at({5, 1, 0}, {0, 0, 180}));
  pass(0.2);
  EXPECT_TRUE(emits("Flames"));
  EXPECT_EQ(fire.world(), at({5, 1, 0}));  // upright

  // The handle turns false once the node is freed. The fire stops smoking at first and removes
  // itself between 3.1 and 3.3 s.
  const Handle<FireEffect> fading = fire;
  fire.fade_out();
  pass(3.1);
  EXPECT_TRUE(fading && !emits("Smoke"));
  pass(0.2);
  EXPECT_FALSE(fading);

  // No strength callback is given here, and for smoke alone the flames are never created.
  const Handle<FireEffect> haze =
      scene.add<FireEffect>("Haze", FireEffect::Source{.anchor = &part, .smoke_only = true});
  EXPECT_EQ(haze->child("Flames"), nullptr);
  // A fire whose anchor is gone has to free itself.
  part.free();
  pass(0.05);
  EXPECT_FALSE(haze);
}

TEST_F(EffectsTest, ADieselStartsBlackAndThenSmokesByItsLoad) {
  auto& stream = scene.add<ExhaustStream>("Exhaust", ExhaustStream::Engine::DIESEL);
  auto emits = [&](std::string_view name) { return stream.child<Particles>(name)->emitting(); };
  auto& flame = *stream.child<MeshNode>("Ignition flame");
  stream.ignite();
  // A step of zero seconds shows the very first moment of the ignition, with the flame at full
  // length.
  stream.update_flow(true, 0, 0);
  EXPECT_TRUE(emits("Pull-away soot") && emits("Ignition embers") && emits("Idle smoke"));
  EXPECT_FALSE(emits("Load smoke"));
  EXPECT_NEAR(flame.scale().z, 2.65 * 1.15, 1e-9);
  stream.update_flow(true, 0, 0.1);
  EXPECT_NEAR(flame.scale().x, 0.66 * 0.8717, 1e-4);
  // The steps add up to 0.21 s, by which time the flame has burnt out.
  stream.update_flow(true, 0, 0.11);
  EXPECT_FALSE(flame.visible());
  stream.update_flow(true, 0, 0.25);
  EXPECT_TRUE(emits("Load smoke"));  // of the start
  // A second at 5 % load outlasts the smoke of the start, and so little load makes none of its
  // own.
  for (int i = 0; i < 60; ++i) stream.update_flow(true, 0.05, 1 / 60.0);
  EXPECT_FALSE(emits("Load smoke"));
  for (int i = 0; i < 60; ++i) stream.update_flow(true, 1, 1 / 60.0);
  EXPECT_TRUE(emits("Load smoke"));
  EXPECT_EQ(stream.load_level(), 1);
  // Stopping the engine takes effect within this one update, even at full load.
  stream.update_flow(false, 1, 1 / 60.0);
  EXPECT_FALSE(emits("Idle smoke") || emits("Pull-away soot"));
}

TEST_F(EffectsTest, ATurbineMistsAfterItStops) {
  auto& stream = scene.add<ExhaustStream>("Exhaust", ExhaustStream::Engine::TURBINE);
  auto run = [&](bool burning, double seconds) {
    // Time moves only by these updates and not by frames of the tree.
    for (int i = 0; i < int(seconds * 60); ++i) stream.update_turbine(0.9, 0.5, 0.4, burning, 1 / 60.0);
  };
  run(true, 3);
  EXPECT_NEAR(stream.mist_level(), 0.77 * 1.085, 0.002);  // a worn engine smokes more
  // The vapour outlives the turbine by more than one second but less than two.
  run(false, 1);
  auto* vapour = stream.child<Particles>("Turbine vapour");
  EXPECT_TRUE(vapour->emitting());
  run(false, 1);
  EXPECT_FALSE(vapour->emitting());

  // A second burst does not cut the first one short, and leaves nothing behind.
  const auto before = stream.children().size();
  stream.turbine_launch();
  pass(0.5);
  stream.turbine_launch();
  // Both launches together add a single child, which is removed when the last of them has ended.
  EXPECT_EQ(stream.children().size(), before + 1);
  pass(7);
  EXPECT_EQ(stream.children().size(), before);
}

}  // namespace
}  // namespace tess
