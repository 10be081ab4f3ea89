/*
 * Plays the shot, smoke and explosion effects in a small tree and checks what they leave in it:
 * how many nodes live, how many emitters run and how many particles they get. Most tests use the
 * EffectsTest fixture, which sets the levels of detail first and lets time go by in fixed steps
 * with pass(). Since effects are reused rather than built anew, several tests look for the same
 * node coming back, or for a count that stays put. The pool, the impact marks and the traits of a
 * shot are also tested directly, with exact numbers.
 */
#include "effects/effects.hpp"

#include "effects/effect_pool.hpp"
#include "effects/gun_feedback.hpp"
#include "effects/impact_marks.hpp"
#include "engine/core/clock.hpp"
#include "engine/render/shapes.hpp"
#include "scene.hpp"

namespace tess {
namespace {

TEST_F(EffectsTest, AStormOfHitsMakesNoNewNodes) {
  auto& marks = tree.add<ImpactMarks>("Impact marks");
  // One hit plays every kind of effect once and then moves time on by 0.01 s, so new effects start
  // while earlier ones still run.
  auto hit = [&](int i) {
    const Vec3 point(i % 13, 0, i % 7);
    Effects::sparks(scene, point, UP, 1, 12, 60);
    Effects::cloud(scene, point, UP, 9, 1.4, {1, 4}, 1, rgb(0x95816a));
    Effects::surface_fragments(scene, point, UP, rgb(0x5d5040), 8, 1, 0.6, 70);
    Effects::explosion(scene, point, point + UP, i % 10 == 0);
    Effects::carrier_release(scene, at(point), 100);
    GunFeedback::fire(scene, {.muzzle = at(point), .traits = GunFeedback::traits({.shot = i})});
    marks.add_mark({.point = point}, 1);
    tree.frame(0.01);
  };
  // The first hundred hits may create nodes, which fills the pools. Only after that must the count
  // stand still.
  for (int i = 0; i < 100; ++i) hit(i);
  const auto before = Node::living();
  for (int i = 0; i < 1000; ++i) hit(i);
  EXPECT_EQ(Node::living(), before);
  EXPECT_EQ(Emitters::under(scene).running(), 42);
  // Six seconds outlast every effect. The emitters stop, but their nodes stay alive for the next
  // use, so the node count is the same as before.
  pass(6);
  EXPECT_EQ(Emitters::under(scene).running(), 0);
  EXPECT_EQ(Node::living(), before);
}

TEST_F(EffectsTest, TheOldestBurstGivesWayToTheNewest) {
  // At particle level 0 the 100 particles asked for shrink to 22, while everything else stays at
  // level 3.
  set_level(3, 0);
  auto* first = Effects::burst(scene, Effects::Art::spark(), {}, UP, {.count = 100, .life = 5});
  EXPECT_EQ(first->emission.amount, 22);
  // Thirteen more bursts make fourteen with the first. No time passes and each lives 5 s, so all
  // are still running when the fifteenth is asked for, and that one has to take the node of the
  // first, even with other art.
  for (int i = 1; i < 14; ++i)
    EXPECT_NE(Effects::burst(scene, Effects::Art::spark(), {}, UP, {.life = 5}), first);
  EXPECT_EQ(Effects::burst(scene, Effects::Art::puff(), {}, UP, {.life = 5}), first);
  EXPECT_FALSE(first->emission.along_motion);  // nothing of what it showed before is left
}

TEST_F(EffectsTest, WhatIsFarHasAThirdOfItsParticles) {
  scene.add<Camera>("Camera");
  auto count = [&](double away) {
    return Effects::burst(scene, Effects::Art::spark(), {0, 0, -away}, UP, {.count = 30})->emission.amount;
  };
  // The limit lies between 77 and 79 m. Both sides go through particle_count, so the test holds
  // whatever density the level gives.
  EXPECT_EQ(count(77), Graphics::particle_count(30));
  EXPECT_EQ(count(79), Graphics::particle_count(10));
}

TEST_F(EffectsTest, PointsThatAreNoNumbersShowNothing) {
  const Vec3 nowhere(NOT_A_NUMBER, 0, INF);
  Effects::explosion(scene, nowhere, {}, true);
  Effects::smoke_trigger(scene, nowhere, UP);
  // Here the point is good and only the direction is broken, which must be enough to refuse the
  // effect.
  Effects::sparks(scene, {}, nowhere, 1, 10, 60);
  Effects::carrier_release(scene, at(nowhere), 100);
  // Not even an empty container node may have been added to the scene.
  EXPECT_TRUE(scene.children().empty());
}

TEST_F(EffectsTest, PhonesBearTwoFlashesAtOnce) {
  RunFacts::set("android", true);
  // Time stands still until advance() is called, so the flashes below overlap exactly as written.
  HeldClock clock;
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.2));  // nobody looks
  scene.add<Camera>("Camera");
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, 5}, 0.2));  // behind
  // Together with the next line this puts the limit of distance between 47 and 49 m.
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, -49}, 0.2));
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, -47}, 0.2));
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.3));
  // Two flashes are lit, for 0.2 and 0.3 s, so a third is refused. After 0.21 s the shorter one is
  // over and one place is free again.
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.2));
  clock.advance(0.21);
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.2));
  RunFacts::set("android", false);
  // Without the phone flag neither the distance nor the position behind the camera matters.
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, 500}, 0.2));
}

