#include "engine/ui/controls/number_field.hpp"

#include <cmath>
#include <utility>

#include "engine/core/text.hpp"
#include "engine/scene/timer.hpp"

namespace tess {

namespace {

constexpr double ARROWS = 26;                       // units wide
constexpr double FIRST_DELAY = 0.4, REPEAT = 0.07;  // seconds

// As many decimals as the step has.
int decimals(double step) {
  int count = 0;
  while (count < 6 && std::abs(step - std::round(step)) > 1e-6) step *= 10, ++count;
  return count;
}

}  // namespace

NumberField::NumberField() : field_(add<TextField>("field")) {
  set_touch(Touch::PASS);
  field_.set_keyboard(Window::Keyboard::DECIMAL);
  field_.focus_entered.connect(this, [this] {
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
  const std::optional<double> typed = Text::to_real(Text::trim(field_.text()));
  const Handle<NumberField> self = this;
  if (typed) change(*typed);
  if (self) show(false);
}

void NumberField::change(double value) {
  value = clamp(value, low_, high_);
  if (value == value_) return;
  value_ = value;
  show(field_.has_focus());
  changed.emit(value);
}

void NumberField::step(int direction) {
  if (disabled_) return;
  const double steps = (value_ - low_) / step_;
  const double next = direction > 0 ? std::floor(steps + 1e-6) + 1 : std::ceil(steps - 1e-6) - 1;
  change(low_ + next * step_);
}

void NumberField::hold(int turn, double delay) {
  after(delay, this, [this, turn] {
    if (turn != hold_turn_ || held_ == 0) return;
    const Handle<NumberField> self = this;
    stepped_ = true;
    step(held_);
    if (self) hold(turn, REPEAT);
  });
}

int NumberField::arrow_at(const Vec2& point) const {
  if (point.x < size().x - ARROWS || !bounds().contains(point)) return 0;
  return point.y < size().y / 2 ? 1 : -1;
}

bool NumberField::pointer(const Pointer& event) {
  switch (event.kind) {
    case Pointer::DOWN: {
      held_ = event.main() && !disabled_ ? arrow_at(event.at) : 0;
      if (held_ == 0) return false;
      redraw();
      const Handle<NumberField> self = this;
      stepped_ = !event.is_finger();  // that may only be scrolling
      if (stepped_) step(held_);
      if (self) hold(++hold_turn_, FIRST_DELAY);
      return true;
    }
    case Pointer::UP: {
      const int arrow = std::exchange(held_, 0);
      redraw();
      if (!stepped_) step(arrow);
      return true;
    }
    case Pointer::CANCELLED:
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
  return field_.minimum_width() + ARROWS;
}

double NumberField::content_height(double width) const {
  return field_.minimum_height(width);
}

void NumberField::arrange() {
  put(field_, {{0, 0}, {size().x - ARROWS + 1, size().y}});
}

void NumberField::draw_over(Canvas& canvas) {
  BoxStyle box = look(Look::BOX);
  const Rect area{{size().x - ARROWS, 0}, size()};
  canvas.box(area, box);
  const double middle = std::floor(size().y / 2), x = area.center().x;
  canvas.line({area.low.x, middle}, {area.high.x, middle}, box.line);
  for (int way : {1, -1}) {
    const double y = middle - way * size().y / 4;
    const Color color = look(disabled_      ? Look::TEXT_DISABLED
                             : held_ == way ? Look::TEXT_PRESSED
                                            : Look::TEXT);
    canvas.polyline(std::array{Vec2(x - 4, y + way * 2), Vec2(x, y - way * 2), Vec2(x + 4, y + way * 2)},
                    color, 1.5);
  }
}

}  // namespace tess
