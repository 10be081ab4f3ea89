/*
 * Shows a hit report under a title, with a button that asks the owner for more or less detail.
 * show() sets the height that the text would like, and fit() then gives it what the room allows,
 * so fit() belongs after show().
 */
#include "combat/display/hit_card.hpp"

namespace tess {

HitCard::HitCard()
    : title_(UI::label(UI::column(*this), "命中记录", 15, UI::ACCENT)),
      text_(title_.parent()->add<LongText>("report")),
      more_(UI::button(*title_.parent(), "", [this] { more_wanted.emit(); })) {
  set(Look::BOX, UI::style(UI::BACK, UI::SEAM));
  set_fit(Fit::BEGIN, Fit::BEGIN);
  UI::set_font_size(text_, 13);
}

void HitCard::show(std::string_view title, const std::string& report, bool details) {
  title_.set_text(title);
  wanted_ = details ? 215 : 75;
  if (text_.text() != report) text_.set_text(report);
  more_.set_text(details ? "收起命中详情" : "展开命中详情");
}

void HitCard::fit(double room) {
  constexpr double WIDTH = 236, LEAST = 44;
  // All that is not text: title, button, gaps and margins. With 300 of room and 100 for these, a
  // detailed report gets 200 of its 215.
  const double others = minimum_height(size().x) - text_.own_minimum_size().y;
  text_.set_minimum_size({WIDTH, clamp(room - others, LEAST, wanted_)});
}

}  // namespace tess
