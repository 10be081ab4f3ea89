#pragma once

#include "engine/scene/node.hpp"
#include "engine/ui/surface.hpp"

namespace tess {

// A picture that controls are drawn into instead of the screen:
//
//   auto& view = add<PictureView>();
//   view.set_size(1200, 675);
//   view.add<Card>();
//   Image card = view.shoot();      // laid out and drawn at once; empty without a renderer
class PictureView : public Node {
 public:
  using Node::Node;

  void set_size(int width, int height);  // pixels
  ControlSurface& surface() const { return surface_; }

  Image shoot();

 private:
  mutable ControlSurface surface_;
  Target target_{1, 1};
};

}  // namespace tess
