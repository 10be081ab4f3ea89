#pragma once

// The card at the left while a hit is looked into: what it did, in words.

#include "engine/ui/controls/long_text.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class HitCard : public Panel {
 public:
  HitCard();

  Signal<> more_wanted;  // or less

  void show(std::string_view title, const std::string& report, bool details);
  void fit(double room);  // height that it may have

 private:
  Label& title_;
  LongText& text_;
  Button& more_;
  double wanted_ = 0;  // height of the text
};

}  // namespace tess
