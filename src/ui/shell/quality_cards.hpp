#pragma once

// What the player sees of a quality test. Each card is added to `frame`.

#include <functional>

#include "ui/kit/widgets.hpp"
#include "ui/shell/quality_verdict.hpp"

namespace tess {

class ScreenFrame;

namespace QualityCards {

void invitation(ScreenFrame& frame, UI::Action decline, UI::Action start);

struct Progress {
  Label& caption;
  ProgressBar& bar;
  Label& status;
};
Progress progress(ScreenFrame& frame, UI::Action cancel);

// What was set before the test.
struct Before {
  Graphics::Tier tier;
  int frame_cap;
};
// Answers the line for what goes wrong afterwards.
Label& result(ScreenFrame& frame, const Dict& record, const Before& before,
              std::function<void(bool apply)> decide);

std::string details(const Dict& record, const Before& before);

}  // namespace QualityCards
}  // namespace tess
