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
  constexpr Vec2 SHORT(236, 75), LONG(236, 215);
  title_.set_text(title);
  text_.set_minimum_size(details ? LONG : SHORT);
  if (text_.text() != report) text_.set_text(report);
  more_.set_text(details ? "收起命中详情" : "展开命中详情");
}

}  // namespace tess
