#pragma once

// What players do with keys, mouse and fingers, and what is held down right now.
//
// An event passes three stages until somebody sets `handled`: the nodes' raw_input,
// topmost first; the controls; the nodes' late_input, topmost first.

#include <array>
#include <bitset>
#include <string>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

// Keys by their usage numbers in the USB tables, which name positions on the board.
// clang-format off
enum class KeyCode : std::uint16_t {
  NONE = 0,
  A = 4, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
  DIGIT_1, DIGIT_2, DIGIT_3, DIGIT_4, DIGIT_5, DIGIT_6, DIGIT_7, DIGIT_8, DIGIT_9, DIGIT_0,
  ENTER, ESCAPE, BACKSPACE, TAB, SPACE, MINUS, EQUALS, LEFT_BRACKET, RIGHT_BRACKET, BACKSLASH,
  SEMICOLON = 51, QUOTE, GRAVE, COMMA, PERIOD, SLASH, CAPS_LOCK,
  F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
  PRINT_SCREEN, SCROLL_LOCK, PAUSE, INSERT, HOME, PAGE_UP, DELETE, END, PAGE_DOWN,
  RIGHT, LEFT, DOWN, UP,
  NUM_LOCK, KEYPAD_DIVIDE, KEYPAD_MULTIPLY, KEYPAD_MINUS, KEYPAD_PLUS, KEYPAD_ENTER,
  KEYPAD_1, KEYPAD_2, KEYPAD_3, KEYPAD_4, KEYPAD_5, KEYPAD_6, KEYPAD_7, KEYPAD_8, KEYPAD_9, KEYPAD_0,
  KEYPAD_PERIOD,
  MENU = 101,
  LEFT_CTRL = 224, LEFT_SHIFT, LEFT_ALT, LEFT_META, RIGHT_CTRL, RIGHT_SHIFT, RIGHT_ALT, RIGHT_META,
  LAST = 511
};
// clang-format on

enum class MouseButton : std::uint8_t { NONE, LEFT, MIDDLE, RIGHT, BACK, FORWARD };

struct InputEvent {
  enum Kind : std::uint8_t {
    KEY,
    TEXT,       // typed characters, after layout and input method
    COMPOSING,  // what an input method shows before it is accepted
    MOUSE_BUTTON,
    MOUSE_MOTION,
    WHEEL,
    TOUCH_DOWN,
    TOUCH_UP,
    TOUCH_DRAG
  };

  Kind kind = KEY;
  bool handled = false;
  bool emulated = false;   // a mouse event made from a touch, so that one contact counts once
  bool pressed = false;    // KEY, MOUSE_BUTTON: down or up
  bool repeat = false;     // KEY: held down long enough to repeat
  bool cancelled = false;  // TOUCH_UP: the system took the finger away
  bool ctrl = false, shift = false, alt = false, meta = false;
  MouseButton button = MouseButton::NONE;
  std::uint8_t clicks = 1;           // MOUSE_BUTTON: 2 for a double click
  int finger = -1;                   // TOUCH_…: its index, 0 for the first
  KeyCode key = KeyCode::NONE;       // KEY: by what is printed on it
  KeyCode position = KeyCode::NONE;  // KEY: by where it is, whatever the layout
  Vec2 at{0.0};                      // pointer events: in UI units of the window
  Vec2 moved{0.0};                   // MOUSE_MOTION, TOUCH_DRAG: since the last one
  Vec2 wheel{0.0};                   // WHEEL: notches; up and right are positive
  std::string text;                  // TEXT, COMPOSING: UTF-8
  int caret = 0;                     // COMPOSING: in characters

  bool is_touch() const { return kind >= TOUCH_DOWN; }
  bool is_mouse() const { return kind == MOUSE_BUTTON || kind == MOUSE_MOTION || kind == WHEEL; }
  bool is_pointer() const { return is_touch() || is_mouse(); }
  bool struck(KeyCode which) const { return kind == KEY && pressed && !repeat && key == which; }
  bool clicked(MouseButton which = MouseButton::LEFT) const {
    return kind == MOUSE_BUTTON && pressed && button == which;
  }
};

// ---- Short ways to write one

InputEvent key_event(KeyCode key, bool pressed = true);
InputEvent text_event(std::string_view text);
InputEvent mouse_event(const Vec2& at, MouseButton button, bool pressed);
InputEvent motion_event(const Vec2& at, const Vec2& moved);
InputEvent wheel_event(const Vec2& at, double notches);
InputEvent touch_event(InputEvent::Kind kind, int finger, const Vec2& at, const Vec2& moved = {});

// Something that is held down, for who looks once a step or a frame. He also sees a press that was
// over before he looked.
class Hold {
 public:
  Hold& operator=(bool down);
  operator bool() const;

 private:
  bool down_ = false;
  std::uint64_t round_ = 0;  // of the tree, in which it was pressed
};

// What is held down. Loses everything when the window loses the focus.
class HeldInput {
 public:
  bool held(KeyCode position) const { return keys_[std::size_t(position)]; }
  bool held(MouseButton button) const { return buttons_[std::size_t(button)]; }
  bool shift() const { return held(KeyCode::LEFT_SHIFT) || held(KeyCode::RIGHT_SHIFT); }
  const Vec2& pointer() const { return pointer_; }  // where the mouse was last

  void take(const InputEvent& event);
  void release_all();

 private:
  std::array<Hold, 512> keys_;
  std::bitset<8> buttons_;
  Vec2 pointer_{0.0};
};

}  // namespace tess
