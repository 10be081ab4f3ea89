#pragma once

// The window's surface: hands keys, mouse and fingers to the controls, and shows them
// over the 3D scene.
//
//   Interface interface(tree, window);   // plugs itself into the tree's frame, follows the window's size
//
// A press belongs to the control that took it until it ends, wherever the pointer
// goes. Each contact counts once: the mouse events made from touches are left alone.

#include <vector>

#include "engine/ui/surface.hpp"

namespace tess {

class SceneTree;
class Tooltip;
class Window;

class Interface : public ControlSurface {
 public:
  Interface(SceneTree& tree, Window& window);
  ~Interface() override;

  Control* focused() const { return focused_.get(); }
  void set_focused(Control* control);                // null: nobody
  bool focus_shown() const { return focus_shown_; }  // by a border; not while the player points and clicks
  void step_focus(bool forward);                     // as the Tab key does
  void move_focus(const Vec2& direction);            // to the nearest one that way
  Control* hovered() const { return hovered_.get(); }

  Interface* interface() override { return this; }
  Window& window() { return window_; }

 private:
  friend class Control;

  // One finger or mouse button that is down and was not left to others.
  struct Press {
    int finger;
    MouseButton button;
    Handle<Control> taker;                   // none: it only went no further
    std::vector<Handle<Control>> scrollers;  // may take over when the finger moves
    Vec2 start;

    Pointer pointer() const;
  };

  void take(InputEvent& event);
  void take_key(InputEvent& event);
  void press(InputEvent& event, const Pointer& pointer);
  void drag(InputEvent& event, const Pointer& pointer);
  void lift(InputEvent& event, const Pointer& pointer);
  void wheel(InputEvent& event, const Pointer& pointer);
  bool mouse_is_held() const;
  void hover(const Vec2& at);
  void set_hovered(Control* control);
  void focus_by_press(Control* control);
  void show_focus(bool shown);

  bool send(Control& control, Pointer pointer, Pointer::Kind kind);
  Control* offer(Control* control, const Pointer& pointer, bool& stopped);
  Press* find_press(int finger, MouseButton button);
  void release(Control& control);  // its presses end without meaning anything
  void forget(Control& control);   // it also gives up the focus and the pointer
  Control* modal() const;
  std::vector<Control*> focusable() const;

  class Ears;  // hears the notices
  void release_all();
  void arrange_all();
  void show();
  void rest(double seconds);
  void hide_tooltip();

  SceneTree& tree_;
  Window& window_;
  Connection frames_;
  Handle<Node> ears_;
  std::vector<Press> presses_;
  Handle<Control> focused_, hovered_;
  bool focus_shown_ = true;
  bool mouse_used_ = false;  // rather than fingers
  Vec2 mouse_{0, 0};
  double rested_ = 0;  // seconds since the mouse last did something
  Handle<Tooltip> tooltip_;
};

}  // namespace tess
