/*
 * Lays out a control's text by its look and keeps the result, so that asking again shapes nothing
 * while text, font and format stay the same.
 */
#include "engine/ui/controls/text_block.hpp"

#include <cmath>

namespace tess {

const TextLayout& TextBlock::lines(const Control& shown_by, double width, Align align) const {
  // Text that can't give way gets endless width when aligned to its beginning, so resizing the
  // control doesn't lay it out anew.
  const TextFormat format{.size = shown_by.look(Look::FONT_SIZE),
                          .width = flexible() || align != Align::BEGIN ? std::max(width, 0.0) : INF,
                          .wrap = wrap,
                          .align = align,
                          .most_lines = most_lines,
                          .ellipsis = ellipsis,
                          .line_spacing = shown_by.look(Look::LINE_SPACING)};
  const FontRef& font = shown_by.look(Look::FONT);
  const std::shared_ptr<const ShapedText>& known = lines_.text();
  if (!known || known->text != text || known->font != font || !(lines_.format() == format))
    lines_ = TextLayout(shape(font, text), format);
  return lines_;
}

double TextBlock::width_in(const Control& shown_by) const {
  // The tiny subtraction keeps rounding noise from costing a unit: 20.0000001 gives 20, while 20.3
  // gives 21.
  return flexible() ? 0 : std::ceil(lines(shown_by, INF).size().x - 1e-6);
}

}  // namespace tess
