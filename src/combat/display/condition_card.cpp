/*
 * Shows the state of crew and vehicle as a header, recent changes, a damage map or parts list, and
 * warnings. show() fills it from a vehicle, while folding and the list button change what is
 * visible and emit unfolded, so that the owner can show it anew. keep_above() then fits the map or
 * list into the height that is left.
 */
#include "combat/display/condition_card.hpp"

#include "combat/display/readouts.hpp"
#include "engine/core/text.hpp"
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
  Column& card = UI::column(*this);
  card.set(Look::GAP, 2);
  card.set_minimum_size({WIDTH, 0});

  Row& header = UI::row(card);
  title_ = &UI::label(header, "本车内构", 15);
  title_->expand(true, false);
  crew_ = &UI::label(header, "", 13, UI::MUTED);
  more_ = &UI::quiet(UI::with_icon(UI::button(header, ""), "detail"));
  more_->set_minimum_size({44, 44});
  more_->set_toggles(true);
  more_->toggled.connect(this, &ConditionCard::show_details);

  changes_ = &UI::label(card, "", 13, UI::ACCENT);
  changes_->set_wrap(Wrap::WORDS_FIRST, 3);
  map_ = &card.add<ConditionMap>("map");
  list_ = &UI::form_scroll(card, 8);
  list_->set_visible(false);
  parts_ = &UI::label(*list_, "", 12);
  parts_->set_wrap(Wrap::WORDS_FIRST);
  parts_->expand(true, false);
  legend_ = &UI::row(card);
  constexpr const char* STATES[] = {"● 完好", "● 轻伤", "● 重伤", "● 失效"};
  for (int level = 0; level < 4; ++level) {
    Label& entry = UI::label(*legend_, STATES[level], 11, HEALTH_COLORS[level]);
    entry.set_align(Align::CENTER);
    entry.expand(true, false);
  }
  condition_ = &UI::notice(card, "", UI::WARN);
  condition_->set_wrap(Wrap::WORDS_FIRST, 2);
  details_ = &UI::row(card);
  bottles_ = &UI::label(*details_, "", 13, UI::MUTED);
  bottles_->expand(true, false);
  UI::quiet(UI::button(*details_, "部件", [this] { show_list(!list_->visible()); }));
  for (Label* line : {changes_, condition_}) {
    // The limit makes long text wrap at the card's width instead of widening the card.
    line->set_maximum_size({WIDTH, INF});
    line->set_visible(false);
  }
  // Comes last because it touches the map, list, legend and details, which must exist by then.
  show_details(Preferences::live.detailed_hud);
}

void ConditionCard::show_details(bool shown) {
  more_->set_on(shown);
  const char* hint = shown ? "收起车辆损伤详情" : "展开车辆损伤详情";
  more_->set_tooltip(hint);
  more_->set_spoken_name(hint);
  legend_->set_visible(shown);
  details_->set_visible(shown);
  // The button that leads back from the list sits in the details row, so folding must return to
  // the map itself.
  show_list(false);
  map_->set_compact(!shown);
  unfolded.emit();
}

void ConditionCard::show_list(bool shown) {
  list_->set_visible(shown);
  map_->set_visible(!shown);
  unfolded.emit();
}

void ConditionCard::keep_above(double height) {
  constexpr double LIST_HEIGHT = 180, LEAST = 76;
  Control& diagram = list_->visible() ? static_cast<Control&>(*list_) : *map_;
  // Everything but the diagram counts as fixed. With a minimum height of 350, of which the diagram
  // takes 150, the others need 200; a card at 20 that must end at 500 leaves 280, and the list
  // stops at its limit of 180.
  const double others = minimum_height(size().x) - diagram.own_minimum_size().y;
  const double room = height - screen_rect().low.y - others;
  map_->fit_height(room);
  list_->set_minimum_size({0, clamp(room, LEAST, LIST_HEIGHT)});
}

void ConditionCard::show(Vehicle& vehicle) {
  map_->show(vehicle);
  // The list is filled only while open. Opening it emits unfolded, and the next show() brings its
  // text.
  if (list_->visible()) parts_->set_parts(Readouts::parts(vehicle));
  crew_->set_text(Readouts::crew(vehicle));
  int bottles = 0;
  // Adds one for each extinguisher fitted, used or not, so that the label can read 1/2 after one
  // is gone.
  for (const HitZone& zone : vehicle.damage.damage.zones) bottles += zone.module == ModuleKind::EXTINGUISHER;
  const int left = vehicle.work.extinguishers(vehicle);
  bottles_->set_text(Text::format("灭火器 %d/%d", left, bottles));
  // An empty set of bottles is a warning only while something burns.
  bottles_->set(Look::TEXT, left == 0 && !vehicle.damage.fires.empty() ? UI::WARN : UI::TEXT);
  show_text(*changes_, Readouts::crew_changes(vehicle));
  show_text(*condition_, Readouts::condition(vehicle, more_->on()));
}

}  // namespace tess
