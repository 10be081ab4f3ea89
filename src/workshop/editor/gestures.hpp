#pragma once

// Mouse, fingers and keys on the picture: the handles of the selected part, turning and
// zooming the view, taps.

#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/scene/input.hpp"
#include "workshop/editor/form.hpp"
#include "workshop/planning/snap.hpp"

namespace tess {

class Workshop;

class Gestures {
 public:
  explicit Gestures(Workshop& workshop) : editor_(workshop) {}

  bool take_early(InputEvent& event);  // what goes on over controls, too
  void take(InputEvent& event);        // what no control has used

  bool dragging() const { return pointer_ != NOBODY; }  // a handle
  bool hand_down() const { return !held_.empty(); }     // a button or finger, on whatever
  void finish_drag();
  void forget_pointers();
  void forget_guide();
  void focus_lost();

 private:
  static constexpr int NOBODY = -1, MOUSE = -2;

  void count_hands(const InputEvent& event);
  bool drag_handle(const InputEvent& event);
  bool begin_drag(const InputEvent& event);
  Component held_part() const;  // none when it is gone, or another one was chosen meanwhile
  void drag_to(const Vec2& at);
  void turn(const Component& component, double degrees);
  void move(const Component& component, double meters);
  double snapped(double raw);
  void settle_plate(const Component& component);  // on the armour that it was dropped at
  void take_keys(InputEvent& event);
  void take_finger(InputEvent& event);
  void take_mouse(InputEvent& event);

  Workshop& editor_;
  std::set<int> held_;  // fingers and mouse buttons that are down

  // ---- A handle that is held
  int pointer_ = NOBODY;  // its finger
  Dict part_;             // its record
  int axis_ = 0;
  Vec2 start_{0.0}, vector_{0.0};  // on the screen; of one metre along the axis
  Vec3 point_{0.0};
  double angle_ = 0;
  std::vector<Snap::Target> targets_;
  double radius_ = 0.08;  // m, that targets catch from
  int lock_ = -1;         // the target it is held by

  // ---- The view
  std::map<int, Vec2> fingers_;
  int tap_finger_ = NOBODY;
  MouseButton orbit_ = MouseButton::NONE;
  bool mouse_tap_ = false;
  Vec2 pressed_{0.0};  // where what may become a tap began
};

}  // namespace tess
