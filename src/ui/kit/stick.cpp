/*
 * Turns the moves of one finger, or of the mouse, into a push and draws the cap where that push
 * puts it. Raw events are sorted by pointer: a press inside the stick claims it, and later events
 * count only if they come from the pointer that holds it. Each new value is stored in one place,
 * which also remembers the last push, so that a short one can be read after its release.
 */
#include "ui/kit/stick.hpp"

#include "engine/core/run_facts.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

constexpr double REACH = 0.36;  // from the middle to a full push, in shares of the size
// A share of the full push, not of the size: on a stick of 132 units it covers 0.13 × 0.36 × 132,
// about 6 units around the middle.
constexpr double DEAD_ZONE = 0.13;

constexpr Color DISC = rgb(0x14191d), RIM = rgb(0x9aa4a5), REST = rgb(0xc3c8c4);

bool is_press(const InputEvent& event) {
  return event.kind == InputEvent::TOUCH_DOWN || event.clicked();
}

}  // namespace

Stick::Stick() {
  set_minimum_size({132, 132});
}

// ---- Pointers

void Stick::raw_input(InputEvent& event) {
  if (!visible_in_tree()) return;
  if (event.is_touch()) {
    event.handled = take(event, event.finger);
    return;
  }
  const bool left_button = event.kind == InputEvent::MOUSE_MOTION ||
                           (event.kind == InputEvent::MOUSE_BUTTON && event.button == MouseButton::LEFT);
  // The result is dropped here, so a mouse event is not marked as handled, unlike a finger's.
  if (left_button && !event.emulated && !RunFacts::has("mobile")) take(event, MOUSE);
}

bool Stick::take(const InputEvent& event, int pointer) {
  const Vec2 point = from_screen(event.at);
  if (is_press(event)) return covers(event.at) && (!can_begin || can_begin()) && press(pointer, point);
  if (!holds(pointer)) return false;
  // Whatever is neither a press nor a motion ends the hold, even far outside the stick.
  if (event.kind == InputEvent::TOUCH_DRAG || event.kind == InputEvent::MOUSE_MOTION)
    move(pointer, point);
  else
    lift(pointer);
  return true;
}

void Stick::shown() {
  if (!visible_in_tree()) reset();
}

void Stick::reset() {
  let_go();
  set_value({0, 0});
  // Comes after set_value() and wipes what it left, so a push that nobody has read yet is lost
  // here, while lift() keeps it.
  pushed_ = Hold();
}

// ---- One pointer moves the cap; a finger takes it from the mouse

bool Stick::press(int pointer, const Vec2& point) {
  if (pointer_ && pointer_ != MOUSE) return false;
  pointer_ = pointer;
  move(pointer, point);
  return true;
}

void Stick::move(int, const Vec2& point) {
  // On a stick of 132 the middle is (66, 66) and a full push is 47.52 units long. The point (66,
  // 18.48) gives (0, -1), which becomes the value (0, 1), forward. Longer pushes are cut to length
  // 1 and keep their direction.
  Vec2 push = (point - size() * 0.5) / (size() * REACH);
  push /= std::max(1.0, length(push));
  set_value(length(push) > DEAD_ZONE ? Vec2(push.x, -push.y) : Vec2(0, 0));
}

void Stick::lift(int) {
  let_go();
  set_value({0, 0});
}

void Stick::let_go() {
  pointer_.reset();
}

void Stick::set_value(const Vec2& value) {
  value_ = value;
  pushed_ = value != Vec2(0.0);
  // Not overwritten on the way back to rest, since value() may still have to report it.
  if (value != Vec2(0.0)) last_push_ = value;
  redraw();
}

// ---- Look

void Stick::draw(Canvas& canvas) {
  const Vec2 middle = size() * 0.5;
  const double radius = 0.46 * std::min(size().x, size().y);
  canvas.circle(middle, radius, DISC.with_alpha(0.55));
  canvas.ring(middle, radius, RIM.with_alpha(0.6), 1.5);
  canvas.ring(middle, radius * 0.55, RIM.with_alpha(0.28));
  for (const Vec2& way : {Vec2(0, -1), Vec2(1, 0), Vec2(0, 1), Vec2(-1, 0)})
    canvas.line(middle + way * (radius * 0.75), middle + way * (radius * 0.88), RIM.with_alpha(0.7), 1.5);

  const bool pushed = value_ != Vec2(0, 0);
  // At a full push the cap's edge reaches 0.64 + 0.33 = 0.97 of the radius, so it stays on the
  // disc.
  const Vec2 cap = middle + Vec2(value_.x, -value_.y) * (radius * 0.64);
  canvas.circle(cap, radius * 0.33, DISC.with_alpha(0.9));
  canvas.circle(cap, radius * 0.275, pushed ? UI::ACCENT : REST);
}

}  // namespace tess
