#pragma once

#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/scroll.hpp"

namespace tess {

// A text of many lines to read, all in its own Look::FONT_SIZE. Lines that are secure web
// addresses are links. Where it is longer than its room it takes the focus, and keys turn it.
class LongText : public Scroll {
 public:
  LongText();

  Signal<const std::string&> link_pressed;

  void set_text(std::string_view text, bool keep_place = false);  // else it starts at the first line
  std::string text() const override { return text_; }
  double whole_height(double width) const;  // with which nothing has to scroll

 protected:
  bool can_focus() const override { return farthest().y > 0; }
  void draw_over(Canvas& canvas) override;
  void look_changed() override;
  void kind_entered() override;

 private:
  Column& lines_;
  std::string text_;
};

}  // namespace tess