TEST(EffectPool, KeepsItsReserveForWhatMatters) {
  SceneTree tree;
  auto& pool = tree.add<EffectPool>("Light streak pool", 128, 12);
  auto& shells = tree.add<Node3D>("Shells");
  const auto mesh = Mesh::make(Shapes::box({1, 1, 1}));
  std::vector<MeshNode*> lent;
  while (auto* node = pool.acquire(shells, mesh, {})) lent.push_back(node);
  // 128 nodes less the reserve of 12 leaves 116 for ordinary requests. The last argument of
  // acquire opens the reserve.
  EXPECT_EQ(lent.size(), 116u);
  while (auto* node = pool.acquire(shells, mesh, {}, true)) lent.push_back(node);
  EXPECT_EQ(lent.size(), 128u);
  lent[5]->set_position({1, 2, 3});
  pool.recycle(*lent[5]);
  // Giving a node back twice must not enter it twice. If it did, the second acquire below would
  // return a node instead of null.
  pool.recycle(*lent[5]);
  EXPECT_EQ(pool.acquire(shells, mesh, {}), lent[5]);  // whoever asks
  // The node was moved before it was given back, so a lent node must come with its pose reset.
  EXPECT_EQ(lent[5]->pose(), Transform());
  EXPECT_EQ(pool.acquire(shells, mesh, {}, true), nullptr);
  // The borrowed nodes go down with their parent. The pool has to notice this and be able to lend
  // again.
  shells.free();  // with all that it held
  EXPECT_NE(pool.acquire(tree.add<Node3D>("More"), mesh, {}), nullptr);
}

TEST_F(EffectsTest, MarksStayForAWhileAndTheOldestGoesFirst) {
  set_level(1, 2);
  auto& marks = tree.add<ImpactMarks>("Impact marks");
  auto& batch = *marks.first<BatchNode>()->instances;
  const Vec3 flat(1, 0, 0);
  marks.add_mark({.point = {5, 1, 5}, .direction = flat, .surface = SurfaceKind::WATER}, 1);
  marks.add_mark({.point = {5, 1, 5}, .surface = SurfaceKind::GRASS, .machine_gun = true}, 1);
  marks.add_mark({.point = {INF, 1, 5}}, 1);
  // 1e300 is finite but still refused, so a check for infinity alone would not do.
  marks.add_mark({.point = {1e300, 1, 5}}, 1);
  EXPECT_EQ(marks.count(), 0);

  marks.add_mark({.point = {5, 1, 5}, .direction = flat, .ricochet = true}, 0.5);
  const Transform pose = batch.pose(0);
  // The mark has size 0.5, so its long axis measures 2.4 * 0.5 = 1.2 along the direction of
  // flight.
  EXPECT_LT(distance(pose.direction(UP), Vec3(1.2, 0, 0)), 1e-6);  // 2.4 times as long as wide
  EXPECT_LT(distance(pose.direction(BACK), UP), 1e-6);
  // The hit is at height 1, and the mark lies 14 mm above it.
  EXPECT_NEAR(pose.origin.y, 1.014, 1e-6);
  marks.add_mark({.point = {7, 1, 5}, .direction = -UP}, 1);  // straight down
  // A shot straight down has no direction along the ground. The mark must still get a proper
  // basis, which at size 1 has the determinant 1.
  EXPECT_NEAR(glm::determinant(batch.pose(1).basis), 1, 1e-6);

  // With the two from above this makes 35 marks where 34 fit, so the last one, at x = 32,
  // overwrites slot 0.
  for (int i = 0; i < 33; ++i) marks.add_mark({.point = {i * 1.0, 0, 0}}, 1);
  EXPECT_EQ(marks.count(), 34);
  EXPECT_NEAR(batch.pose(0).origin.x, 32, 1e-6);  // in the place of the first
  // All marks are of the same age, as no frame ran between them. After 20 s, 2 of the last 4
  // seconds remain, hence 0.5, and at 22.1 s all are gone.
  pass(20);
  EXPECT_NEAR(batch.custom(1).x, 0.5, 0.03);  // half of its last four seconds
  pass(2.1);
  EXPECT_EQ(marks.count(), 0);

  set_level(0, 2);
  auto& none = tree.add<ImpactMarks>("No marks");
  none.add_mark({}, 1);
  EXPECT_EQ(none.count(), 0);
}

