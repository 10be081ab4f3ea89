#pragma once

#include <gtest/gtest.h>

#include "engine/core/run_facts.hpp"
#include "engine/core/settings_file.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"
#include "settings/preferences.hpp"
#include "support/user_folder.hpp"

namespace tess {

// A run that has just started, with an empty folder of the player's.
class FreshRun : public testing::Test {
 protected:
  FreshRun() {
    RunFacts::set_arguments({});
    restart();
  }
  ~FreshRun() override {
    RunFacts::set_arguments({});
    restart();
  }

  static void restart() {
    Preferences::live = {};
    Graphics::tier = Graphics::MEDIUM;
    Graphics::custom = {};
    Graphics::safe_mode = false;
  }

  UserFolder folder;
  SceneTree tree;
};

}  // namespace tess
