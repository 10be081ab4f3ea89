/*
 * Gives each test a game without saved settings and lets it move time by hand. The folder, clock
 * and stage are made anew for each test, while preferences and graphics settings are static and
 * are put back by the destructor.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/ui/stage.hpp"
#include "settings/graphics.hpp"
#include "settings/preferences.hpp"
#include "support/patience.hpp"
#include "support/user_folder.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

// A game that has just been installed, on a stage without pictures, with a clock that
// follows the frames.
class FreshStage : public testing::Test {
 protected:
  explicit FreshStage(Window::Kind kind = Window::Kind::HEADLESS) : stage(1280, 720, kind) {}
  ~FreshStage() override {
    Preferences::live = {};
    Graphics::tier = Graphics::MEDIUM;
    Graphics::custom = {};
    Graphics::safe_mode = false;
    UI::apply_scale(Preferences::STANDARD_SCALE, Preferences::STANDARD_SCALE);
    MainLoop::set_frame_cap(0);
  }

  // The clock moves before the frame, which so sees the new time. The small allowance absorbs
  // rounding: ten times 0.1 adds up to slightly less than 1, and pass(1, 0.1) would otherwise run
  // an eleventh frame.
  void pass(double seconds, double frame = SceneTree::STEP) {
    for (double passed = 0; passed < seconds - 1e-6; passed += frame) {
      clock.advance(frame);
      stage.tree().frame(frame);
    }
  }

  // The order matters: the folder is there before the stage and goes after it, and the connection
  // needs the stage's tree.
  UserFolder folder;
  HeldClock clock;
  Stage stage;
  Connection waiting = wait_for_workers(stage.tree());
};

}  // namespace tess
