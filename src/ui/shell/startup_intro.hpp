#pragma once

// Shown once at every ordinary start: the game's mark, then the maker's plate. The game
// is built underneath when `revealing` is told, and the intro fades away over it.

#include "engine/render/material.hpp"
#include "engine/scene/task.hpp"
#include "engine/scene/tween.hpp"
#include "engine/ui/controls/simple.hpp"
#include "engine/ui/layer.hpp"
#include "ui/shell/studio_plate.hpp"

namespace tess {

class StartupIntro : public Layer {
 public:
  StartupIntro();

  Signal<> revealing;  // once

  void skip();  // nothing in the first moments, so that no touch of the start counts

 private:
  void ready() override;
  void raw_input(InputEvent& event) override;
  void play();
  Task reveal();

  Control& curtain_;  // holds all that is shown
  ColorRect& backdrop_;
  Control& stage_;  // scaled to fit the screen
  PictureBox& mark_;
  StudioPlate& plate_;
  Tween sequence_;
  std::int64_t start_ms_ = 0;
  bool is_revealing_ = false;
};

}  // namespace tess
