#include "combat/display/condition_card.hpp"

#include "combat/display/readouts.hpp"
#include "settings/preferences.hpp"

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
  more_ = &UI::quiet(UI::with_icon(UI::button(header, ""), "detail"));
  more_->set_minimum_size({44, 44});
  more_->set_toggles(true);
  more_->toggled.connect(this, &ConditionCard::show_details);

  changes_ = &UI::label(card, "", 13, UI::ACCENT);
  changes_->set_wrap(Wrap::WORDS_FIRST, 3);
  map_ = &card.add<ConditionMap>("map");
  legend_ = &UI::row(card);
  constexpr const char* STATES[] = {"● 完好", "● 轻伤", "● 重伤", "● 失效"};
  for (int level = 0; level < 4; ++level) {
    auto& entry = UI::label(*legend_, STATES[level], 11, HEALTH_COLORS[level]);
    entry.set_align(Align::CENTER);
    entry.expand(true, false);
  }
  condition_ = &UI::notice(card, "", UI::WARN);
  condition_->set_wrap(Wrap::WORDS_FIRST, 2);
  for (auto* line : {changes_, condition_}) {
    line->set_maximum_size({WIDTH, INF});
    line->set_visible(false);
  }
  show_details(Preferences::live.detailed_hud);
}

void ConditionCard::show_details(bool shown) {
  more_->set_on(shown);
  const char* hint = shown ? "收起车辆损伤详情" : "展开车辆损伤详情";
  more_->set_tooltip(hint);
  more_->set_spoken_name(hint);
  legend_->set_visible(shown);
  map_->set_compact(!shown);
  unfolded.emit();
}

void ConditionCard::keep_above(double height) {
  const double others = minimum_height(size().x) - map_->own_minimum_size().y;
  map_->fit_height(height - screen_rect().low.y - others);
}

void ConditionCard::show(Vehicle& vehicle) {
  map_->show(vehicle);
  crew_->set_text(Readouts::crew(vehicle));
  show_text(*changes_, Readouts::crew_changes(vehicle));
  show_text(*condition_, Readouts::condition(vehicle));
}

}  // namespace tess
