#pragma once

// Turns what the window system reports into the tree's input events and notices.

#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/scene/input.hpp"

union SDL_Event;

namespace tess {

class SceneTree;
class Window;

class Events {
 public:
  Events(SceneTree& tree, Window& window);

  // Everything that has arrived since the last call; false once the window was asked to close.
  bool pump();

 private:
  void take(const SDL_Event& event);
  void take_window_event(int event);
  void take_finger(const SDL_Event& event);
  void take_text(const char* text, int caret, bool composing);
  InputEvent event_of(InputEvent::Kind kind) const;  // with the modifiers of its moment
  Vec2 units(double x, double y) const;
  void tell_resized();

  SceneTree& tree_;
  Window& window_;
  bool open_ = true;
  bool mouse_is_finger_ = false;  // what its left button does comes as touches alone
  int modifiers_ = 0;             // since the last key
  Rect view_;
  Vec2 pixels_{0.0};
  std::vector<std::int64_t> fingers_;  // the system's numbers by index; FREE where one was lifted
};

}  // namespace tess
