/*
 * Joins two sources of a press, a finger caught among the raw events and the button's own press by
 * mouse or key, into one pair of signals. While a finger holds the button, the ordinary press is
 * ignored. Both sources end in the same setter, which emits only when the state changes.
 */
#include "ui/kit/touch_action.hpp"

#include "engine/core/run_facts.hpp"

namespace tess {

namespace {

constexpr Color GLOW{1.16, 1.1, 0.92};  // under a finger

}  // namespace

TouchAction::TouchAction(std::string_view text) : Button(text) {
  set_minimum_size({100, 44});
  set_ellipsis(true);
  went_down.connect(this, &TouchAction::use_plain_press, true);
  went_up.connect(this, &TouchAction::use_plain_press, false);
}

void TouchAction::raw_input(InputEvent& event) {
  if (!event.is_touch()) return;
  // covers() is asked only when the finger comes down, so it may slide off the button and still
  // hold it until it lifts.
  if (finger_ == event.finger) {
    event.handled = true;
    if (event.kind == InputEvent::TOUCH_UP) reset();
    return;
  }
  const bool takes = event.kind == InputEvent::TOUCH_DOWN && !finger_ && visible_in_tree() && !disabled() &&
                     covers(event.at) && (!can_begin || can_begin());
  if (!takes) return;
  event.handled = true;
  hold(event.finger);
}

void TouchAction::hold(int finger) {
  finger_ = finger;
  show_pressed(true);
  set_tint(GLOW);
  set_pushed(true);
}

void TouchAction::reset() {
  // Without a finger nothing is undone, so a press by mouse or key goes on.
  if (!finger_) return;
  finger_.reset();
  show_pressed(false);
  set_tint({1, 1, 1});
  set_pushed(false);
}

void TouchAction::shown() {
  if (!visible_in_tree()) reset();
}

// Fingers that it did not take above mean nothing to it.
bool TouchAction::pointer(const Pointer& event) {
  return !event.is_finger() && Button::pointer(event);
}

// Mouse and keys, where there are any.
void TouchAction::use_plain_press(bool down) {
  if (!finger_ && !RunFacts::has("mobile")) set_pushed(down);
}

void TouchAction::set_pushed(bool pushed_now) {
  // The new state is stored before the signal goes out, so a handler that leads back here already
  // finds it changed.
  if (std::exchange(pushed_, pushed_now) == pushed_now) return;
  (pushed_now ? pushed : released).emit();
}

}  // namespace tess
