#pragma once

// Types the number of a slider row. Nothing is applied before "应用"; the handle of the
// slider shows meanwhile what is about to be.

#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "workshop/editor/slider_row.hpp"

namespace tess {

class NumericEntry : public Dialog {
 public:
  explicit NumericEntry(SliderRow& row);

 private:
  void ready() override;
  void add_signs(Node& line);
  void add_presets(Node& page);
  void stage(double value);
  void nudge(double direction);
  void switch_sign();
  void take();  // what is typed, if it can be
  void refuse(const char* why) { hint_->set_text(why + range_); }
  void leave();

  Handle<SliderRow> row_;
  const SliderSpec spec_;
  const bool whole_, fine_angle_;
  const std::string range_, opening_;
  Label* hint_ = nullptr;
  TextField* field_ = nullptr;
  Button* fine_ = nullptr;  // steps of 0.1° instead of 1°
};

}  // namespace tess
