/*
 * Edits one slider value as text in a dialog. The constructor builds the field and its keys, and
 * ready() opens it with the text selected. The keys rewrite the field; take() turns it into a
 * number, checks it and hands it to the row. However the dialog closes, leave() puts the slider's
 * handle back on the row's real value and frees the dialog. The row may vanish meanwhile, so its
 * handle is tested before each use.
 */
#include "workshop/editor/numeric_entry.hpp"

#include <cmath>

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "workshop/editor/numeric_text.hpp"

namespace tess {

using NumericText::normalized, NumericText::number;

namespace {

constexpr double ANGLES[]{-90, 0, 45, 90, 180};

Button& pad_key(Node& parent, std::string_view text, double width, UI::Action action) {
  Button& button = UI::button(parent, text, std::move(action));
  button.set_minimum_size({width, 44});
  button.set_focus(Focus::NONE);  // typing goes on
  return button;
}

}  // namespace

// spec_ is declared before the members computed from it, and they are initialised in that order;
// keep it so in the header. A step of 1 or more means whole numbers only, while degrees with a
// smaller step get the step switch and the presets.
NumericEntry::NumericEntry(SliderRow& row)
    : row_(&row),
      spec_(row.spec()),
      whole_(spec_.step >= 1),
      fine_angle_(spec_.unit == "°" && spec_.step < 1),
      range_(Text::format("范围 %s 至 %s%s", NumericText::text(spec_.low), NumericText::text(spec_.high),
                          spec_.unit)),
      opening_(NumericText::text(spec_.value)) {
  set_theme(UI::theme());
  set_title(spec_.title);
  UI::dialog_buttons(*this);
  UI::prominent(confirm_button()).set_text("应用");
  // A refused number must leave the dialog standing with its hint, so take() closes it by itself.
  stay_open(true);
  confirmed.connect(this, &NumericEntry::take);
  closed.connect(this, &NumericEntry::leave);

  Column& page = UI::column(*this);
  page.place({0, 0, 1, 0}, {0, 0, 0, 0});
  page.set_growth(Align::BEGIN, Align::END);
  page.set_minimum_size({365, 0});
  hint_ = &UI::label(page, range_, 14, UI::MUTED);

  Row& entry = UI::row(page);
  pad_key(entry, "−", 48, [this] { nudge(-1); });
  field_ = &entry.add<TextField>("NumericInput", opening_);
  field_->set_minimum_size({0, 44});
  field_->expand();
  field_->keep_editing(true);
  field_->set_keyboard(whole_ ? Window::Keyboard::NUMBER : Window::Keyboard::DECIMAL);
  // Any edit replaces a refusal with the plain range again.
  field_->changed.connect(this, [this] { hint_->set_text(range_); });
  field_->submitted.connect(this, [this] { take(); });
  pad_key(entry, "+", 48, [this] { nudge(1); });

  add_signs(UI::row(page));
  if (fine_angle_) add_presets(UI::row(page));
}

void NumericEntry::add_signs(Node& line) {
  if (fine_angle_) {
    fine_ = &pad_key(line, "步长 1°", 132, {});
    fine_->set_name("NumericStep");
    fine_->set_toggles(true);
    fine_->toggled.connect(this, [this](bool on) { fine_->set_text(on ? "步长 0.1°" : "步长 1°"); });
  }
  if (spec_.low < 0) pad_key(line, "±", 44, [this] { switch_sign(); });
  if (!whole_) pad_key(line, ".", 44, [this] { field_->insert("."); });
  // Goes to the row's default if it has one, otherwise to the value the dialog opened with.
  pad_key(line, spec_.restore ? "默认值" : "复原", 44, [this] {
    stage(spec_.restore.value_or(spec_.value));
  }).expand();
}

void NumericEntry::add_presets(Node& line) {
  for (const double angle : ANGLES) {
    // Presets outside the limits are left out: a range of −10 to 60 keeps 0 and 45.
    if (angle < spec_.low || angle > spec_.high) continue;
    pad_key(line, Text::format("%d°", angle), 0, [this, angle] { stage(angle); }).expand();
  }
}

void NumericEntry::ready() {
  const bool keyboard = RunFacts::has("mobile");  // stands in the lower half
  open_centered({426, fine_angle_ ? 242.0 : 194.0}, keyboard ? std::optional(24.0) : std::nullopt);
  field_->grab_focus();
  field_->select_all();
}

void NumericEntry::stage(double value) {
  field_->set_text(NumericText::text(value));
  field_->set_caret(field_->text().size());
  hint_->set_text(range_);
  if (row_) row_->stage(value);
}

void NumericEntry::nudge(double direction) {
  const std::optional<double> value = number(normalized(field_->text()));
  if (!value) return refuse("请输入有效数值 · ");
  const double step = fine_angle_ ? (fine_->on() ? 0.1 : 1) : spec_.step;
  // Starts from what is typed, not from the row's value, and stops at the limits: 179.5 plus 1
  // gives 180 where 180 is the highest.
  stage(std::clamp(*value + direction * step, spec_.low, spec_.high));
}

// Works on the text, so it also serves a number that isn't finished: "5" and "+5" become "-5",
// "-5" becomes "5", and an empty field gets a lone "-".
void NumericEntry::switch_sign() {
  std::string text = normalized(field_->text());
  if (text.starts_with('-')) {
    text.erase(0, 1);
  } else {
    if (text.starts_with('+')) text.erase(0, 1);
    text.insert(0, "-");
  }
  field_->set_text(text);
  field_->set_caret(text.size());
  hint_->set_text(range_);
}

void NumericEntry::take() {
  const std::string text = normalized(field_->text());
  // Untouched text closes without entering anything. It shows six decimals at most, so entering it
  // could shift a finer value.
  if (!row_ || !row_->in_tree() || text == opening_) return close();

  std::optional<double> value = number(text);
  // Whole fields go by value, not spelling: "3.0" passes, "3.5" is refused.
  if (!value || (whole_ && *value != std::floor(*value)))
    return refuse(whole_ ? "请输入整数 · " : "请输入有效数值 · ");
  // The limits are shown rounded, and count as shown.
  if (text == NumericText::text(spec_.low)) value = spec_.low;
  // A highest value of 2/3 is shown as 0.666667, slightly above itself. Without this, typing the
  // limit as shown would be refused.
  if (text == NumericText::text(spec_.high)) value = spec_.high;
  if (*value < spec_.low || *value > spec_.high) return refuse("超出");

  // Entering the value runs code of the row's listeners, which may take this dialog away; it
  // closes itself only if it is still there.
  const Handle<NumericEntry> self(this);
  if (*value != spec_.value) row_->enter(*value);
  if (self) close();
}

void NumericEntry::leave() {
  // After an applied value this is the new one, after cancelling the old one.
  if (row_) row_->stage(row_->value());
  free();
}

}  // namespace tess
