#include "engine/ui/controls/label.hpp"

#include <cmath>

namespace tess {

Label::Label(std::string_view text) : text_(text) {
  set_touch(Touch::IGNORE);
}

std::span<const std::string_view> Label::kinds() const {
  static constexpr std::string_view KINDS[] = {"Label"};
  return KINDS;
}

void Label::set_text(std::string_view text) {
  if (text_ == text && runs_.empty()) return;
  text_ = text;
  runs_.clear();
  look_changed();
}

void Label::set_parts(const std::vector<Part>& parts) {
  text_.clear();
  runs_.clear();
  for (const auto& part : parts) {
    text_ += part.text;
    runs_.push_back({text_.size(), part.color});
  }
  look_changed();
}

void Label::set_align(Align across, Align down) {
  across_ = across;
  down_ = down;
  look_changed();
}

void Label::set_wrap(Wrap wrap, int most_lines) {
  wrap_ = wrap;
  most_lines_ = most_lines;
  look_changed();
}

void Label::set_ellipsis(bool ellipsis) {
  ellipsis_ = ellipsis;
  look_changed();
}

void Label::look_changed() {
  fresh_ = false;
  Control::look_changed();
}

const TextLayout& Label::lines(double width) const {
  const bool bounded = wrap_ != Wrap::NONE || ellipsis_ || across_ != Align::BEGIN;
  const TextFormat format{.size = look(Look::FONT_SIZE),
                          .width = bounded ? width : INF,
                          .wrap = wrap_,
                          .align = across_,
                          .most_lines = most_lines_,
                          .ellipsis = ellipsis_,
                          .line_spacing = look(Look::LINE_SPACING)};
  if (!fresh_ || !(lines_.format() == format)) lines_ = TextLayout(shape(look(Look::FONT), text_), format);
  fresh_ = true;
  return lines_;
}

double Label::content_width() const {
  return wrap_ != Wrap::NONE || ellipsis_ ? 0 : std::ceil(lines(INF).size().x - 1e-6);
}

double Label::content_height(double width) const {
  return lines(width).size().y;
}

void Label::draw(Canvas& canvas) {
  const auto& layout = lines(size().x);
  const double rest = size().y - layout.size().y;
  const double y = down_ == Align::BEGIN ? 0 : down_ == Align::END ? rest : rest / 2;
  auto text_look = this->text_look(look(Look::TEXT));
  text_look.runs = runs_;
  canvas.text(Vec2(0, y), layout, text_look);
}

}  // namespace tess
