#pragma once

#include "engine/scene/input.hpp"

namespace tess {

// One event of the mouse or of a finger, in the coordinates of the control that gets it.
struct Pointer {
  enum Kind : std::uint8_t {
    DOWN,
    DRAG,       // while pressed on this control
    UP,         // on it or elsewhere: ask the control whether it covers the place
    CANCELLED,  // the press ends without meaning anything
    HOVER,      // the mouse, with nothing pressed
    WHEEL
  };

  Kind kind = HOVER;
  int finger = -1;  // −1: the mouse
  Vec2 at{0, 0};
  Vec2 moved{0, 0};  // since the last one
  Vec2 wheel{0, 0};  // notches; up and right are positive
  MouseButton button = MouseButton::LEFT;
  int clicks = 1;
  bool ctrl = false, shift = false;

  bool is_finger() const { return finger >= 0; }
  bool main() const { return button == MouseButton::LEFT; }  // a finger or the left button
};

}  // namespace tess
