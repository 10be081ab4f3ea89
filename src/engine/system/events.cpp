/*
 * Drains SDL's queue and translates it for the scene tree. Keys, text, mouse and fingers are sent
 * as input and arrive at the start of the tree's next frame, while notices go to the nodes at
 * once, so a notice can overtake input from the same pump. Positions are converted to the units of
 * the window's view on the way. Between events it remembers the modifiers of the last key, which
 * finger holds which index, and the size last reported.
 */
#include "engine/system/events.hpp"

#include <SDL.h>

#include <algorithm>

#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"

namespace tess {

namespace {

constexpr std::int64_t FREE = -1;

KeyCode position(SDL_Scancode code) {
  // The cast relies on KeyCode having the same numbers as SDL's scancodes up to the right GUI key.
  return code <= SDL_SCANCODE_RGUI ? KeyCode(code) : KeyCode::NONE;
}

// What is printed on the key, for letters, digits and signs of Latin boards; on
// others the key counts by where it is.
KeyCode printed(const SDL_Keysym& key) {
  const SDL_Keycode code = key.sym;
  // Both alphabets run without gaps, so the distance from A carries over: C is A + 2 in either.
  if (code >= SDLK_a && code <= SDLK_z) return KeyCode(int(KeyCode::A) + code - SDLK_a);
  if (code == SDLK_0) return KeyCode::DIGIT_0;
  if (code >= SDLK_1 && code <= SDLK_9) return KeyCode(int(KeyCode::DIGIT_1) + code - SDLK_1);
  switch (code) {
    case SDLK_MINUS:
      return KeyCode::MINUS;
    case SDLK_EQUALS:
      return KeyCode::EQUALS;
    case SDLK_LEFTBRACKET:
      return KeyCode::LEFT_BRACKET;
    case SDLK_RIGHTBRACKET:
      return KeyCode::RIGHT_BRACKET;
    case SDLK_BACKSLASH:
      return KeyCode::BACKSLASH;
    case SDLK_SEMICOLON:
      return KeyCode::SEMICOLON;
    case SDLK_QUOTE:
      return KeyCode::QUOTE;
    case SDLK_BACKQUOTE:
      return KeyCode::GRAVE;
    case SDLK_COMMA:
      return KeyCode::COMMA;
    case SDLK_PERIOD:
      return KeyCode::PERIOD;
    case SDLK_SLASH:
      return KeyCode::SLASH;
    default:
      // Keys that print no sign, such as Enter or the arrows, end here as well.
      return position(key.scancode);
  }
}

MouseButton button(int number) {
  switch (number) {
    case SDL_BUTTON_LEFT:
      return MouseButton::LEFT;
    case SDL_BUTTON_MIDDLE:
      return MouseButton::MIDDLE;
    case SDL_BUTTON_RIGHT:
      return MouseButton::RIGHT;
    case SDL_BUTTON_X1:
      return MouseButton::BACK;
    case SDL_BUTTON_X2:
      return MouseButton::FORWARD;
    default:
      return MouseButton::NONE;
  }
}

}  // namespace

Events::Events(SceneTree& tree, Window& window)
    : tree_(tree), window_(window), view_(window.view()), pixels_(window.size()) {
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // the tree decides which finger is also a mouse
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");  // refused where a phone is played with the mouse
  // Read back because FakePhone sets this hint with override priority, which the line above cannot
  // change. It has to do so before this constructor runs, or the mouse would count both as mouse
  // and as finger.
  mouse_is_finger_ = SDL_GetHintBoolean(SDL_HINT_MOUSE_TOUCH_EVENTS, SDL_FALSE);
  // Makes Android's back button arrive as a key, which take() turns into a notice, instead of
  // leaving the app.
  SDL_SetHint(SDL_HINT_ANDROID_TRAP_BACK_BUTTON, "1");
  // Long compositions then come whole as SDL_TEXTEDITING_EXT instead of in the short fixed buffer
  // of the plain event.
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
}

bool Events::pump() {
  SDL_Event event;
  while (SDL_PollEvent(&event)) take(event);
  // Compared once the queue is empty, so a burst of size changes gives a single notice.
  tell_resized();
  // Nothing sets it back, so after a request to close every later call returns false too.
  return open_;
}

void Events::tell_resized() {
  const Rect view = window_.view();
  const Vec2 pixels = window_.size();
  if (view == view_ && pixels == pixels_) return;
  view_ = view;
  pixels_ = pixels;
  tree_.notify(Notice::RESIZED);
}

void Events::take(const SDL_Event& event) {
  switch (event.type) {
    case SDL_WINDOWEVENT:
      return take_window_event(event.window.event);
    case SDL_QUIT:
      open_ = false;
      return tree_.notify(Notice::CLOSE);
    case SDL_APP_WILLENTERBACKGROUND:
      return tree_.notify(Notice::APP_PAUSED);
    case SDL_APP_DIDENTERFOREGROUND:
      return tree_.notify(Notice::APP_RESUMED);
    case SDL_APP_LOWMEMORY:
      return tree_.notify(Notice::LOW_MEMORY);

    case SDL_KEYDOWN:
    case SDL_KEYUP: {
      // Stored before event_of() reads it, so that a modifier key's own event already reflects its
      // press or release.
      modifiers_ = event.key.keysym.mod;
      if (event.key.keysym.scancode == SDL_SCANCODE_AC_BACK) {
        // Back counts on release; the press is swallowed, and neither reaches the tree as a key.
        if (event.type == SDL_KEYUP) tree_.notify(Notice::BACK);
        return;
      }
      InputEvent key = event_of(InputEvent::KEY);
      key.pressed = event.type == SDL_KEYDOWN;
      key.repeat = event.key.repeat != 0;
      key.key = printed(event.key.keysym);
      key.position = position(event.key.keysym.scancode);
      return tree_.send(key);
    }
    case SDL_TEXTINPUT:
      return take_text(event.text.text, 0, false);
    case SDL_TEXTEDITING:
      return take_text(event.edit.text, event.edit.start, true);
    case SDL_TEXTEDITING_EXT:
      take_text(event.editExt.text, event.editExt.start, true);
      // SDL leaves this text to the receiver to free, which must wait until take_text() has used
      // it.
      return SDL_free(event.editExt.text);

    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      // SDL reports the left button as a finger as well in this case; sending both would count it
      // twice.
      if (mouse_is_finger_) return;
      InputEvent click = event_of(InputEvent::MOUSE_BUTTON);
      click.pressed = event.type == SDL_MOUSEBUTTONDOWN;
      click.button = button(event.button.button);
      click.clicks = event.button.clicks;
      click.at = units(event.button.x, event.button.y);
      if (click.button != MouseButton::NONE) tree_.send(click);
      return;
    }
    case SDL_MOUSEMOTION: {
      if (mouse_is_finger_) return;
      InputEvent motion = event_of(InputEvent::MOUSE_MOTION);
      motion.at = units(event.motion.x, event.motion.y);
      // units() only scales and adds no offset, so it serves for distances as well as for
      // positions.
      motion.moved = units(event.motion.xrel, event.motion.yrel);
      return tree_.send(motion);
    }
    case SDL_MOUSEWHEEL: {
      InputEvent wheel = event_of(InputEvent::WHEEL);
      wheel.at = units(event.wheel.mouseX, event.wheel.mouseY);
      wheel.wheel = {event.wheel.preciseX, event.wheel.preciseY};
      return tree_.send(wheel);
    }
    case SDL_FINGERDOWN:
    case SDL_FINGERUP:
    case SDL_FINGERMOTION:
      return take_finger(event);
    default:
      return;
  }
}

