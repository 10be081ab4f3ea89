/*
 * Compiles the design on request and reports the outcome in a status line with a list that folds.
 * A blueprint that is ready is kept in `editor_.steps->built`, where `outdate` drops it after a
 * change. Findings go through `show_issues`, whose rows call `locate` to turn the editor to the
 * place concerned. `build_status` has to run before issues are shown or cleared.
 */
#include "workshop/editor/production.hpp"

#include <algorithm>

#include "audio/game_audio.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/fitted_text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/handicaps.hpp"
#include "workshop/editor/report_text.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

// What makes the vehicle useless, though it may be tried out, and what keeps it from battles.
Issues shortcomings(const Blueprint& made) {
  Issues found = Design::handicaps(made);
  const Issue unfit = Design::unfit_for_battle(made);
  // A handicap on the same page already tells of it; empty text means that nothing keeps the
  // vehicle from battles.
  const bool told = std::ranges::find(found, unfit.page, &Issue::page) != found.end();
  if (!unfit.text.empty() && !told) found.push_back(unfit);
  return found;
}

// Relies on how `build_status` is nested: label in a panel, panel in a column, column in the
// control that limits the width.
Control& picture(Label& status) {
  return *status.above<Panel>()->above<Column>()->above<Control>();
}

// A report is long: it wraps where the picture ends.
void fit(Label& status) {
  // What the panel needs besides the text: with 300 for the panel and 220 for the label, 80 is
  // taken off the picture's width.
  const double beside = status.above<Panel>()->minimum_width() - status.minimum_width();
  UI::fit_text(status, 0, picture(status).size().x - beside);
}

// Findings that differ only in their numbers, as of many wheels, are one to read.
std::vector<Issues> gathered(const Issues& issues) {
  const auto wording = [](const Issue& issue) {
    std::string text = issue.text;
    // "Wheel 3 is loose" and "Wheel 12 is loose" become the same. Only digits go, so 1.5 and 12
    // still differ by the point.
    std::erase_if(text, [](char c) { return c >= '0' && c <= '9'; });
    return text;
  };
  // Groups keep the order of their first findings, so the sorting done before survives; blocking
  // ones never mix with hints.
  std::vector<Issues> groups;
  for (const Issue& issue : issues) {
    const auto alike = std::ranges::find_if(groups, [&](const Issues& group) {
      return group.front().blocking == issue.blocking && wording(group.front()) == wording(issue);
    });
    if (alike == groups.end())
      groups.push_back({issue});
    else
      alike->push_back(issue);
  }
  return groups;
}

}  // namespace

// ---- The status

void Production::build_status(Node& parent) {
  Panel& panel = UI::panel(parent);
  panel.set_fit(Fit::BEGIN, Fit::FILL);  // the vehicle keeps the rest
  Row& line = UI::row(panel);
  status_ = &UI::label(line, "", 15);
  status_->set_name("Status");
  status_->set_fit(Fit::BEGIN, Fit::CENTER);
  toggle_ = &UI::button(line, "装配提示", [this] { list_->set_visible(!list_->visible()); });
  toggle_->set_fit(Fit::FILL, Fit::CENTER);
  toggle_->set_visible(false);
  // The text was wrapped for the old width, so it is fitted again when the picture is laid out.
  picture(*status_).placed.connect(&panel, [this] { fit(*status_); });

  list_ = &UI::form_scroll(parent);
  list_->set_minimum_size({0, 142});
  list_->set_visible(false);
  rows_ = &UI::column(*list_);
  rows_->expand(true, false);
}

void Production::message(std::string_view text) {
  if (!status_) return;
  status_->set_text(text);
  fit(*status_);
  status_->above<Panel>()->set_visible(!text.empty());
}
void Production::page_turned() {
  // A report or a list of issues concerns the whole design and outlives the turn of a page.
  if (!blueprint() && !lists_issues()) message("");
}
std::string Production::shown() const {
  return status_ ? status_->text() : std::string();
}

// ---- Generating

void Production::generate() {
  if (editor_.refuses_unconfirmed()) return;
  if (editor_.form()) editor_.form()->generating();
  auto made = std::make_shared<Blueprint>(Compiler::compile(editor_.design));
  if (!made->ready()) {
    GameAudio::get().ui("error");
    // An earlier blueprint mustn't remain available once the design fails to compile.
    editor_.steps->built.reset();
    show_issues(made->issues, false);
    return editor_.refresh_buttons();
  }
  GameAudio::get().workshop("mount");
  // Stored first, since `show_report` reads it through `blueprint()`.
  editor_.steps->built = made;
  show_report();
}

bool Production::take_up() {
  if (blueprint()) show_report();
  return blueprint() != nullptr;
}

const Shared<Blueprint>& Production::blueprint() const {
  return editor_.steps->built;
}

void Production::show_report() {
  clear_issues();
  const Shared<Blueprint> made = blueprint();
  // Comes before `show_issues`, which puts its count above the text that is shown by then.
  message(ReportText::generated(*made));
  editor_.refresh_buttons();
  if (made->warnings.empty() && shortcomings(*made).empty()) return editor_.refresh_preview();
  show_issues(made->warnings, true);
}

