/*
 * Draws fills, pictures and progress from a few stored values. The setters store and ask for a
 * redraw; the draw methods work out the geometry from the current size. A picture given as a file
 * is loaded only by its first draw.
 */
#include "engine/ui/controls/simple.hpp"

#include "engine/render/screen_effect.hpp"

namespace tess {

void ColorRect::set_color(const Color& color) {
  if (color_ == color) return;
  color_ = color;
  redraw();
}

void ColorRect::set_effect(MaterialRef effect) {
  effect_ = std::move(effect);
  if (effect_) prepare_fill(*effect_);
  redraw();
}

void ColorRect::draw(Canvas& canvas) {
  if (effect_)
    canvas.effect(effect_, bounds());
  else
    canvas.fill(bounds(), color_);
}

Divider::Divider(const Color& color, double height) : ColorRect(color) {
  set_minimum_size({0, height});
  set_touch(Touch::IGNORE);
}

Spacer::Spacer(bool down) {
  set_touch(Touch::IGNORE);
  expand(!down, down);
}

// ---- Pictures

PictureBox::PictureBox(TextureRef texture, Scaling scaling)
    : texture_(std::move(texture)), scaling_(scaling) {
  set_touch(Touch::IGNORE);
}

void PictureBox::set_texture(TextureRef texture) {
  // Done before the comparison, so that a file still waiting to be read is dropped even if the
  // texture stays the same. set_file() therefore stores its path after this call.
  file_.clear();
  unread_ = false;
  if (texture_ == texture) return;
  texture_ = std::move(texture);
  redraw();
}

void PictureBox::set_file(const std::string& path) {
  if (file_ == path) return;
  set_texture(nullptr);
  file_ = path;
  unread_ = !path.empty();
  set_clip(true);  // else it would be drawn while it is scrolled away
  redraw();
}

void PictureBox::draw(Canvas& canvas) {
  // Cleared before loading, so a file is tried once and not at every draw.
  if (std::exchange(unread_, false)) texture_ = Texture::load(file_, {.filter = Texture::Filter::MIPMAPS});
  if (!texture_ || texture_->width() == 0 || texture_->height() == 0) return;
  const Vec2 pixels(texture_->width(), texture_->height()), ratio = size() / pixels;
  if (scaling_ == Scaling::STRETCH) return canvas.picture(texture_, bounds());
  if (scaling_ == Scaling::FIT) {
    // The smaller ratio fits both sides: 200 × 100 pixels in 100 × 100 units are shown as 100 ×
    // 50, 25 down.
    const Vec2 shown = pixels * std::min(ratio.x, ratio.y);
    return canvas.picture(texture_, Rect::at((size() - shown) * 0.5, shown));
  }
  // In pixels of the picture: for the same sizes the middle 100 × 100, from (50, 0).
  const Vec2 part = size() / std::max(ratio.x, ratio.y);
  canvas.picture(texture_, bounds(), Rect::at((pixels - part) * 0.5, part));
}

// ---- Progress

ProgressBar::ProgressBar() {
  set_minimum_size({0, 5});
  set_touch(Touch::IGNORE);
}

std::span<const std::string_view> ProgressBar::kinds() const {
  static constexpr std::string_view KINDS[] = {"ProgressBar"};
  return KINDS;
}

void ProgressBar::set_value(double share) {
  share = clamp(share, 0, 1);
  if (value_ == share) return;
  value_ = share;
  redraw();
}

void ProgressBar::set_backward(bool backward) {
  backward_ = backward;
  redraw();
}

void ProgressBar::draw(Canvas& canvas) {
  canvas.box(bounds(), look(Look::BOX));
  // Backward, a quarter of 200 units is 50 wide and starts at 150.
  const double width = size().x * value_, left = backward_ ? size().x - width : 0;
  if (width > 0) canvas.box(Rect::at({left, 0}, {width, size().y}), look(Look::FILLED));
}

}  // namespace tess
