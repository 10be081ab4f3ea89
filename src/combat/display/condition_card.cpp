#include "combat/display/condition_card.hpp"

#include "combat/display/readouts.hpp"

namespace tess {

namespace {

constexpr double WIDTH = 215;

void show_text(Label& label, const std::string& text) {
  label.set_visible(!text.empty());
  label.set_text(text);
}

}  // namespace

ConditionCard::ConditionCard(const Color& surface) {
  set(Look::BOX, UI::style(surface, UI::SEAM));
  set_fit(Fit::END, Fit::BEGIN);
  auto& card = UI::column(*this);
  card.set(Look::GAP, 2);
  card.set_minimum_size({WIDTH, 0});

  auto& header = UI::row(card);
  UI::label(header, "本车内构", 15).expand(true, false);
  crew_ = &UI::label(header, "", 13, UI::MUTED);

  changes_ = &UI::label(card, "", 13, UI::ACCENT);
  changes_->set_wrap(Wrap::WORDS_FIRST, 3);
  condition_ = &UI::notice(card, "", UI::WARN);
  condition_->set_wrap(Wrap::WORDS_FIRST, 2);
  for (auto* line : {changes_, condition_}) {
    line->set_maximum_size({WIDTH, INF});
    line->set_visible(false);
  }
}

void ConditionCard::show(const Vehicle& vehicle) {
  crew_->set_text(Readouts::crew(vehicle));
  show_text(*changes_, Readouts::crew_changes(vehicle));
  show_text(*condition_, Readouts::condition(vehicle));
}

}  // namespace tess