TEST(GunFeedback, SizesAShotByItsGun) {
  using namespace GunFeedback;
  const Traits gun = traits({.caliber = 75, .barrel = 3.225, .impulse = 490});
  EXPECT_NEAR(gun.size, 0.9102, 1e-4);
  EXPECT_NEAR(gun.flash_time, 0.119, 1e-9);
  EXPECT_NEAR(gun.smoke_time, 1.41, 1e-9);
  EXPECT_EQ(gun.smoke_count, 19);
  EXPECT_NEAR(gun.shake, 0.89, 1e-9);
  EXPECT_NEAR(gun.shake_time, 0.27345, 1e-5);
  EXPECT_EQ(gun.gas, 1);
  EXPECT_TRUE(gun.dust);
  EXPECT_NEAR(traits({.caliber = 75, .barrel = 3.225, .impulse = 490, .brake = true}).size, 0.7554, 1e-4);
  // Without an impulse the shake falls to a fixed floor.
  EXPECT_EQ(traits({.caliber = 75}).shake, 0.27);

  const Traits automatic = traits({.caliber = 30, .autocannon = true});
  EXPECT_EQ(automatic.style, AUTOCANNON);
  EXPECT_NEAR(automatic.size, 0.29, 1e-9);
  EXPECT_EQ(automatic.smoke_count, 4);
  // Not every round of an automatic gun smokes: shot 0 gives four puffs, shot 1 none.
  EXPECT_EQ(traits({.caliber = 30, .autocannon = true, .shot = 1}).smoke_count, 0);
  // The calibre outweighs the flag here: at 14.5 the gun counts as a machine gun although
  // autocannon is set.
  EXPECT_EQ(traits({.caliber = 14.5, .autocannon = true}).style, HEAVY_MACHINE_GUN);
  const Traits light = traits({.caliber = 7.62, .shot = 3});
  EXPECT_EQ(light.style, LIGHT_MACHINE_GUN);
  EXPECT_NEAR(light.size, 0.1011, 1e-4);
  EXPECT_EQ(light.smoke_count, 2);
}

// The blast of a gun near the ground sweeps up dust, of other things than the shooter.
TEST_F(EffectsTest, ABlastSweepsTheGround) {
  auto& ground = tree.add<StaticBody>("Ground");
  // The box is 2 m thick and centred at -1, so the ground's surface is at height 0.
  ground.add_shape(Shape::box({50, 2, 50}), at({0, -1, 0}));
  auto bursts = [&](const GunFeedback::Shot& shot) {
    GunFeedback::fire(scene, shot);
    pass(0.05);
    int count = 0;
    // Only visible emitters count, as idle ones may stay in the tree. The 3 s afterwards let
    // everything end before the next shot is counted.
    for (auto* particles : scene.below<Particles>()) count += particles->visible_in_tree();
    pass(3);
    return count;
  };
  const auto traits = GunFeedback::traits({.caliber = 100, .impulse = 900});
  EXPECT_EQ(bursts({.muzzle = at({0, 1.5, 0}), .traits = traits}), 3);  // embers, gas, dust
  EXPECT_EQ(bursts({.muzzle = at({0, 1.5, 0}), .traits = traits, .source = &ground}), 2);
  EXPECT_EQ(bursts({.muzzle = at({0, 9, 0}), .traits = traits}), 2);
  EXPECT_EQ(bursts({.muzzle = at({0, 1.5, 0}), .traits = traits, .gas_detail = 0.46}), 2);
  const GunFeedback::Port ports[] = {{{0.1, 0, 0.2}, RIGHT}, {{-0.1, 0, 0.2}, -RIGHT}};
  // Each of the two ports adds three bursts to the three of the muzzle.
  EXPECT_EQ(bursts({.muzzle = at({0, 1.5, 0}), .traits = traits, .ports = ports}), 9);
  // This changes the ground for every later shot, so it has to come last.
  surface_marks(ground).surface = SurfaceKind::WATER;
  EXPECT_EQ(bursts({.muzzle = at({0, 1.5, 0}), .traits = traits}), 2);
}

}  // namespace
}  // namespace tess
