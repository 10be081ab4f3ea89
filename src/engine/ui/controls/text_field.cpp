#include "engine/ui/controls/text_field.hpp"

#include <cmath>

#include "engine/core/text.hpp"
#include "engine/scene/timer.hpp"
#include "engine/ui/interface.hpp"

namespace tess {

namespace {

constexpr double BLINK = 0.53;  // seconds
constexpr double CLEAR_WIDTH = 26;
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
  if (edit_.text == text) return;
  edit_.set_text(text);
  offset_ = 0;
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

void TextField::set_align(Align align) {
  align_ = align;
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

void TextField::set_caret(std::size_t byte) {
  edit_.move(byte, false);
  edited(false);
}

// ---- Places

double TextField::content_width() const {
  return look(Look::BOX).margins.sum().x + 4 * look(Look::FONT_SIZE);
}

double TextField::content_height(double) const {
  return look(Look::FONT)->line_height(look(Look::FONT_SIZE)) + look(Look::BOX).margins.sum().y;
}

Rect TextField::text_area() const {
  const auto& margins = look(Look::BOX).margins;
  Rect area{margins.corner(), size() - Vec2(margins.right, margins.bottom)};
  if (clear_button_) area.high.x -= CLEAR_WIDTH;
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
  if (!composing_.empty()) text.insert(edit_.secret ? text.size() : edit_.caret, composing_);
  return text;
}

TextLayout TextField::layout() const {
  return {shape(look(Look::FONT), shown()), {.size = look(Look::FONT_SIZE)}};
}

double TextField::place_of(std::size_t byte) const {
  const auto lines = layout();
  const auto& text = *lines.text();
  const std::size_t cluster =
      edit_.secret ? Text::length(std::string_view(edit_.text).substr(0, byte)) : text.cluster_at(byte);
  return lines.caret(cluster).x;
}

std::size_t TextField::byte_at(double x) const {
  const auto lines = layout();
  const std::size_t cluster = lines.nearest({x, 0});
  if (edit_.secret) return Text::first(edit_.text, cluster).size();
  return std::min(lines.text()->byte(cluster), edit_.text.size());
}

// ---- Drawing

void TextField::draw(Canvas& canvas) {
  const bool focused = has_focus();
  canvas.box(bounds(), look(edit_.read_only ? Look::BOX_READ_ONLY : Look::BOX));
  const Rect area = text_area();
  const auto lines = layout();
  const double room = area.high.x - area.low.x, width = lines.size().x;

  if (width <= room) {
    offset_ = align_ == Align::BEGIN ? 0 : align_ == Align::CENTER ? (width - room) / 2 : width - room;
  } else if (focused) {
    const double caret = place_of(edit_.caret + (edit_.secret ? 0 : composing_.size()));
    offset_ = clamp(offset_, caret - room + 2, std::max(caret, 0.0));
    offset_ = clamp(offset_, 0, width - room + 2);
  }
  const double height = lines.size().y;
  const Vec2 corner{area.low.x - offset_, (size().y - height) / 2};

  if (focused && edit_.has_selection())
    canvas.fill({{std::max(corner.x + place_of(edit_.begin()), area.low.x - 2), corner.y},
                 {std::min(corner.x + place_of(edit_.end()), area.high.x + 2), corner.y + height}},
                look(Look::SELECTION));
  if (shown().empty()) {
    const TextLayout hint(shape(look(Look::FONT), placeholder_),
                          {.size = look(Look::FONT_SIZE), .width = room, .align = align_, .ellipsis = true});
    canvas.text(Vec2(area.low.x, corner.y), hint, {look(Look::PLACEHOLDER)});
  } else {
    canvas.text(corner, lines, {look(edit_.read_only ? Look::TEXT_DISABLED : Look::TEXT)});
  }
  if (focused && !composing_.empty()) {
    const double from = corner.x + place_of(edit_.caret),
                 to = corner.x + place_of(edit_.caret + composing_.size());
    canvas.line({from, corner.y + height - 1}, {to, corner.y + height - 1}, look(Look::CARET));
  }
  if (focused && caret_shown_ && !edit_.read_only) {
    const double x = corner.x + place_of(edit_.caret + (edit_.secret ? 0 : composing_.size()));
    canvas.fill({{x, corner.y + 1}, {x + 1.5, corner.y + height - 1}}, look(Look::CARET));
  }
  if (const Rect clear = clear_area(); !clear.empty()) {
    const Vec2 middle = clear.center();
    const Color color = look(Look::PLACEHOLDER);
    canvas.line(middle - Vec2(4.5, 4.5), middle + Vec2(4.5, 4.5), color, 1.5);
    canvas.line(middle + Vec2(-4.5, 4.5), middle + Vec2(4.5, -4.5), color, 1.5);
  }
  if (focused) canvas.box(bounds(), look(Look::BOX_FOCUSED));
}

// ---- Editing

void TextField::edited(bool text_changed) {
  redraw();
  if (has_focus()) blink(++blink_turn_);
  if (text_changed) changed.emit(edit_.text);
}

// The caret is shown at once after everything that happens to it.
void TextField::blink(int turn) {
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
  selecting_ = false;
  auto& window = surface()->interface()->window();
  if (focused) {
    if (!edit_.read_only) window.set_keyboard(keyboard_, screen_rect());
    blink(++blink_turn_);
  } else {
    ++blink_turn_;
    edit_.anchor = edit_.caret;
    window.set_keyboard(Window::Keyboard::NONE);
  }
}

bool TextField::pointer(const Pointer& event) {
  const double x = event.at.x - text_area().low.x + offset_;
  switch (event.kind) {
    case Pointer::DOWN:
      if (!event.main()) return false;
      if (clear_area().contains(event.at)) {
        edit_.set_text({});
        edited(true);
        return true;
      }
      if (event.clicks == 2) {
        edit_.select_word(byte_at(x));
      } else if (event.clicks > 2) {
        edit_.select_all();
      } else {
        edit_.move(byte_at(x), event.shift);
        selecting_ = true;
      }
      edited(false);
      return true;
    case Pointer::DRAG:
      if (!selecting_) return true;
      edit_.move(byte_at(x), true);
      edited(false);
      return true;
    case Pointer::UP:
    case Pointer::CANCELLED:
      selecting_ = false;
      return true;
    default:
      return false;
  }
}

bool TextField::key(InputEvent& event) {
  if (event.kind == InputEvent::COMPOSING) {
    composing_ = edit_.read_only ? std::string() : event.text;
    redraw();
    return true;
  }
  if (event.kind == InputEvent::TEXT) {
    composing_.clear();
    edited(edit_.insert(event.text));
    return true;
  }
  if (!event.pressed) return false;
  if (!composing_.empty()) return true;  // the input method has these keys
  const auto answer = edit_.key(event);
  if (answer != TextEdit::Answer::IGNORED) {
    edited(answer == TextEdit::Answer::CHANGED);
    return true;
  }
  switch (event.key) {
    case KeyCode::HOME:
    case KeyCode::END:
      edit_.move(event.key == KeyCode::HOME ? 0 : edit_.text.size(), event.shift);
      edited(false);
      return true;
    case KeyCode::ENTER:
    case KeyCode::KEYPAD_ENTER: {
      if (event.repeat) return true;
      const Handle<TextField> self = this;
      const std::string text = edit_.text;
      submitted.emit(text);
      if (self && !keeps_editing_) release_focus();
      return true;
    }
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
