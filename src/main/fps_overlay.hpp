#pragma once

#include "engine/scene/node.hpp"

namespace tess {

class Label;
class Panel;

// The frames per second at the top of the screen, for players who want to see them.
// Whoever shows the picture without any overlay hides the members of GROUP.
class FpsOverlay : public Node {
 public:
  static constexpr const char* GROUP = "game_fps_overlay";

 private:
  void ready() override;
  void refresh();

  Panel* box_ = nullptr;
  Label* text_ = nullptr;
};

}  // namespace tess
