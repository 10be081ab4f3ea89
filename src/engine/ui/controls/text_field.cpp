/*
 * Shows an editable text inside a box and turns presses, drags, the wheel and keys into edits of
 * it. Input changes the TextEdit, then edited() asks for a redraw, restarts the caret's blinking
 * and, if the text changed, tells listeners. Drawing calls settle() before anything is placed,
 * which brings the scroll offset in line with the current text, room and caret. Places are
 * converted between bytes and points by place_of() and byte_at(), both through the cached layout
 * of what is shown, which can differ from the stored text by dots or by composed input.
 */
#include "engine/ui/controls/text_field.hpp"

#include <cmath>

#include "engine/core/text.hpp"
#include "engine/scene/timer.hpp"
#include "engine/ui/interface.hpp"

namespace tess {

namespace {

constexpr double BLINK = 0.53;  // seconds
constexpr double CLEAR_WIDTH = 26, CARET_WIDTH = 1.5;
constexpr int LEAST_LINES = 3;  // of a field for many
constexpr double NOTCH = 48;    // units a turn of the wheel moves
constexpr std::string_view DOT = "•";

}  // namespace

TextField::TextField(std::string_view text) {
  set_focus(Focus::ALL);
  set_clip(true);
  edit_.set_text(text);
}

std::span<const std::string_view> TextField::kinds() const {
  static constexpr std::string_view KINDS[] = {"TextField"};
  return KINDS;
}

// ---- What is set

void TextField::set_text(std::string_view text) {
  // Setting the same text again must not throw away the caret, the selection and the scrolled
  // place.
  if (edit_.text == text) return;
  edit_.set_text(text);
  offset_ = {0, 0};
  edited(false);
}

void TextField::set_placeholder(std::string_view text) {
  placeholder_ = text;
  redraw();
}

void TextField::set_limit(int characters) {
  edit_.limit = characters;
}

void TextField::set_secret(bool secret) {
  edit_.secret = secret;
  redraw();
}

void TextField::set_read_only(bool read_only) {
  edit_.read_only = read_only;
  redraw();
}

void TextField::set_clear_button(bool shown) {
  clear_button_ = shown;
  redraw();
}

void TextField::set_many_lines(bool on) {
  edit_.many_lines = on;
  content_changed();
  redraw();
}

void TextField::insert(std::string_view text) {
  edit_.insert(text);
  edited(false);
}

void TextField::select_all() {
  edit_.select_all();
  edited(false);
}

void TextField::keep_selection() {
  keeps_selection_ = true;
  // The flag has to outlast the press being handled, and no more, or later presses couldn't set
  // the caret either.
  call_later(this, [this] { keeps_selection_ = false; });
}

void TextField::set_caret(std::size_t byte) {
  edit_.move(byte, false);
  edited(false);
}

// ---- Places

double TextField::content_width() const {
  return look(Look::BOX).margins.sum().x + 4 * look(Look::FONT_SIZE);
}

double TextField::content_height(double) const {
  const double line = look(Look::FONT)->line_height(look(Look::FONT_SIZE));
  return line * (edit_.many_lines ? LEAST_LINES : 1) + look(Look::BOX).margins.sum().y;
}

Rect TextField::text_area() const {
  const Sides& margins = look(Look::BOX).margins;
  Rect area{margins.corner(), size() - Vec2(margins.right, margins.bottom)};
  // The room is kept even while the button is hidden, so the text doesn't shift or wrap anew when
  // the first letter makes it appear.
  if (clear_button_) area.high.x -= CLEAR_WIDTH;
  if (!edit_.many_lines) {  // in the middle
    const double rest = area.size().y - look(Look::FONT)->line_height(look(Look::FONT_SIZE));
    area = {area.low + Vec2(0, rest / 2), area.high - Vec2(0, rest / 2)};
  }
  return area;
}

Rect TextField::clear_area() const {
  if (!clear_button_ || edit_.text.empty() || edit_.read_only) return {};
  return {{size().x - CLEAR_WIDTH - look(Look::BOX).margins.right, 0}, size()};
}

std::string TextField::shown() const {
  std::string text;
  if (edit_.secret)
    for (std::size_t i = Text::length(edit_.text); i > 0; --i) text += DOT;
  else
    text = edit_.text;
  // Composed text sits at the caret, but behind the dots of a secret text, where a byte offset
  // into the real text would not fit.
  if (!composing_.empty()) text.insert(edit_.secret ? text.size() : edit_.caret, composing_);
  return text;
}

const TextLayout& TextField::layout() const {
  lines_.text = shown();
  lines_.wrap = edit_.many_lines ? Wrap::WORDS_FIRST : Wrap::NONE;
  // The caret's width is held back so that it still has room behind a full line; farthest() adds
  // it again.
  return lines_.lines(*this, text_area().size().x - CARET_WIDTH);
}

Vec2 TextField::place_of(std::size_t byte) const {
  const TextLayout& lines = layout();
  // Each character of a secret text is one dot, so the count of characters before a byte is the
  // dot's index. Two letters of two bytes each put byte 4 at dot 2.
  if (edit_.secret) return lines.caret(Text::length(std::string_view(edit_.text).substr(0, byte)));
  return lines.caret(lines.text()->cluster_at(byte));
}

std::size_t TextField::byte_at(const Vec2& point) const {
  const TextLayout& lines = layout();
  const std::size_t cluster = lines.nearest(point - text_area().low + offset_);
  if (edit_.secret) return Text::first(edit_.text, cluster).size();
  // Composed input makes the shown text longer than the stored one, so a point over it could give
  // a byte past the end.
  return std::min(lines.text()->byte(cluster), edit_.text.size());
}

Vec2 TextField::farthest() const {
  return glm::max(layout().size() + Vec2(CARET_WIDTH, 0) - text_area().size(), Vec2(0.0));
}

// Text, room or caret may have changed.
void TextField::settle() {
  // The order matters: following the end comes first, a moved caret may then pull the view
  // elsewhere, and the clamp below has the last word when text or room has shrunk.
  if (follows_end_ && !left_end_) offset_ = farthest();
  const Vec2 room = text_area().size();
  if (std::exchange(caret_moved_, false) && has_focus()) {
    const Vec2 caret = place_of(edit_.caret + (edit_.secret ? 0 : composing_.size()));
    const Vec2 end = caret + Vec2(CARET_WIDTH, look(Look::FONT)->line_height(look(Look::FONT_SIZE)));
    // Moves the view just far enough to hold the caret. With 100 units of room and a caret from
    // 130 to 131.5, an offset of 0 becomes 31.5; if the caret then goes to 10, it becomes 10.
    offset_ = glm::min(glm::max(offset_, end - room), caret);
  }
  offset_ = glm::clamp(offset_, Vec2(0.0), farthest());
  // Two units of slack still count as the end, so a tiny remainder doesn't stop a field from
  // following new lines.
  left_end_ = offset_.y < farthest().y - 2;
}

bool TextField::turn(double units) {
  settle();
  const double before = offset_.y;
  offset_.y = clamp(before + units, 0, farthest().y);
  left_end_ = offset_.y < farthest().y - 2;
  redraw();
  return offset_.y != before;
}

bool TextField::at_end() {
  settle();
  return !left_end_;
}

void TextField::go_on_with(std::string text, std::size_t cut) {
  edit_.text = std::move(text);
  // Both ends move back with the text and stop at 0: after a cut of 8 bytes, a caret at 20 goes to
  // 12 and an anchor at 5 to 0. The subtraction is unsigned and would wrap without the inner
  // minimum.
  edit_.select(edit_.anchor - std::min(edit_.anchor, cut), edit_.caret - std::min(edit_.caret, cut));
  redraw();
}

// ---- Drawing

void TextField::draw(Canvas& canvas) {
  const bool focused = has_focus();
  canvas.box(bounds(), look(edit_.read_only ? Look::BOX_READ_ONLY : Look::BOX));
  settle();
  const Rect area = text_area();
  const Vec2 corner = area.low - glm::round(offset_);

  if (focused && edit_.has_selection()) draw_selection(canvas, corner);
  // It asks for the shown text, not the stored one, so the placeholder also gives way to input
  // still being composed.
  if (shown().empty()) {
    const TextLayout hint(shape(look(Look::FONT), placeholder_),
                          {.size = look(Look::FONT_SIZE),
                           .width = area.size().x,
                           .wrap = edit_.many_lines ? Wrap::WORDS_FIRST : Wrap::NONE,
                           .ellipsis = true});
    canvas.text(area.low, hint, {look(Look::PLACEHOLDER)});
  } else {
    TextLook text_look =
        this->text_look(look(edit_.read_only && !edit_.many_lines ? Look::TEXT_DISABLED : Look::TEXT));
    text_look.runs = runs_;
    // Lines out of sight cost nothing.
    const TextLayout& lines = layout();
    const double pitch = lines.size().y / double(lines.lines().size());
    const auto first = std::size_t(std::max(0.0, std::floor((offset_.y - area.low.y) / pitch)));
    const auto end = std::size_t(std::ceil((offset_.y + size().y) / pitch));
    canvas.lines(corner, lines, std::min(first, lines.lines().size()), std::min(end, lines.lines().size()),
                 text_look);
  }
  if (focused && !edit_.read_only) draw_caret(canvas, corner);

  if (const Rect clear = clear_area(); !clear.empty()) {
    const Vec2 middle = clear.center();
    const Color color = look(Look::PLACEHOLDER);
    canvas.line(middle - Vec2(4.5, 4.5), middle + Vec2(4.5, 4.5), color, 1.5);
    canvas.line(middle + Vec2(-4.5, 4.5), middle + Vec2(4.5, -4.5), color, 1.5);
  }
  if (edit_.many_lines && farthest().y > 0) {
    // The bar's height is the visible share of the text, but at least 20 units. Its travel is what
    // remains of the track, so it touches the bottom exactly when the offset is at its farthest.
    const double whole = size().y - 6, height = std::max(20.0, whole * area.size().y / layout().size().y);
    const double y = 3 + (whole - height) * offset_.y / farthest().y;
    canvas.box({{size().x - 6, y}, {size().x - 3, y + height}},
               {.fill = look(Look::TEXT_DISABLED), .radius = 1.5});
  }
  if (focused && (!edit_.read_only || surface()->interface()->focus_shown()))
    canvas.box(bounds(), look(Look::BOX_FOCUSED));
}

void TextField::draw_selection(Canvas& canvas, const Vec2& corner) const {
  const TextLayout& lines = layout();
  const double height = look(Look::FONT)->line_height(look(Look::FONT_SIZE));
  const Vec2 from = place_of(edit_.begin()), to = place_of(edit_.end());
  for (const TextLine& line : lines.lines()) {
    const double top = line.baseline - look(Look::FONT)->ascent(look(Look::FONT_SIZE));
    if (top < from.y || top > to.y) continue;
    // The first line starts at the selection's start and the last stops at its end. Lines between
    // are filled whole, with 4 units more, so that selected empty lines can be seen too.
    const double left = top == from.y ? from.x : 0, right = top == to.y ? to.x : line.x + line.width + 4;
    canvas.fill(Rect{{left, top}, {right, top + height}}.moved(corner), look(Look::SELECTION));
  }
}

void TextField::draw_caret(Canvas& canvas, const Vec2& corner) const {
  const double height = look(Look::FONT)->line_height(look(Look::FONT_SIZE));
  const Vec2 from = corner + place_of(edit_.caret);
  // The caret stands behind the composed text, and the line below runs from where that text began.
  // A secret text has both at the stored caret.
  const Vec2 at = edit_.secret ? from : corner + place_of(edit_.caret + composing_.size());
  if (!composing_.empty())
    canvas.line({from.x, at.y + height - 1}, {at.x, at.y + height - 1}, look(Look::CARET));
  if (caret_shown_) canvas.fill(Rect::at(at + Vec2(0, 1), {CARET_WIDTH, height - 2}), look(Look::CARET));
}

// ---- Editing

void TextField::edited(bool text_changed) {
  caret_moved_ = true;
  redraw();
  if (has_focus()) blink(++blink_turn_);
  // Listeners are told last, when the field's own state is already up to date.
  if (text_changed) changed.emit(edit_.text);
}

// The caret is shown at once after everything that happens to it.
void TextField::blink(int turn) {
  // A higher turn number retires the timers of earlier ones. If typing raises it from 4 to 5, a
  // pending timer of turn 4 finds the mismatch and ends, so just one chain keeps blinking.
  if (turn != blink_turn_ || !has_focus()) return;
  caret_shown_ = true;
  redraw();
  after(BLINK, this, [this, turn] {
    if (turn != blink_turn_) return;
    caret_shown_ = false;
    redraw();
    after(BLINK, this, [this, turn] { blink(turn); });
  });
}

void TextField::focus_changed(bool focused) {
  composing_.clear();
  selecting_ = scrolling_ = false;
  Window& window = surface()->interface()->window();
  if (focused) {
    if (!edit_.read_only) window.set_keyboard(keyboard_, screen_rect());
    // Focus brings the caret into view, except in read-only text, where the reader's scrolled
    // place is kept.
    caret_moved_ = !edit_.read_only;
    blink(++blink_turn_);
  } else {
    // This ends the blinking, as no pending timer has the new number.
    ++blink_turn_;
    edit_.anchor = edit_.caret;
    window.set_keyboard(Window::Keyboard::NONE);
  }
}

namespace {

// Far enough to be meant, and not on the way up or down a page.
bool moves_sideways(const Vec2& travelled) {
  constexpr double MEANT = 11;
  return std::abs(travelled.x) > MEANT && std::abs(travelled.x) > std::abs(travelled.y);
}

}  // namespace

bool TextField::pointer(const Pointer& event) {
  switch (event.kind) {
    case Pointer::DOWN:
      if (!event.main()) return false;
      if (clear_area().contains(event.at)) {
        edit_.set_text({});
        edited(true);
        return true;
      }
      touched_.reset();
      if (keeps_selection_) return true;
      // A finger's press may become a scroll or a sideways selection, so the caret waits for the
      // release. In a single line, a double tap goes on to select a word.
      if (event.is_finger() && (edit_.many_lines || event.clicks < 2)) {  // a tap sets the caret
        touched_ = event.at;
        scrolling_ = false;
        return true;
      }
      if (event.clicks == 2)
        edit_.select_word(byte_at(event.at));
      else if (event.clicks > 2)
        edit_.select_all();
      else
        edit_.move(byte_at(event.at), event.shift);
      // After a double or triple click, dragging must not replace the chosen word or text with a
      // new selection.
      selecting_ = event.clicks < 2;
      edited(false);
      return true;
    case Pointer::DRAG:
      if (selecting_) {
        edit_.move(byte_at(event.at), true);
        edited(false);
      } else if (edit_.many_lines && event.is_finger()) {
        // The drag is kept only if there is something to scroll.
        scrolling_ = scrolling_ || (std::abs(event.moved.y) > 0 && farthest().y > 0);
        turn(-event.moved.y);
      } else if (touched_ && moves_sideways(event.at - *touched_)) {
        grab_focus();
        edit_.move(byte_at(*touched_), false);
        edit_.move(byte_at(event.at), true);
        // This comes after taking the focus, because focus_changed() resets the flag.
        selecting_ = true;
        edited(false);
      }
      return true;
    case Pointer::UP:
      // What was neither a selection nor a scroll was a tap, and only now sets the caret.
      if (touched_ && !selecting_ && !scrolling_ && !keeps_selection_) {
        edit_.move(byte_at(event.at), false);
        edited(false);
      }
      [[fallthrough]];
    case Pointer::CANCELLED:
      selecting_ = scrolling_ = false;
      return true;
    case Pointer::WHEEL:
      return turn(-event.wheel.y * NOTCH);
    default:
      return false;
  }
}

void TextField::submit() {
  // A listener may destroy the field, so the handle is tested before members are used again. The
  // text is passed as a copy, which stays whole if a listener sets a new one.
  const Handle<TextField> self = this;
  submitted.emit(std::string(edit_.text));
  if (self && !keeps_editing_) release_focus();
}

bool TextField::move_between_lines(const InputEvent& event) {
  const double height = look(Look::FONT)->line_height(look(Look::FONT_SIZE));
  const Vec2 caret = place_of(edit_.caret);
  const auto at = [&](const Vec2& place) {
    // Undoes the shift that byte_at() applies and aims at the middle of the line's height, so that
    // rounding at its edge can't pick a neighbour.
    return byte_at(place + text_area().low - offset_ + Vec2(0.01, height / 2));
  };
  switch (event.key) {
    case KeyCode::HOME:
      edit_.move(event.ctrl ? 0 : at({0, caret.y}), event.shift);
      return true;
    case KeyCode::END:
      edit_.move(event.ctrl ? edit_.text.size() : at({1e6, caret.y}), event.shift);
      return true;
    case KeyCode::UP:
    case KeyCode::DOWN: {
      if (!edit_.many_lines) return false;
      const double y = caret.y + (event.key == KeyCode::UP ? -height : height);
      // Beyond the first or last line the caret goes to the start or end of the text. With three
      // lines of 20 units, Down from y 40 gives 60, which is no longer inside.
      edit_.move(y < 0 ? 0 : y >= layout().size().y ? edit_.text.size() : at({caret.x, y}), event.shift);
      return true;
    }
    default:
      return false;
  }
}

bool TextField::key(InputEvent& event) {
  if (event.kind == InputEvent::COMPOSING) {
    composing_ = edit_.read_only ? std::string() : event.text;
    caret_moved_ = true;
    redraw();
    return true;
  }
  if (event.kind == InputEvent::TEXT) {
    // The finished text replaces the composed one, so that must go first or both would be shown.
    composing_.clear();
    edited(edit_.insert(event.text));
    return true;
  }
  if (!event.pressed) return false;
  if (!composing_.empty()) return true;  // the input method has these keys
  const TextEdit::Answer answer = edit_.key(event);
  // The editor has the first say; only keys it ignores are tried as moves that need the layout.
  if (answer != TextEdit::Answer::IGNORED || move_between_lines(event)) {
    edited(answer == TextEdit::Answer::CHANGED);
    return true;
  }
  switch (event.key) {
    case KeyCode::ENTER:
    case KeyCode::KEYPAD_ENTER:
      // A held Enter goes on adding lines but submits just once.
      if (edit_.many_lines && !event.ctrl)
        edited(edit_.insert("\n"));
      else if (!event.repeat)
        submit();
      return true;
    case KeyCode::TAB:
    case KeyCode::ESCAPE:
    case KeyCode::UP:
    case KeyCode::DOWN:
      return false;
    default:
      return !event.ctrl && !event.alt && event.key < KeyCode::F1;  // letters are text here, not shortcuts
  }
}

}  // namespace tess
