#pragma once

// One number of a form: its title, its value, which is a button to type it, and a slider.

#include <functional>
#include <optional>
#include <string>

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/slider.hpp"

namespace tess {

struct SliderSpec {
  std::string title;
  double value = 0, low = 0, high = 1, step = 0.01;
  std::string unit;
  std::function<void(double)> apply;  // writes it where it belongs

  bool edits_design = true;          // a drag is one undo step; else only the form's own settings change
  std::function<void()> on_change;   // after each value, instead of the usual Workshop::changed()
  std::function<void()> after_edit;  // after a drag that changed it, or a typed value
  std::optional<double> restore;     // what "默认值" gives back
  Node* parent = nullptr;            // none: the page itself
};

class SliderRow : public Column {
 public:
  SliderRow(class Workshop& workshop, SliderSpec spec);

  const SliderSpec& spec() const { return spec_; }
  double value() const { return spec_.value; }            // as it was applied last
  void show(double value);                                // silently: it was changed elsewhere
  void stage(double value) { slider_.set_value(value); }  // moves only the handle
  void enter(double value);                               // a typed value, exactly as it is
  Slider& slider() { return slider_; }

 private:
  void change(double value);
  void write();

  Workshop& editor_;
  SliderSpec spec_;
  Row& line_;
  Button* number_ = nullptr;
  Slider& slider_;
};

}  // namespace tess
