#pragma once

#include <string>

#include "engine/ui/control.hpp"

namespace tess {

// The text that a control shows, broken into lines anew only when something about it
// has changed.
class TextBlock {
 public:
  std::string text;
  Wrap wrap = Wrap::NONE;
  int most_lines = 0;     // 0: any number
  bool ellipsis = false;  // where there is no room

  // It makes do with any width.
  bool flexible() const { return ellipsis || wrap != Wrap::NONE; }
  // In the font and size that the control's look asks for.
  const TextLayout& lines(const Control& shown_by, double width, Align align = Align::BEGIN) const;
  double width_in(const Control& shown_by) const;  // the least it needs

 private:
  mutable TextLayout lines_;
};

}  // namespace tess
