/*
 * Draws a push button and turns pointer and key events into presses, with a check box and a switch
 * built on top that add their own marks. A press sets a held flag and emits went_down; its end
 * goes through let_go(), which emits went_up and, if the press counts, calls act() to toggle and
 * emit pressed. The look follows from state(), worked out from those flags whenever it is asked
 * for. Listeners may destroy the button, so code that goes on after a signal checks a Handle
 * first.
 */
#include "engine/ui/controls/button.hpp"

#include "engine/core/kind_table.hpp"
#include "engine/ui/interface.hpp"

namespace tess {

Button::Button(std::string_view text) {
  text_.text = text;
  set_focus(Focus::ALL);
}

std::span<const std::string_view> Button::kinds() const {
  static constexpr std::string_view KINDS[] = {"Button"};
  return KINDS;
}

// ---- What it shows

void Button::set_text(std::string_view text) {
  if (text_.text == text) return;
  text_.text = text;
  look_changed();
}

void Button::set_icon(TextureRef icon) {
  if (icon_ == icon) return;
  icon_ = std::move(icon);
  look_changed();
}

// Moves the content within the same room, so a redraw is enough; text, icon and wrapping change
// the needed size and go through look_changed().
void Button::set_align(Align align) {
  align_ = align;
  redraw();
}

void Button::set_ellipsis(bool ellipsis) {
  text_.ellipsis = ellipsis;
  look_changed();
}

void Button::set_wrap(Wrap wrap, int most_lines) {
  text_.wrap = wrap;
  text_.most_lines = most_lines;
  look_changed();
}

// The margins of the box still count when it is not drawn, so the content stays where it is.
void Button::set_flat(bool flat) {
  flat_ = flat;
  redraw();
}

void Button::show_pressed(bool shown) {
  shown_pressed_ = shown;
  redraw();
}

// ---- Size

Vec2 Button::icon_size() const {
  if (!icon_) return {0, 0};
  const Vec2 size(icon_->width(), icon_->height());
  const double most = look(Look::ICON_WIDTH);
  // Shrinks in proportion and does not enlarge: 64 by 32 with a limit of 16 gives 16 by 8. A limit
  // of 0 means none.
  return most > 0 && size.x > most ? size * (most / size.x) : size;
}

double Button::text_room(double width) const {
  const double gap = icon_ && !text_.text.empty() ? look(Look::GAP) : 0;
  return width - box().margins.sum().x - mark_room().sum().x - icon_size().x - gap;
}

double Button::content_width() const {
  // For width 0 the room is minus everything beside the text, so subtracting it adds that up:
  // margins of 20, an icon of 16 and a gap of 4 give -40, and a text of 60 then needs 100.
  return text_.width_in(*this) - text_room(0);
}

double Button::content_height(double width) const {
  const double text = text_.text.empty() ? 0 : text_.lines(*this, text_room(width)).size().y;
  return std::max(text, icon_size().y) + box().margins.sum().y + mark_room().sum().y;
}

// ---- Drawing

Button::State Button::state() const {
  if (disabled_) return State::DISABLED;
  if (on_ || shown_pressed_ || held_by_key_ || (held_ && inside_)) return State::PRESSED;
  return hovered() && !held_ ? State::HOVERED : State::NORMAL;
}

const BoxStyle& Button::box() const {
  constexpr PerKind<State, LookEntry<BoxStyle>> BOXES(
      {Look::BOX, Look::BOX_HOVERED, Look::BOX_PRESSED, Look::BOX_DISABLED});
  return look(BOXES[state()]);
}

Color Button::text_color() const {
  constexpr PerKind<State, LookEntry<Color>> COLORS(
      {Look::TEXT, Look::TEXT_HOVERED, Look::TEXT_PRESSED, Look::TEXT_DISABLED});
  // The focus color replaces only the normal one; hovered, pressed and disabled keep theirs.
  const bool focused = state() == State::NORMAL && shows_focus();
  return look(focused ? Look::TEXT_FOCUSED : COLORS[state()]);
}

Color Button::icon_color() const {
  constexpr PerKind<State, LookEntry<Color>> COLORS(
      {Look::ICON, Look::ICON_HOVERED, Look::ICON_PRESSED, Look::ICON_DISABLED});
  const bool focused = state() == State::NORMAL && shows_focus();
  return look(focused ? Look::ICON_FOCUSED : COLORS[state()]);
}

void Button::draw(Canvas& canvas) {
  const BoxStyle& style = box();
  if (!flat_ || state() != State::NORMAL) canvas.box(bounds(), style);
  const Rect inside{style.margins.corner(), size() - Vec2(style.margins.right, style.margins.bottom)};
  // The marks get the whole area inside the margins; icon and text then keep clear of them by
  // mark_room().
  draw_marks(canvas, inside);

  const Sides marks = mark_room();
  const Rect room{inside.low + marks.corner(), inside.high - Vec2(marks.right, marks.bottom)};
  const Vec2 icon = icon_size();
  const TextLayout& layout = text_.lines(*this, text_room(size().x));
  const double gap = icon_ && !text_.text.empty() ? look(Look::GAP) : 0;
  const double used = icon.x + gap + layout.size().x, rest = room.high.x - room.low.x - used;
  // Centered content that is too wide starts at the low edge instead of running out on both sides.
  // A room of 200 with 120 used starts at 40.
  double x = room.low.x + (align_ == Align::BEGIN ? 0
                           : align_ == Align::END ? rest
                                                  : std::max(rest / 2, 0.0));
  const double middle = (room.low.y + room.high.y) / 2;
  if (icon_) canvas.picture(icon_, Rect::at({x, middle - icon.y / 2}, icon), icon_color());
  x += icon.x + gap;
  canvas.text(Vec2(x, middle - layout.size().y / 2), layout, text_look(text_color()));
  if (shows_focus()) canvas.box(bounds(), look(Look::BOX_FOCUSED));
}

// ---- Being pressed

void Button::set_disabled(bool disabled) {
  if (disabled_ == disabled) return;
  disabled_ = disabled;
  redraw();
  if (!disabled) return;
  // let_go() emits went_up, and a listener may destroy this button. disabled_ is set already, so
  // nothing counts as a press any more.
  const Handle<Button> self = this;
  let_go(false);
  if (self) release_focus();
}

void Button::set_toggles(bool toggles) {
  toggles_ = toggles;
}

void Button::set_on(bool on) {
  if (on_ == on) return;
  on_ = on;
  redraw();
  // Only switching on reaches the others. Their set_on(false) returns here, so the calls do not go
  // round in circles. No signal is sent; toggled comes from act() alone.
  if (!on || !group_) return;
  for (const Handle<Button>& other : group_->members_)
    if (other && other != this) other->set_on(false);
}

void Button::set_group(const std::shared_ptr<ButtonGroup>& group) {
  toggles_ = true;
  group_ = group;
  if (!group) return;
  std::erase_if(group->members_, [](const auto& member) { return !member; });
  group->members_.push_back(this);
}

void Button::act() {
  const Handle<Button> self = this;
  // Pressing the active button of a group leaves it on and skips toggled, but pressed is still
  // emitted.
  const bool stays = group_ && on_;  // one of a group is switched off by another
  if (toggles_ && !stays) {
    set_on(!on_);
    toggled.emit(on_);
  }
  if (self) pressed.emit();
}

bool Button::pointer(const Pointer& event) {
  const bool inside = bounds().contains(event.at);
  switch (event.kind) {
    case Pointer::DOWN:
      if (!event.main()) return false;
      // Used up without effect, so that the press does not go on to the parent.
      if (disabled_) return true;
      held_ = inside_ = true;
      redraw();
      went_down.emit();
      return true;
    case Pointer::DRAG:
      if (inside_ != inside) redraw();
      inside_ = inside;
      return true;
    case Pointer::UP:
      let_go(inside);
      return true;
    case Pointer::CANCELLED:
      let_go(false);
      return true;
    default:
      return false;
  }
}

void Button::let_go(bool acts) {
  if (!held_ && !held_by_key_) return;
  // Cleared before the signal, so a listener that ends the press again, for instance by disabling
  // the button, finds nothing held and went_up is told once.
  held_ = inside_ = held_by_key_ = false;
  redraw();
  const Handle<Button> self = this;
  went_up.emit();
  // self has to be tested first, as disabled_ can be read only while the button lives; the
  // listener may also have just disabled it.
  if (self && acts && !disabled_) act();
}

bool Button::key(InputEvent& event) {
  const bool presses =
      event.kind == InputEvent::KEY &&
      (event.key == KeyCode::ENTER || event.key == KeyCode::SPACE || event.key == KeyCode::KEYPAD_ENTER);
  if (!presses || disabled_ || event.ctrl || event.alt) return false;
  if (!event.pressed) {
    // The key went down elsewhere, perhaps before the focus came here, so its release is not a
    // press of this button.
    if (!held_by_key_) return false;
    let_go(true);
  } else if (!event.repeat && !held_) {
    held_by_key_ = true;
    redraw();
    went_down.emit();
  }
  return true;
}

void Button::focus_changed(bool focused) {
  // The release of the key will go to another control, so the press ends here without acting.
  if (!focused && held_by_key_) let_go(false);
}

// ---- Check box and switch

CheckBox::CheckBox(std::string_view text) : Button(text) {
  set_toggles(true);
  set_align(Align::BEGIN);
}

std::span<const std::string_view> CheckBox::kinds() const {
  // Button comes second, so a theme without values for check boxes still styles them as buttons.
  static constexpr std::string_view KINDS[] = {"CheckBox", "Button"};
  return KINDS;
}

void CheckBox::draw_marks(Canvas& canvas, const Rect& area) {
  constexpr double SIDE = 18;
  // Rounded down to whole units: in an area 31 high the box starts at 6, not 6.5. The points of
  // the tick are measured from this corner and fit a side of 18 only.
  const Vec2 corner{area.low.x, std::floor((area.low.y + area.high.y - SIDE) / 2)};
  const Color mark = disabled() ? look(Look::TEXT_DISABLED) : look(Look::MARK);
  const Color edge = on() || state() == State::HOVERED ? mark : lerp(look(Look::TEXT_DISABLED), mark, 0.15);
  canvas.box(Rect::at(corner, {SIDE, SIDE}), {.fill = on() ? mark.with_alpha(0.22) : Color{0, 0, 0, 0.25},
                                              .line = edge,
                                              .border = Sides::all(1),
                                              .radius = 2});
  if (!on()) return;
  const Vec2 tick[] = {corner + Vec2(4.3, 9.4), corner + Vec2(7.7, 12.8), corner + Vec2(13.8, 5.6)};
  canvas.polyline(tick, mark, 2);
}

Switch::Switch(std::string_view text) : Button(text) {
  set_toggles(true);
  set_align(Align::BEGIN);
}

std::span<const std::string_view> Switch::kinds() const {
  static constexpr std::string_view KINDS[] = {"Switch", "Button"};
  return KINDS;
}

void Switch::draw_marks(Canvas& canvas, const Rect& area) {
  constexpr Vec2 SIZE{38, 20};
  const Rect track =
      Rect::at({area.high.x - SIZE.x, std::floor((area.low.y + area.high.y - SIZE.y) / 2)}, SIZE);
  const Color mark = disabled() ? look(Look::TEXT_DISABLED) : look(Look::MARK);
  const Color quiet = look(Look::TEXT_DISABLED);
  canvas.box(track, {.fill = on() ? mark.with_alpha(0.35) : Color{0, 0, 0, 0.3},
                     .line = on() ? mark : quiet,
                     .border = Sides::all(1),
                     .radius = SIZE.y / 2});
  const double middle = track.center().y;
  // The knob's center lies half the track height from either end, at 10 or 28 of 38, which leaves
  // 4 units around its radius of 6.
  canvas.circle({on() ? track.high.x - SIZE.y / 2 : track.low.x + SIZE.y / 2, middle}, 6,
                on() ? mark : quiet);
}

}  // namespace tess
