/*
 * Shows read-only text, in one colour or in coloured runs. The setters change the text block or
 * the alignment and then call look_changed; measuring and drawing both take their lines from that
 * block, so they agree on the breaks.
 */
#include "engine/ui/controls/label.hpp"

namespace tess {

Label::Label(std::string_view text) {
  text_.text = text;
  set_touch(Touch::IGNORE);
}

std::span<const std::string_view> Label::kinds() const {
  static constexpr std::string_view KINDS[] = {"Label"};
  return KINDS;
}

void Label::set_text(std::string_view text) {
  // Equal text still goes on while there are runs, because a plain text has to drop the colours of
  // set_parts.
  if (text_.text == text && runs_.empty()) return;
  text_.text = text;
  runs_.clear();
  look_changed();
}

void Label::set_parts(const std::vector<Part>& parts) {
  text_.text.clear();
  runs_.clear();
  for (const Part& part : parts) {
    text_.text += part.text;
    // A run stores where it ends in the joined text, in bytes: the parts "ab" and "cde" give 2 and
    // 5.
    runs_.push_back({text_.text.size(), part.color});
  }
  look_changed();
}

void Label::set_align(Align across, Align down) {
  across_ = across;
  down_ = down;
  look_changed();
}

void Label::set_wrap(Wrap wrap, int most_lines) {
  text_.wrap = wrap;
  text_.most_lines = most_lines;
  look_changed();
}

void Label::set_ellipsis(bool ellipsis) {
  text_.ellipsis = ellipsis;
  look_changed();
}

double Label::content_width() const {
  return text_.width_in(*this);
}

double Label::content_height(double width) const {
  return text_.lines(*this, width, across_).size().y;
}

void Label::draw(Canvas& canvas) {
  const TextLayout& layout = text_.lines(*this, size().x, across_);
  // Negative where the text is higher than the label; centred text then sticks out equally above
  // and below.
  const double rest = size().y - layout.size().y;
  const double y = down_ == Align::BEGIN ? 0 : down_ == Align::END ? rest : rest / 2;
  TextLook text_look = this->text_look(look(Look::TEXT));
  text_look.runs = runs_;
  canvas.text(Vec2(0, y), layout, text_look);
}

}  // namespace tess
