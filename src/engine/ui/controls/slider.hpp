#pragma once

#include "engine/ui/control.hpp"

namespace tess {

// A handle on a line, for a number within limits.
class Slider : public Control {
 public:
  Slider();

  Signal<> grabbed;
  Signal<double> changed;  // while it is moved
  Signal<bool> released;   // did the value change since it was grabbed?

  void set_range(double low, double high, double step = 0);  // 0: any value
  void set_value(double value);                              // shown as it is, on the step's grid or not
  double value() const { return value_; }
  void set_disabled(bool disabled);

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool key(InputEvent& event) override;
  bool keeps_drags() const override { return moving_; }
  bool can_focus() const override { return !disabled_; }
  void focus_changed(bool focused) override;

 private:
  Vec2 handle_size() const;
  void move_to(double x);
  void change(double value);
  void let_go();

  double low_ = 0, high_ = 1, step_ = 0, value_ = 0;
  double grabbed_value_ = 0, grabbed_at_ = 0;
  bool held_ = false, moving_ = false, held_by_key_ = false, disabled_ = false;
};

}  // namespace tess
