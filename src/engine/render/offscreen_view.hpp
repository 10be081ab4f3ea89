#pragma once

#include "engine/render/scene_view.hpp"
#include "engine/render/texture.hpp"
#include "engine/scene/node.hpp"

namespace tess {

// A 3D world of its own, drawn into a picture: all nodes below it belong to it.
//
//   auto& card = add<OffscreenView>();
//   card.set_size(560, 320);
//   card.view.transparent = true;
//   card.update = OffscreenView::Update::ONCE;
//   co_await drawn_frames(2);
//   Image picture = card.read();
class OffscreenView : public Node {
 public:
  enum class Update : std::uint8_t { NEVER, ONCE, ALWAYS };  // with the frames of the tree

  using Node::Node;

  SceneView view;
  Update update = Update::ALWAYS;  // ONCE becomes NEVER when it has been drawn

  void set_size(int width, int height);                       // pixels; what was drawn is lost
  void draw();                                                // now, whatever `update` says
  const TextureRef& texture() { return picture_.texture(); }  // for controls and materials
  Image read();                                               // what was drawn last; empty without a renderer

 protected:
  void kind_entered() override;
  void kind_leaving() override;

 private:
  void draw_if_due();

  Target picture_{512, 512};
};

}  // namespace tess
