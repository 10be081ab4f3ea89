/*
 * Stacks the latest message, crew changes and the work in progress in one card at the lower edge,
 * with key hints beneath if there are any. say() shows a message in full colour and starts a timer
 * that only mutes it, so the text stays readable until the next one. The crew and work rows are
 * hidden while their text is empty.
 */
#include "combat/display/feedback.hpp"

#include "ui/kit/fitted_text.hpp"

namespace tess {

namespace {

constexpr double LEAST_WIDTH = 286, MOST_WIDTH = 422;
constexpr double HINT_WIDTH = 588;  // leaves the buttons at both sides free
constexpr double NEWS = 8;          // s

}  // namespace

Feedback::Feedback(const Color& surface, const std::string& key_hints)
    : card_(UI::column(*this)),
      line_(UI::label(card_, "")),
      crew_(UI::label(card_, "", 13, UI::ACCENT)),
      work_(UI::label(card_, "", 13, UI::ACCENT)),
      bar_(UI::progress(card_, UI::ACCENT, 5)),
      news_(add<Timer>("news")) {
  set(Look::BOX, UI::style(surface, UI::SEAM));
  set_fit(Fit::CENTER, Fit::END);
  card_.set(Look::GAP, 2);
  line_.set_align(Align::CENTER);
  line_.set_maximum_size({MOST_WIDTH, INF});
  news_.ended.connect(&line_, [this] { line_.set(Look::TEXT, UI::MUTED); });
  // Takes the usual path even for the empty start, so colour and width are set from the beginning.
  say("");
  crew_.set_wrap(Wrap::WORDS_FIRST, 3);
  crew_.set_align(Align::CENTER);
  work_.set_wrap(Wrap::WORDS_FIRST);
  work_.set_align(Align::CENTER);
  for (Control* control : std::initializer_list<Control*>{&crew_, &work_, &bar_}) control->set_visible(false);
  if (key_hints.empty()) return;
  Label& hints = UI::label(card_, key_hints, 14, UI::MUTED);
  hints.set_wrap(Wrap::WORDS_FIRST);
  hints.set_align(Align::CENTER);
  hints.set_minimum_size({HINT_WIDTH, 0});
}

// A long one is wide rather than high, to hide less of the battle.
void Feedback::say(const std::string& line) {
  line_.set_text(line);
  // The timer may have muted the line since the last message, so the colour is set anew each time.
  line_.set(Look::TEXT, UI::TEXT);
  news_.start(NEWS);
  UI::fit_text(line_, LEAST_WIDTH, MOST_WIDTH);
}

void Feedback::show_crew(const std::string& changes) {
  crew_.set_text(changes);
  crew_.set_visible(!changes.empty());
}

void Feedback::show_work(const std::string& caption, double progress) {
  work_.set_text(caption);
  bar_.set_value(progress);
  // The caption alone decides whether work is shown; progress has no say in it.
  work_.set_visible(!caption.empty());
  bar_.set_visible(!caption.empty());
}

}  // namespace tess
