/*
 * Splits a text at its line breaks and builds one control for each line inside a scroll area: a
 * Link for a bare https address, a wrapping Label for the rest. The font size set on the whole is
 * handed down to each line, both when the look changes and after the lines are rebuilt.
 */
#include "engine/ui/controls/long_text.hpp"

#include "engine/core/text.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/interface.hpp"

namespace tess {

namespace {

constexpr double MARGIN = 8;  // between the text and the frame that shows the focus

class Link : public Button {
 public:
  explicit Link(std::string_view address) : Button(address) {
    set_flat(true);
    set_align(Align::BEGIN);
    set_ellipsis(true);
    set_fit(Fit::FILL, Fit::BEGIN);
  }

 protected:
  std::span<const std::string_view> kinds() const override {
    static constexpr std::string_view KINDS[] = {"Link"};
    return KINDS;
  }
};

}  // namespace

LongText::LongText() : lines_(add<Margins>("page").add<Column>("lines")) {
  // The cast holds because the initializer above puts the column straight into a Margins.
  static_cast<Margins*>(lines_.parent())->set_margins(Sides::of(MARGIN, 0));
  lines_.set(Look::GAP, 0);
  set_focus(Focus::ALL);
}

double LongText::whole_height(double width) const {
  return lines_.control_above()->minimum_height(width);
}

void LongText::draw_over(Canvas& canvas) {
  Scroll::draw_over(canvas);
  if (shows_focus()) canvas.box(bounds(), look(Look::BOX_FOCUSED));
}

void LongText::look_changed() {
  Scroll::look_changed();
  for (Node* line : lines_.children())
    static_cast<Control&>(*line).set(Look::FONT_SIZE, look(Look::FONT_SIZE));
}

void LongText::kind_entered() {
  Scroll::kind_entered();
  look_changed();  // the themes above are known from now on
}

void LongText::set_text(std::string_view text, bool keep_place) {
  if (text_ != text) {
    text_ = text;
    lines_.free_children();
    for (std::string_view line : Text::split(text_, "\n")) {
      const std::string_view trimmed = Text::trim(line);
      if (trimmed.starts_with("https://") && trimmed.find(' ') == std::string_view::npos) {
        Link& link = lines_.add<Link>("link", trimmed);
        // The lambda owns a copy of the address, since trimmed only views text_, which the next
        // set_text replaces.
        link.pressed.connect(this, [this, address = std::string(trimmed)] { link_pressed.emit(address); });
      } else {
        lines_.add<Label>({}, line).set_wrap(Wrap::WORDS_FIRST);
      }
    }
    // The new lines do not have the font size yet.
    look_changed();
  }
  // Outside the comparison, so setting the same text again also goes back to the top unless
  // keep_place is set.
  if (!keep_place) set_offset({0, 0});
}

}  // namespace tess