void Production::outdate() {
  // Asks for the blueprint before it is dropped. If issues are listed as well, the message below
  // replaces this one.
  if (blueprint()) message("车辆设计已修改。请重新生成后进入测试。");
  editor_.steps->built.reset();
  if (lists_issues()) {
    clear_issues();
    message("已修改设计。再次制造可重新检查。");
  }
  editor_.refresh_buttons();
}

void Production::amend(const std::function<void(Dict)>& change) {
  if (blueprint()) change(blueprint()->design);
}

// ---- Issues

void Production::show_issues(const Issues& issues, bool generated) {
  // With `generated` a blueprint must exist; without it `issues` must not be empty, as the message
  // quotes the first.
  clear_issues();
  Issues sorted = issues;
  // `rest` is the part behind the blocking ones: of 5 issues with 3 in `rest`, 2 block.
  const auto rest = std::ranges::stable_partition(sorted, [](const Issue& issue) { return issue.blocking; });
  const std::size_t blocking = sorted.size() - rest.size();
  // A vehicle drives with wheels that touch; what else is said of it matters more.
  std::ranges::stable_partition(rest, [](const Issue& issue) { return issue.side < 0 || issue.index < 0; });
  const Issues grave = generated ? shortcomings(*blueprint()) : Issues();  // no mere hints
  std::string first;
  for (const Issue& issue : grave) {
    first += issue.text + "\n";
    // Warnings with the same words go, and the grave ones then lead the list, so that the count
    // below takes each once.
    std::erase_if(sorted, [&](const Issue& same) { return same.text == issue.text; });
  }
  sorted.insert(sorted.begin(), grave.begin(), grave.end());
  toggle_->set_text(Text::format("%d 项装配提示", sorted.size()));
  toggle_->set_visible(true);
  // Open after a failure, folded after success, when the button unfolds it.
  list_->set_visible(!generated);
  message(generated ? first + Text::format("可试车 · %d 项装配提示\n%s", sorted.size(), shown())
                    : Text::format("制造未通过 · %d 项需修正。点选问题可定位，当前设计已保留。\n%s", blocking,
                                   sorted.front().text));
  for (const Issues& alike : gathered(sorted)) {
    const Issue& issue = alike.front();
    const bool serious = std::ranges::find(grave, issue.text, &Issue::text) != grave.end();
    std::string text = issue.blocking || serious ? "" : "提示 · ";
    if (alike.size() > 1) text += Text::format("%d 处 · ", alike.size());
    // One after the other.
    Button& row = UI::button(*rows_, text + issue.text, [this, alike, next = std::size_t(0)]() mutable {
      // Each row has its own counter, kept between clicks: three alike are visited as 0, 1, 2, 0.
      locate(alike[next++ % alike.size()]);
    });
    row.set_align(Align::BEGIN);
    row.set_ellipsis(true);
    if (serious) row.set(Look::TEXT, UI::WARN);
  }
  editor_.refresh_preview();
}

void Production::clear_issues() {
  toggle_->set_visible(false);
  list_->set_visible(false);
  // Only forgets the mark; the picture loses it at the next refresh, which is left to the callers.
  editor_.preview.issue = {};
  rows_->free_children();
}

void Production::locate(const Issue& issue) {
  editor_.selection.cleared = editor_.selection.dismissed = false;
  if (!issue.page.empty()) {
    editor_.proposal.drop();  // it belongs to the page before
    editor_.reset_forms();
    // Road wheels have no page of their own to turn to; from here on `editor_.page` counts, not
    // `issue.page`.
    editor_.turn_to(issue.page == "road_wheels" ? "running" : issue.page);
    // An issue without an index selects the first entry, and one without a side keeps the current
    // side.
    editor_.selected = std::max(0, issue.index);
    if (issue.side >= 0) editor_.side = issue.side;
    const Dict armor =
        Pages::is_composite(editor_.page) ? editor_.selection.part("armor").dict("composite") : Dict();
    if (!armor.empty()) editor_.selection.direct = true;
    // Pages that are neither, with no composite inside, leave the interior as it is.
    if (Pages::is_module(editor_.page) || armor.flag("inside"))
      editor_.show_interior(true);
    else if (Pages::is_outside(editor_.page))
      editor_.show_interior(false);

    ScenePick found;  // as if the player had tapped it
    found.kind = ScenePick::Kind::PART;
    found.collection =
        issue.page == "road_wheels" ? "road_wheels" : std::string(Pages::collection(editor_.page));
    found.index = editor_.selected;
    found.side = issue.side;
    if (editor_.page == "base_armor") {
      const Array turrets = editor_.design.array("turrets");
      // The selected entry is a position in the list of turrets, while the host of armor is named
      // by the turret's id.
      editor_.selection.armor_host = int(turrets.dict(std::size_t(editor_.selected)).whole("id"));
      editor_.selection.armor_face = editor_.selection.armor_panel = -1;
    } else if (editor_.form()) {
      editor_.form()->opened(found);
    }
    editor_.navigation.open_properties();
    editor_.navigation.refresh();
    editor_.rebuild_form(true);
  }
  // Set before the refresh, as `Preview::refresh` hands it to the picture. An issue without a page
  // gets just this and the message.
  editor_.preview.issue = issue;
  message(issue.text);
  editor_.refresh_preview();
}

}  // namespace tess
