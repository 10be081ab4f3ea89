/*
 * Shows a small wrapped text near the mouse pointer, inside the surface. It is added to its
 * control first, because its place depends on the surface and on its measured size. Measuring and
 * drawing both break the text through lines().
 */
#include "engine/ui/tooltip.hpp"

#include <cmath>

#include "engine/ui/surface.hpp"

namespace tess {

namespace {

constexpr double MOST_WIDTH = 420;
constexpr Vec2 BELOW{12, 22};  // from the tip of the mouse pointer

}  // namespace

Tooltip::Tooltip() {
  set_floating();
  set_touch(Touch::IGNORE);
}

Tooltip* Tooltip::show(Control& about, std::string_view text, const Vec2& mouse) {
  auto tip = std::make_unique<Tooltip>();
  tip->text_ = text;
  Tooltip& added = about.add(std::move(tip));
  if (!added.in_tree()) return &added;
  const Vec2 room = added.surface()->size(), size = added.minimum_size();
  Vec2 corner = mouse + BELOW;
  // No room below puts it above the pointer: in a room of 600, mouse at 580 and height 30, 632 is
  // too far, so it goes to 544.
  if (corner.y + size.y > room.y) corner.y = mouse.y - size.y - 6;
  corner.x = std::min(corner.x, room.x - size.x);
  added.set_position(glm::max(glm::round(corner), Vec2(0.0)));
  return &added;
}

std::span<const std::string_view> Tooltip::kinds() const {
  static constexpr std::string_view KINDS[] = {"Tooltip"};
  return KINDS;
}

TextLayout Tooltip::lines(double width) const {
  return {shape(look(Look::FONT), text_),
          {.size = look(Look::FONT_SIZE), .width = width, .wrap = Wrap::WORDS_FIRST}};
}

double Tooltip::content_width() const {
  // Rounded up, so that drawing at this width has no less room than was measured.
  return std::ceil(lines(MOST_WIDTH).size().x) + look(Look::BOX).margins.sum().x;
}

double Tooltip::content_height(double width) const {
  const Sides margins = look(Look::BOX).margins;
  return lines(width - margins.sum().x).size().y + margins.sum().y;
}

void Tooltip::draw(Canvas& canvas) {
  const BoxStyle& box = look(Look::BOX);
  canvas.box(bounds(), box);
  canvas.text(box.margins.corner(), lines(size().x - box.margins.sum().x), {look(Look::TEXT)});
}

}  // namespace tess
