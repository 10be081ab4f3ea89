#include "effects/effects.hpp"

#include <gtest/gtest.h>

#include "effects/effect_pool.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

struct EffectsTest : testing::Test {
  void SetUp() override { set_levels(3, 2); }
  void TearDown() override { Graphics::tier = Graphics::MEDIUM; }

  static void set_levels(int effects, int particles) {
    Graphics::tier = Graphics::CUSTOM;
    Graphics::custom.levels.fill(2);
    Graphics::custom.levels[Graphics::EFFECTS] = effects;
    Graphics::custom.levels[Graphics::PARTICLES] = particles;
  }
  void pass(double seconds) {
    for (int i = 0; i < int(std::lround(seconds * 60)); ++i) tree.frame(SceneTree::STEP);
  }

  SceneTree tree;
  Node& scene = tree.add<Node3D>("Shot effects");
};

TEST_F(EffectsTest, AStormOfHitsMakesNoNewNodes) {
  auto hit = [&](int i) {
    const Vec3 point(i % 13, 0, i % 7);
    Effects::sparks(scene, point, UP, 1, 12, 60);
    Effects::cloud(scene, point, UP, 9, 1.4, {1, 4}, 1, rgb(0x95816a));
    Effects::surface_fragments(scene, point, UP, rgb(0x5d5040), 8, 1, 0.6, 70);
    Effects::explosion(scene, point, point + UP, i % 10 == 0);
    Effects::carrier_release(scene, at(point), 100);
    tree.frame(0.01);
  };
  for (int i = 0; i < 100; ++i) hit(i);
  const auto before = Node::living();
  for (int i = 0; i < 1000; ++i) hit(i);
  EXPECT_EQ(Node::living(), before);
  EXPECT_EQ(Emitters::under(scene).running(), 42);
  pass(6);
  EXPECT_EQ(Emitters::under(scene).running(), 0);
  EXPECT_EQ(Node::living(), before);
}

TEST_F(EffectsTest, TheOldestBurstGivesWayToTheNewest) {
  set_levels(3, 0);
  auto* first = Effects::burst(scene, Effects::Art::spark(), {}, UP, {.count = 100, .life = 5});
  EXPECT_EQ(first->emission.amount, 22);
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
  EXPECT_EQ(count(77), Graphics::particle_count(30));
  EXPECT_EQ(count(79), Graphics::particle_count(10));
}

TEST_F(EffectsTest, PointsThatAreNoNumbersShowNothing) {
  const Vec3 nowhere(NOT_A_NUMBER, 0, INF);
  Effects::explosion(scene, nowhere, {}, true);
  Effects::smoke_trigger(scene, nowhere, UP);
  Effects::sparks(scene, {}, nowhere, 1, 10, 60);
  Effects::carrier_release(scene, at(nowhere), 100);
  EXPECT_TRUE(scene.children().empty());
}

TEST_F(EffectsTest, PhonesBearTwoFlashesAtOnce) {
  RunFacts::set("android", true);
  HeldClock clock;
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.2));  // nobody looks
  scene.add<Camera>("Camera");
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, 5}, 0.2));  // behind
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, -49}, 0.2));
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, -47}, 0.2));
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.3));
  EXPECT_FALSE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.2));
  clock.advance(0.21);
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, -5}, 0.2));
  RunFacts::set("android", false);
  EXPECT_TRUE(Effects::allow_flash_light(scene, {0, 0, 500}, 0.2));
}

TEST(EffectPool, KeepsItsReserveForWhatMatters) {
  SceneTree tree;
  auto& pool = tree.add<EffectPool>("Light streak pool", 128, 12);
  auto& shells = tree.add<Node3D>("Shells");
  const auto mesh = Mesh::make(Shapes::box({1, 1, 1}));
  std::vector<MeshNode*> lent;
  while (auto* node = pool.acquire(shells, mesh, {})) lent.push_back(node);
  EXPECT_EQ(lent.size(), 116u);
  while (auto* node = pool.acquire(shells, mesh, {}, true)) lent.push_back(node);
  EXPECT_EQ(lent.size(), 128u);
  lent[5]->set_position({1, 2, 3});
  pool.recycle(*lent[5]);
  pool.recycle(*lent[5]);
  EXPECT_EQ(pool.acquire(shells, mesh, {}), lent[5]);  // whoever asks
  EXPECT_EQ(lent[5]->pose(), Transform());
  EXPECT_EQ(pool.acquire(shells, mesh, {}, true), nullptr);
  shells.free();  // with all that it held
  EXPECT_NE(pool.acquire(tree.add<Node3D>("More"), mesh, {}), nullptr);
}

}  // namespace
}  // namespace tess
