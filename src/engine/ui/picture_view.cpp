/*
 * Draws a separate control surface into a target of the same pixel size and reads it back as an
 * image with a transparent ground.
 */
#include "engine/ui/picture_view.hpp"

#include "engine/render/gpu.hpp"

namespace tess {

void PictureView::set_size(int width, int height) {
  surface_.set_pixels({width, height});
  target_.resize(width, height);
}

Image PictureView::shoot() {
  if (!Gpu::ready()) return {};
  surface_.arrange();
  target_.begin();
  Gpu::clear({0, 0, 0, 0});
  surface_.draw();
  return target_.read();
}

}  // namespace tess
