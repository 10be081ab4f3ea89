/*
 * Draws `view` into the target `picture_`, either on demand or from the tree's `before_draw`
 * signal while the node is in the tree.
 */
#include "engine/render/offscreen_view.hpp"

#include "engine/render/gpu.hpp"
#include "engine/scene/tree.hpp"

namespace tess {

void OffscreenView::set_size(int width, int height) {
  picture_.resize(width, height);
  view.size = {picture_.width(), picture_.height()};
}

void OffscreenView::draw() {
  if (!Gpu::ready()) return;
  // begin() turns the output to the picture, so the earlier one is put back for whatever is drawn
  // next.
  Gpu::Output output = Gpu::output();
  picture_.begin();
  view.draw({picture_.width(), picture_.height()});
  Gpu::set_output(output);
}

Image OffscreenView::read() {
  return picture_.read();
}

void OffscreenView::kind_entered() {
  view.size = {picture_.width(), picture_.height()};
  tree()->before_draw.connect(this, &OffscreenView::draw_if_due);
}

void OffscreenView::kind_leaving() {
  tree()->before_draw.disconnect(this);
}

void OffscreenView::draw_if_due() {
  if (update == Update::NEVER) return;
  if (update == Update::ONCE) update = Update::NEVER;
  draw();
}

}  // namespace tess
