/*
 * Turns presses, drags and keys into a value between two limits. Input passes through change(),
 * which rounds, clamps and emits changed, between a grabbed and a released signal; set_value()
 * does none of this and stays silent. Handlers may destroy the slider, so code that goes on after
 * a signal checks a handle to itself first.
 */
#include "engine/ui/controls/slider.hpp"

#include <cmath>

#include "engine/ui/interface.hpp"

namespace tess {

namespace {

constexpr double FINGER_SLACK = 6;  // units along the line before a finger moves the handle and not the page

}  // namespace

Slider::Slider() {
  set_focus(Focus::ALL);
}

std::span<const std::string_view> Slider::kinds() const {
  static constexpr std::string_view KINDS[] = {"Slider"};
  return KINDS;
}

void Slider::set_range(double low, double high, double step) {
  // The value is left as it is, even outside the new range; draw() limits only the handle's place,
  // and change() clamps the next input.
  low_ = low;
  high_ = std::max(low, high);
  step_ = step;
  redraw();
}

void Slider::set_value(double value) {
  if (value_ == value) return;
  value_ = value;
  redraw();
}

void Slider::set_disabled(bool disabled) {
  if (disabled_ == disabled) return;
  disabled_ = disabled;
  redraw();
  if (disabled) release_focus();
}

Vec2 Slider::handle_size() const {
  const TextureRef& handle = look(Look::HANDLE);
  return handle ? Vec2(handle->width(), handle->height()) : Vec2(12, 22);
}

double Slider::content_width() const {
  return handle_size().x * 4;
}

double Slider::content_height(double) const {
  return handle_size().y;
}

void Slider::draw(Canvas& canvas) {
  const Vec2 handle = handle_size();
  // An empty range puts the handle at the start instead of dividing by zero.
  const double share = high_ > low_ ? clamp((value_ - low_) / (high_ - low_), 0, 1) : 0;
  const double x = (size().x - handle.x) * share, middle = size().y / 2;
  const BoxStyle& groove = look(Look::BOX);
  const bool lit = hovered() || held_;
  const double half = std::max(2.0, groove.margins.sum().y / 2);
  canvas.box({{0, middle - half}, {size().x, middle + half}}, groove);
  if (!disabled_)
    canvas.box({{0, middle - half}, {x + handle.x / 2, middle + half}},
               look(lit ? Look::FILLED_HOVERED : Look::FILLED));
  const TextureRef& image = disabled_ && look(Look::HANDLE_DISABLED) ? look(Look::HANDLE_DISABLED)
                            : lit && look(Look::HANDLE_HOVERED)      ? look(Look::HANDLE_HOVERED)
                                                                     : look(Look::HANDLE);
  canvas.picture(image, Rect::at({x, middle - handle.y / 2}, handle));
  if (shows_focus()) canvas.box(bounds().grown(2), look(Look::BOX_FOCUSED));
}

// ---- Moving

void Slider::move_to(double x) {
  // The reverse of draw(): the handle's middle travels the width less one handle. With 212 units
  // and a handle of 12, x = 106 gives (106 − 6) / 200, the half.
  const double width = size().x - handle_size().x;
  change(lerp(low_, high_, clamp((x - handle_size().x / 2) / std::max(width, 1.0), 0, 1)));
}

void Slider::change(double value) {
  // Steps count from low_, and the clamp comes after the rounding. From 0 to 10 by 4, 9 becomes 8,
  // while 10 rounds to 12 and is cut to 10, so the upper end can be reached off the grid.
  if (step_ > 0) value = low_ + std::round((value - low_) / step_) * step_;
  value = clamp(value, low_, high_);
  if (value == value_) return;
  value_ = value;
  redraw();
  changed.emit(value);
}

void Slider::let_go() {
  if (!held_) return;
  // Cleared before the signal, so a second call from a handler returns at once and released is
  // emitted once for a grab. Its argument tells whether the value differs from the one at the
  // grab.
  held_ = moving_ = held_by_key_ = false;
  redraw();
  released.emit(value_ != grabbed_value_);
}

bool Slider::pointer(const Pointer& event) {
  if (disabled_) return event.kind == Pointer::DOWN;
  const Handle<Slider> self = this;
  switch (event.kind) {
    case Pointer::DOWN:
      if (!event.main() || held_) return false;
      held_ = true;
      // A mouse moves the handle at once; a finger must first leave the slack or lift as a tap.
      moving_ = !event.is_finger();
      grabbed_value_ = value_;
      grabbed_at_ = event.at.x;
      redraw();
      grabbed.emit();
      if (self && moving_) move_to(event.at.x);
      return true;
    case Pointer::DRAG:
      moving_ = moving_ || std::abs(event.at.x - grabbed_at_) > FINGER_SLACK;
      if (moving_) move_to(event.at.x);
      return true;
    case Pointer::UP:
      if (!moving_) move_to(event.at.x);  // a tap
      if (self) let_go();
      return true;
    case Pointer::CANCELLED:
      let_go();
      return true;
    default:
      return false;
  }
}

bool Slider::key(InputEvent& event) {
  if (event.kind != InputEvent::KEY || !event.pressed || disabled_) return false;
  const double step = step_ > 0 ? step_ : (high_ - low_) / 20;
  double wanted = value_;
  if (event.key == KeyCode::LEFT)
    wanted -= step;
  else if (event.key == KeyCode::RIGHT)
    wanted += step;
  else if (event.key == KeyCode::HOME)
    wanted = low_;
  else if (event.key == KeyCode::END)
    wanted = high_;
  else
    return false;
  // Whoever waits for the end of a drag hears the same from the keys.
  const Handle<Slider> self = this;
  // While the pointer holds the handle, the key is swallowed and changes nothing.
  if (held_) return true;
  held_ = held_by_key_ = true;
  grabbed_value_ = value_;
  grabbed.emit();
  if (self) change(wanted);
  if (self) let_go();
  return true;
}

// A handler of a key may open something that takes the focus: the change ends all the same.
void Slider::focus_changed(bool focused) {
  // Only a grab by key ends here, a drag by pointer goes on without focus. The let_go() in key()
  // then finds held_ cleared and does nothing.
  if (!focused && held_by_key_) let_go();
}

}  // namespace tess