// Only keys say which modifiers were held; the system itself knows but what is held by now.
InputEvent Events::event_of(InputEvent::Kind kind) const {
  InputEvent event;
  event.kind = kind;
  event.ctrl = modifiers_ & KMOD_CTRL;
  event.shift = modifiers_ & KMOD_SHIFT;
  event.alt = modifiers_ & KMOD_ALT;
  event.meta = modifiers_ & KMOD_GUI;
  return event;
}

void Events::take_window_event(int event) {
  if (event == SDL_WINDOWEVENT_FOCUS_GAINED) tree_.notify(Notice::FOCUS_GAINED);
  if (event == SDL_WINDOWEVENT_FOCUS_LOST) tree_.notify(Notice::FOCUS_LOST);
  // Zero differs from the size of any real window, so tell_resized() sends RESIZED at the end of
  // this pump.
  if (event == SDL_WINDOWEVENT_EXPOSED) pixels_ = Vec2(0.0);  // all is to be shown anew, as in another size
}

void Events::take_text(const char* text, int caret, bool composing) {
  InputEvent typed = event_of(composing ? InputEvent::COMPOSING : InputEvent::TEXT);
  typed.text = text;
  typed.caret = caret;
  tree_.send(typed);
}

// Gives SDL's finger ids small indices that hold while the finger is down. If ids 71 and 72 go
// down they get 0 and 1; once 71 is lifted, the next new finger gets 0 and 72 keeps 1.
void Events::take_finger(const SDL_Event& event) {
  const SDL_TouchFingerEvent& touch = event.tfinger;
  const bool down = event.type == SDL_FINGERDOWN;
  auto finger = std::find(fingers_.begin(), fingers_.end(), touch.fingerId);
  if (finger == fingers_.end()) {
    // A drag or release without a known press has no index and is dropped.
    if (!down) return;
    finger = std::find(fingers_.begin(), fingers_.end(), FREE);
    // Inserting may move the vector's memory, so the iterator it returns replaces the old one.
    if (finger == fingers_.end()) finger = fingers_.insert(finger, FREE);
    *finger = touch.fingerId;
  }
  const Vec2 size = window_.view().size();  // the system counts in shares of the window
  InputEvent contact = event_of(down                         ? InputEvent::TOUCH_DOWN
                                : event.type == SDL_FINGERUP ? InputEvent::TOUCH_UP
                                                             : InputEvent::TOUCH_DRAG);
  contact.finger = int(finger - fingers_.begin());
  contact.at = Vec2(touch.x, touch.y) * size;
  contact.moved = Vec2(touch.dx, touch.dy) * size;
  // The slot is emptied, not erased, or the indices of the fingers after it would shift.
  if (event.type == SDL_FINGERUP) *finger = FREE;
  tree_.send(contact);
}

// The system counts in points of the window, of which dense screens show several pixels each.
Vec2 Events::units(double x, double y) const {
  // Without a window handle the size stays 1 by 1, and the lower bound of 1 below keeps the
  // division from meeting zero. With a window 800 wide and a view 1600 wide, x = 400 becomes 800.
  int width = 1, height = 1;
  if (window_.handle()) SDL_GetWindowSize(window_.handle(), &width, &height);
  return Vec2(x, y) / Vec2(std::max(1, width), std::max(1, height)) * window_.view().size();
}

}  // namespace tess
