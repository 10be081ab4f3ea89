#pragma once

#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/text_field.hpp"

namespace tess {

// Lines that come in one after the other. It follows its end unless the player has
// scrolled away from it, and forgets the oldest lines. Its text can be selected.
class TextLog : public TextField {
 public:
  explicit TextLog(int most_lines = 70);

  void add_line(const std::vector<Label::Part>& parts);

 private:
  int most_lines_;
  int lines_ = 0;
};

}  // namespace tess
