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

  void set_size(int width, int height);                             // pixels
  void set_background(const Color& color) { background_ = color; }  // transparent at first
  ControlSurface& surface() const { return surface_; }

  Image shoot();
  const TextureRef& texture() { return target_.texture(); }  // of the last shoot()

 private:
  mutable ControlSurface surface_;
  Target target_{1, 1};
  Color background_{0, 0, 0, 0};
};

}  // namespace tess
