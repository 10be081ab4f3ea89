#pragma once

// The window's surface: hands keys, mouse and fingers to the controls, and shows them
// over the 3D scene.
//
//   Interface interface(tree, window);   // plugs itself into the tree's frame, follows the window's size
//
// A press belongs to the control that took it until it ends, wherever the pointer
// goes. Each contact counts once: the mouse events made from touches are left alone.
//
// Keys reach what the mouse reaches. A layer that opens takes the focus from whatever
// lies below it; when it goes, those get back the focus that they had.

#include <optional>
#include <typeindex>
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
  void set_focused(Control* control);      // null: nobody. Under another layer it waits until that goes
  bool focus_shown() const;                // by a border; not while the player points and clicks
  void enter(Control& group);              // its first control, if the player uses keys; else nobody
  void step_focus(bool forward);           // as the Tab key does
  void move_focus(const Vec2& direction);  // to the nearest one that way
  void refocus();  // something has opened or closed. Happens by itself once a frame and before a key
  Control* hovered() const { return hovered_.get(); }
  // Fingers are broader than some controls: beside one, where nothing else is pressed, they mean that one.
  Vec2 meant(const Vec2& finger) const;  // where in it; the same place when there is none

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
    Vec2 start, aside;                       // how far beside what it means

    Pointer pointer() const;
    Pointer corrected(Pointer pointer) const;
  };

  void take(InputEvent& event);
  void take_key(InputEvent& event);
  void press(InputEvent& event, Pointer pointer);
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

  Node& page_of(const Control& control) const;
  std::vector<Handle<Node>> open_pages() const;
  bool blocks(const Control& top) const;
  bool in_reach(const Control& control) const;
  void hand_focus(Control* control);
  void lose_focus();
  void find_lost();
  Control* modal() const { return pages_.empty() ? nullptr : dynamic_cast<Control*>(pages_.back().get()); }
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
  std::optional<bool> focus_shown_;  // none: the player has done nothing yet

  // A page is what has one focus for itself: a modal control, a layer, or all that
  // stands in no layer.
  std::vector<Handle<Node>> pages_;  // that keys can reach; none while they play
  struct Kept {
    Handle<Node> page;
    Handle<Control> focus;
  };
  std::vector<Kept> kept_;  // of each page, the latest at the end
  // A control that was rebuilt while it had the focus gets it again.
  struct Lost {
    std::type_index kind;
    std::string words;
    Vec2 at;
  };
  std::optional<Lost> lost_;

  bool mouse_used_ = false;  // rather than fingers
  Vec2 mouse_{0, 0};
  double rested_ = 0;  // seconds since the mouse last did something
  Handle<Tooltip> tooltip_;
};

}  // namespace tess
