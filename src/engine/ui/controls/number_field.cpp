/*
 * Joins a text field and two arrows, or two wide keys on phones, into one number input. Typing,
 * arrows and the up and down keys all end in change, which limits the value to the range and emits
 * changed only if it differs. set_value and set_range skip that path and stay silent. The field
 * shows the unit only while it is not being edited. Presses repeat through timers that check
 * whether their press is still the current one.
 */
#include "engine/ui/controls/number_field.hpp"

#include <cmath>
#include <utility>

#include "engine/core/half_width.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/timer.hpp"

namespace tess {

namespace {

constexpr double ARROWS = 26, KEY = 44;             // units wide
constexpr double FIRST_DELAY = 0.4, REPEAT = 0.07;  // seconds

// For fingers two keys stand side by side in place of the arrows.
bool has_keys() {
  return RunFacts::has("mobile");
}

double arrows_width() {
  return has_keys() ? 2 * KEY : ARROWS;
}

// As many decimals as the step has.
int decimals(double step) {
  // A step of 0.25 becomes 2.5 and then 25, so it has 2 decimals. The limit of 6 ends the loop for
  // steps such as 1/3.
  int count = 0;
  while (count < 6 && std::abs(step - std::round(step)) > 1e-6) step *= 10, ++count;
  return count;
}

}  // namespace

NumberField::NumberField() : field_(add<TextField>("field")) {
  set_touch(Touch::PASS);
  field_.set_keyboard(Window::Keyboard::DECIMAL);
  field_.focus_entered.connect(this, [this] {
    // Rewrites the text without its unit, so that only the number is selected and edited.
    show(true);
    field_.select_all();
    field_.keep_selection();
  });
  field_.focus_left.connect(this, &NumberField::commit);
  show(false);
}

std::span<const std::string_view> NumberField::kinds() const {
  static constexpr std::string_view KINDS[] = {"NumberField", "TextField"};
  return KINDS;
}

void NumberField::set_range(double low, double high, double step) {
  low_ = low;
  // An upper end below the lower one is raised to it, so clamp gets an ordered range. The present
  // value is not limited here, only at the next change.
  high_ = std::max(low, high);
  step_ = step;
  show(field_.has_focus());
}

void NumberField::set_value(double value) {
  value_ = value;
  show(field_.has_focus());
}

void NumberField::set_unit(std::string_view unit) {
  unit_ = unit;
  show(field_.has_focus());
}

void NumberField::set_disabled(bool disabled) {
  disabled_ = disabled;
  field_.set_read_only(disabled);
  redraw();
}

std::string NumberField::written(bool with_unit) const {
  return Text::format("%." + std::to_string(decimals(step_)) + "f", value_) + (with_unit ? unit_ : "");
}

void NumberField::show(bool editing) {
  field_.set_text(written(!editing));
}

// ---- Changing

void NumberField::commit() {
  const std::optional<double> typed = Text::to_real(Text::trim(Text::half_width(field_.text())));
  // Handlers of changed may delete this field, so it is checked before show.
  const Handle<NumberField> self = this;
  if (typed) change(*typed);
  // Brings back the unit, and the old number where the text could not be read.
  if (self) show(false);
}

void NumberField::change(double value) {
  value = clamp(value, low_, high_);
  if (value == value_) return;
  value_ = value;
  // Shown before the signal, so handlers find value and text already up to date.
  show(field_.has_focus());
  changed.emit(value);
}

void NumberField::step(int direction) {
  if (disabled_) return;
  // Steps lie on a grid that starts at low_. With low 0 and step 5, a value of 7 is at 1.4 and
  // goes up to 10 or down to 5.
  const double steps = (value_ - low_) / step_;
  // The small tolerance counts a value just beside a grid line as on it. 0.3 / 0.1 comes out
  // slightly below 3, and a bare floor plus 1 would lead back to 0.3.
  const double next = direction > 0 ? std::floor(steps + 1e-6) + 1 : std::ceil(steps - 1e-6) - 1;
  change(low_ + next * step_);
}

void NumberField::hold(int turn, double delay) {
  after(delay, this, [this, turn] {
    // A timer from an earlier press may fire during a new one; its turn is then out of date and
    // the chain ends. A release sets held_ to 0 and ends it as well.
    if (turn != hold_turn_ || held_ == 0) return;
    const Handle<NumberField> self = this;
    // Set before the step, so the release does not add another one.
    stepped_ = true;
    step(held_);
    if (self) hold(turn, REPEAT);
  });
}

int NumberField::arrow_at(const Vec2& point) const {
  if (point.x < size().x - arrows_width() || !bounds().contains(point)) return 0;
  // The minus key is on the left and the plus key at the right edge, each KEY wide.
  if (has_keys()) return point.x < size().x - KEY ? -1 : 1;
  return point.y < size().y / 2 ? 1 : -1;
}

bool NumberField::pointer(const Pointer& event) {
  switch (event.kind) {
    case Pointer::DOWN: {
      held_ = event.main() && !disabled_ ? arrow_at(event.at) : 0;
      if (held_ == 0) return false;
      redraw();
      const Handle<NumberField> self = this;
      // A mouse steps at once. A finger steps on release or when the first delay is over,
      // whichever comes first.
      stepped_ = !event.is_finger();  // that may only be scrolling
      if (stepped_) step(held_);
      // The step above may have deleted this field through a handler of changed.
      if (self) hold(++hold_turn_, FIRST_DELAY);
      return true;
    }
    case Pointer::UP: {
      const int arrow = std::exchange(held_, 0);
      redraw();
      // A short tap by a finger makes its one step here.
      if (!stepped_) step(arrow);
      return true;
    }
    case Pointer::CANCELLED:
      // Nothing is stepped, so a touch that is cancelled before the first delay leaves the number
      // as it was.
      held_ = 0;
      redraw();
      return true;
    case Pointer::DRAG:
      return true;
    default:
      return false;
  }
}

bool NumberField::key(InputEvent& event) {
  if (event.kind != InputEvent::KEY || !event.pressed) return false;
  if (event.key != KeyCode::UP && event.key != KeyCode::DOWN) return false;
  step(event.key == KeyCode::UP ? 1 : -1);
  return true;
}

// ---- Look

double NumberField::content_width() const {
  return field_.minimum_width() + arrows_width();
}

double NumberField::content_height(double width) const {
  return std::max(field_.minimum_height(width), has_keys() ? KEY : 0);
}

void NumberField::arrange() {
  // One unit wider than the space left of the arrows, so the two frames overlap instead of drawing
  // a double line.
  put(field_, {{0, 0}, {size().x - arrows_width() + 1, size().y}});
}

void NumberField::draw_over(Canvas& canvas) {
  const BoxStyle& box = look(Look::BOX);
  const Rect area{{size().x - arrows_width(), 0}, size()};
  canvas.box(area, box);
  const Vec2 middle = glm::floor(area.center());
  const bool keys = has_keys();
  canvas.line(keys ? Vec2(middle.x, area.low.y) : Vec2(area.low.x, middle.y),
              keys ? Vec2(middle.x, area.high.y) : Vec2(area.high.x, middle.y), box.line);
  for (const int way : {1, -1}) {
    const Color color = look(disabled_      ? Look::TEXT_DISABLED
                             : held_ == way ? Look::TEXT_PRESSED
                                            : Look::TEXT);
    if (keys) {
      // The centres of the two keys are half a key, 22 units, to either side of the middle.
      const Vec2 sign = middle + Vec2(way * KEY / 2, 0);
      canvas.line(sign - Vec2(6, 0), sign + Vec2(6, 0), color, 1.5);
      if (way > 0) canvas.line(sign - Vec2(0, 6), sign + Vec2(0, 6), color, 1.5);
      continue;
    }
    // Way 1 puts the tip a quarter of the height above the centre and way −1 the same below; the
    // same sign turns the arrow over.
    const Vec2 tip = area.center() - Vec2(0, way * size().y / 4);
    canvas.polyline(std::array{tip + Vec2(-4, way * 2), tip - Vec2(0, way * 2), tip + Vec2(4, way * 2)},
                    color, 1.5);
  }
}

}  // namespace tess
