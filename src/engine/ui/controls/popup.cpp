/*
 * Places a floating control on the surface, shows it and gives it the focus. Closing only hides
 * it; kind_shown reacts to being hidden, hands back the focus and emits closed, so every way of
 * disappearing passes through the same steps.
 */
#include "engine/ui/controls/popup.hpp"

#include "engine/ui/interface.hpp"

namespace tess {

Popup::Popup() {
  set_floating();
  set_focus(Focus::CLICK);
  set_visible(false);
}

// Text that wraps needs less height in a wide popup than in the narrowest one.
Vec2 Popup::needed(const Vec2& wanted) const {
  const double width = std::max(wanted.x, minimum_width());
  return {width, std::max(wanted.y, minimum_height(width))};
}

void Popup::open(const Rect& rect) {
  if (!surface()) return;
  const Vec2 room = surface()->size() - 2 * SCREEN_MARGIN;
  const Vec2 size = glm::round(glm::min(needed(rect.size()), room));
  // On a surface 800 wide the room is 784. A popup 300 wide asked for at x 600 moves to 492, which
  // leaves the margin of 8 on the right.
  const Vec2 corner = glm::clamp(glm::round(rect.low), Vec2(SCREEN_MARGIN), room + SCREEN_MARGIN - size);
  place({}, {corner.x, corner.y, corner.x + size.x, corner.y + size.y});
  // An open popup is only moved and resized; it does not grab the focus again.
  if (is_open()) return;
  set_visible(true);
  grab_focus();
}

void Popup::open_centered(const Vec2& size, std::optional<double> top) {
  if (!surface()) return;
  // The full size is needed before centring, since open would otherwise enlarge the popup from its
  // corner.
  const Vec2 whole = needed(size), middle = (surface()->size() - whole) * 0.5;
  open(Rect::at({middle.x, top.value_or(middle.y)}, whole));
}

void Popup::close() {
  if (is_open()) set_visible(false);
}

void Popup::kind_shown() {
  const Handle<Popup> self = this;
  Control::kind_shown();
  // This runs for showing as well as hiding; only the latter goes on, also when a parent was
  // hidden.
  if (!self || visible_in_tree()) return;
  // The focus returns before closed is emitted, so a handler can still move it elsewhere.
  if (Interface* interface = surface() ? surface()->interface() : nullptr) interface->refocus();
  if (self) closed.emit();
}

void Popup::kind_leaving() {
  close();
  Control::kind_leaving();
}

}  // namespace tess
