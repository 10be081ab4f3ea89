#pragma once

// The round stick under the player's thumb, over the 3D view. It takes its finger before
// the controls get it, so others can press buttons meanwhile. Without a touch screen the
// mouse moves it too.

#include <functional>
#include <optional>

#include "engine/ui/control.hpp"

namespace tess {

class Stick : public Control {
 public:
  Stick();

  // x right, y forward; at most 1 long. A push that was over before anybody looked still counts once.
  virtual Vec2 value() const { return pushed_ ? last_push_ : Vec2(0.0); }
  void reset();  // lets go of it

  std::function<bool()> can_begin;  // may a press start? Without it always

 protected:
  static constexpr int MOUSE = -1;  // beside the fingers' own numbers

  // In its own coordinates. True: the pointer is held from now on, and its moves and its
  // end are the stick's.
  virtual bool press(int pointer, const Vec2& point);
  virtual void move(int pointer, const Vec2& point);
  virtual void lift(int pointer);
  virtual bool holds(int pointer) const { return pointer_ == pointer; }
  virtual void let_go();  // of all pointers

  void draw(Canvas& canvas) override;

 private:
  void set_value(const Vec2& value);
  void shown() override;
  void raw_input(InputEvent& event) override;
  bool take(const InputEvent& event, int pointer);

  Vec2 value_{0, 0}, last_push_{0, 0};
  Hold pushed_;
  std::optional<int> pointer_;  // that holds it
};

}  // namespace tess
