/*
 * Keeps one number of a form in step between its slider, the button that shows it and the place it
 * belongs to. Dragged and typed values both pass through change(), which stores the value,
 * rewrites the text, applies it and then reports the edit. A drag puts history.begin_edit() and
 * finish_edit() around that, and enter() does so around a single value. show() skips the path, so
 * it neither applies nor records.
 */
#include "workshop/editor/slider_row.hpp"

#include <cmath>

#include "engine/core/run_facts.hpp"
#include "ui/kit/widgets.hpp"
#include "workshop/editor/numeric_entry.hpp"
#include "workshop/editor/numeric_text.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

SliderRow::SliderRow(Workshop& workshop, SliderSpec spec)
    : editor_(workshop), spec_(std::move(spec)), line_(add<Row>()), slider_(add<Slider>()) {
  set(Look::GAP, 0);
  Label& title = UI::label(line_, spec_.title, 15);
  title.set_wrap(Wrap::WORDS);
  title.expand();
  number_ = &UI::quiet(UI::button(line_, "", [this] { editor_.kit.open_numeric_value(*this); }));
  number_->set_name("Number");
  number_->set_align(Align::END);
  number_->set_minimum_size({68, 44});
  number_->set_tooltip("点按输入数值");
  number_->set(Look::TEXT, UI::ACCENT);

  // A finger has the gap below it too.
  slider_.set_minimum_size({0, RunFacts::has("mobile") ? 37.0 : 22.0});
  slider_.set_range(spec_.low, spec_.high, spec_.step);
  slider_.set_value(spec_.value);
  slider_.grabbed.connect(this, [this] {
    if (spec_.edits_design) editor_.history.begin_edit();
  });
  slider_.changed.connect(this, &SliderRow::change);
  slider_.released.connect(this, [this](bool changed) {
    if (spec_.edits_design) editor_.history.finish_edit();
    if (changed && spec_.after_edit) spec_.after_edit();
  });
  write();
}

void SliderRow::show(double value) {
  spec_.value = value;
  slider_.set_value(value);
  write();
}

void SliderRow::enter(double value) {
  // The callbacks may draw the form anew, and this row with it.
  const Handle<SliderRow> self(this);
  const bool edits_design = spec_.edits_design;
  const std::function<void()> after_edit = spec_.after_edit;
  if (edits_design) editor_.history.begin_edit();
  slider_.set_value(value);
  // Passes on the typed number itself, whatever position the slider makes of it.
  change(value);
  if (edits_design) editor_.history.finish_edit();
  if (self && after_edit) after_edit();
}

void SliderRow::change(double value) {
  spec_.value = value;
  write();
  const Handle<SliderRow> self(this);
  if (spec_.apply) spec_.apply(value);
  // Applying may have freed this row, and then not even spec_ may be read. Rows that edit no
  // design report nothing.
  if (!self || !spec_.edits_design) return;
  if (spec_.on_change)
    spec_.on_change();
  else
    editor_.changed();
}

void SliderRow::write() {
  // Only the text is rounded: 0.12345 reads as 0.123, while spec_ keeps 0.12345.
  const double shown = std::round(spec_.value * 1000) / 1000;  // who types sees all of it
  number_->set_text(NumericText::text(shown) + spec_.unit);
}

}  // namespace tess
