#pragma once

#include "engine/ui/controls/text_field.hpp"

namespace tess {

// A number to type or to step with two arrows, which repeat while they are held; on phones with − and +.
class NumberField : public Control {
 public:
  NumberField();

  Signal<double> changed;  // by an arrow, by Enter or at the end of typing

  void set_range(double low, double high, double step = 1);
  void set_value(double value);
  double value() const { return value_; }
  void set_unit(std::string_view unit);  // behind the number, as " mm"
  void set_disabled(bool disabled);
  TextField& field() { return field_; }

 protected:
  std::span<const std::string_view> kinds() const override;
  std::string text() const override { return field_.text(); }
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;
  void draw_over(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool key(InputEvent& event) override;

 private:
  std::string written(bool with_unit) const;
  void show(bool editing);
  void commit();
  void change(double value);
  void step(int direction);
  void hold(int turn, double delay);
  int arrow_at(const Vec2& point) const;  // +1 up, −1 down, 0 none

  TextField& field_;
  std::string unit_;
  double low_ = 0, high_ = 100, step_ = 1, value_ = 0;
  int held_ = 0;          // the arrow that is pressed
  bool stepped_ = false;  // … has moved the number
  int hold_turn_ = 0;     // tells this press from earlier ones
  bool disabled_ = false;
};

}  // namespace tess
