/*
 * Builds input events and keeps track of what is held down. HeldInput::take() feeds key events
 * into one Hold a key, which compares the tree's round counter with the round of the press. That
 * needs a current SceneTree.
 */
#include "engine/scene/input.hpp"

#include "engine/scene/tree.hpp"

namespace tess {

InputEvent key_event(KeyCode key, bool pressed) {
  InputEvent event;
  event.kind = InputEvent::KEY;
  // Both are set, as if the layout matched the positions.
  event.key = event.position = key;
  event.pressed = pressed;
  return event;
}

InputEvent text_event(std::string_view text) {
  InputEvent event;
  event.kind = InputEvent::TEXT;
  event.text = text;
  return event;
}

InputEvent mouse_event(const Vec2& at, MouseButton button, bool pressed) {
  InputEvent event;
  event.kind = InputEvent::MOUSE_BUTTON;
  event.at = at;
  event.button = button;
  event.pressed = pressed;
  return event;
}

InputEvent motion_event(const Vec2& at, const Vec2& moved) {
  InputEvent event;
  event.kind = InputEvent::MOUSE_MOTION;
  event.at = at;
  event.moved = moved;
  return event;
}

InputEvent wheel_event(const Vec2& at, double notches) {
  InputEvent event;
  event.kind = InputEvent::WHEEL;
  event.at = at;
  event.wheel = {0, notches};
  return event;
}

InputEvent touch_event(InputEvent::Kind kind, int finger, const Vec2& at, const Vec2& moved) {
  InputEvent event;
  event.kind = kind;
  event.finger = finger;
  event.at = at;
  event.moved = moved;
  return event;
}

Hold& Hold::operator=(bool down) {
  // Only the change from up to down counts, so repeats do not renew the round.
  if (down && !down_) round_ = SceneTree::current()->rounds();
  down_ = down;
  return *this;
}

Hold::operator bool() const {
  // A key pressed and released in round 7 still reads as held until round 8 begins.
  return down_ || round_ == SceneTree::current()->rounds();
}

void HeldInput::take(const InputEvent& event) {
  if (event.kind == InputEvent::KEY) keys_[std::size_t(event.position)] = event.pressed;
  if (event.kind == InputEvent::MOUSE_BUTTON) buttons_[std::size_t(event.button)] = event.pressed;
  if (event.is_mouse()) pointer_ = event.at;
}

void HeldInput::release_all() {
  // Fresh Holds also forget a press from this round, which assigning false would not. The pointer
  // keeps its place.
  keys_ = {};
  buttons_.reset();
}

}  // namespace tess
