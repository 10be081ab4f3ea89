#pragma once

// A tree to play effects in, at levels of detail that a test chooses.

#include <gtest/gtest.h>

#include "engine/core/run_facts.hpp"
#include "engine/render/camera.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"

namespace tess {

struct EffectsTest : testing::Test {
  void SetUp() override { set_level(3, 2); }
  void TearDown() override {
    Graphics::tier = Graphics::MEDIUM;
    RunFacts::set("android", false);
  }

  // Of everything, and of the density of particles.
  static void set_level(int level, int particles) {
    Graphics::tier = Graphics::CUSTOM;
    for (int option = 0; option < Graphics::OPTION_COUNT; ++option)
      Graphics::custom.levels[option] = std::min(level, Graphics::most(Graphics::Option(option)));
    Graphics::custom.levels[Graphics::PARTICLES] = particles;
  }
  void pass(double seconds) {
    for (int i = 0; i < int(std::lround(seconds * 60)); ++i) tree.frame(SceneTree::STEP);
  }

  SceneTree tree;
  Node& scene = tree.add<Node3D>("Shot effects");
};

}  // namespace tess
