/*
 * Measures a label without wrapping, clamps that width to the limits, then lets words wrap at it.
 */
#include "ui/kit/fitted_text.hpp"

#include <algorithm>

namespace tess {

void UI::fit_text(Label& label, double least, double most) {
  label.set_wrap(Wrap::NONE);
  label.set_minimum_size({0, 0});
  const double width = std::max(least, std::min(label.minimum_width(), most));
  label.set_wrap(Wrap::WORDS_FIRST);
  label.set_minimum_size({width, 0});
}

}  // namespace tess
