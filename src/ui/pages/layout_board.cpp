/*
 * Draws a scaled-down screen with the battle controls on it and turns touches and mouse events
 * into new positions in the layout. raw_input() handles fingers and pointer() the mouse; both feed
 * take(), drag() and end_drag(), and pointer_ lets only one of them drag at a time. Drawing, hit
 * tests and the overlap check all go through place(), which builds on board(), so they agree on
 * where a control is.
 */
#include "ui/pages/layout_board.hpp"

#include "engine/system/window.hpp"
#include "engine/ui/surface.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/direction_pad.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

using CombatLayout::CONTROL_COUNT;
using CombatLayout::CONTROLS;

constexpr Vec2 ROOM_AROUND{18, 20};  // both sides together
constexpr int COLUMNS = 12, ROWS = 7;
constexpr double CROSS = 7;       // from its middle to its ends
constexpr double LETTERS = 0.43;  // in shares of a control's height
constexpr double LEAST_LETTERS = 10, MOST_LETTERS = 16;

constexpr Color SCREEN = rgb(0x101315), GRID = rgb(0x1d2124), WARM = rgb(0x3a3227);

bool is(int control, std::string_view id) {
  return CONTROLS[control].id == id;
}

void write(Canvas& canvas, const Rect& area, std::string_view text) {
  const double letters = clamp(UI::font_size(LETTERS * area.size().y), LEAST_LETTERS, MOST_LETTERS);
  const TextLayout layout(shape(canvas.font(), text), {.size = letters});
  canvas.text(area.center() - layout.size() * 0.5, layout, {.color = UI::TEXT});
}

}  // namespace

// Copying a Dict shares its contents, so what is set through layout_ also shows in the caller's
// dictionary.
LayoutBoard::LayoutBoard(const Dict& layout) : layout_(layout) {
  set_clip(true);
}

// ---- Places

Rect LayoutBoard::board() const {
  const Vec2 screen = UI::visible_rect().size(), room = size() - ROOM_AROUND;
  // At a size of 818 x 520 and a screen of 1600 x 900 the room is 800 x 500, the smaller factor
  // 0.5, and the board 800 x 450 at (9, 35). The lower bound of 0 covers a size smaller than the
  // margins, as before the first layout.
  const Vec2 scaled = screen * std::max(0.0, std::min(room.x / screen.x, room.y / screen.y));
  return Rect::at((size() - scaled) * 0.5, scaled);
}

Rect LayoutBoard::place(int control) const {
  const Rect area = board();
  const double ui_scale = Window::current()->content_scale();
  return CombatLayout::bounds(layout_, CONTROLS[control].id, area.size(), ui_scale).moved(area.low);
}

bool LayoutBoard::overlaps() const {
  const Rect own = place(selected_);
  for (int other = 0; other < CONTROL_COUNT; ++other)
    if (other != selected_ && own.overlaps(place(other))) return true;
  return false;
}

int LayoutBoard::control_at(const Vec2& point) const {
  // The selected control is drawn on top, so it also wins where several overlap.
  if (place(selected_).contains(point)) return selected_;
  for (int control = 0; control < CONTROL_COUNT; ++control)
    if (place(control).contains(point)) return control;
  return -1;
}

// ---- Dragging

void LayoutBoard::select(int control) {
  selected_ = control;
  redraw();
}

// Fingers on the board are its own, whatever they meet there, unless a menu lies above it.
void LayoutBoard::raw_input(InputEvent& event) {
  if (!event.is_touch() || !visible_in_tree()) return;
  const Vec2 point = from_screen(event.at);
  if (event.kind == InputEvent::TOUCH_DOWN) {
    // A touch on the board counts as handled even between the controls; take() then finds nothing
    // to drag.
    event.handled = surface()->find(event.at).control == this;
    if (event.handled) take(event.finger, point);
  } else if (pointer_ == event.finger) {
    event.handled = true;
    if (event.kind == InputEvent::TOUCH_DRAG)
      drag(point);
    else
      end_drag();
  }
}

bool LayoutBoard::pointer(const Pointer& event) {
  if (!event.main()) return false;
  if (event.kind == Pointer::DOWN) {
    take(MOUSE, event.at);
    return true;
  }
  if (pointer_ != MOUSE) return false;
  if (event.kind == Pointer::DRAG) drag(event.at);
  if (event.kind == Pointer::UP || event.kind == Pointer::CANCELLED) end_drag();
  return true;
}

void LayoutBoard::take(int pointer, const Vec2& point) {
  // While something is being dragged, a second finger or the mouse takes nothing.
  const int control = pointer_ ? -1 : control_at(point);
  if (control < 0) return;
  pointer_ = pointer;
  // Without this offset the control would jump to centre itself under the pointer at the first
  // drag.
  grip_ = point - place(control).center();
  select(control);
  changed.emit();
}

void LayoutBoard::drag(const Vec2& point) {
  const Rect area = board();
  // With the board 800 x 450 at (9, 35) and a grip of (10, 10), a pointer at (619, 270) gives
  // (600, 225) / (800, 450), so (0.75, 0.5) is passed on as the centre.
  CombatLayout::set_center(layout_, CONTROLS[selected_].id, (point - grip_ - area.low) / area.size());
  redraw();
  changed.emit();
}

// ---- Look

void LayoutBoard::draw(Canvas& canvas) {
  draw_screen(canvas);
  for (int control = 0; control < CONTROL_COUNT; ++control)
    if (control != selected_) draw_control(canvas, control);
  draw_control(canvas, selected_);
}

void LayoutBoard::draw_screen(Canvas& canvas) const {
  const Rect area = board();
  const Vec2 size = area.size(), middle = area.center();
  canvas.fill(area, SCREEN);
  // Runs from 1 to COLUMNS - 1 because the frame below draws the outer edges: 11 lines for 12
  // columns.
  for (int column = 1; column < COLUMNS; ++column) {
    const double x = area.low.x + size.x * column / COLUMNS;
    canvas.line({x, area.low.y}, {x, area.high.y}, GRID);
  }
  for (int row = 1; row < ROWS; ++row) {
    const double y = area.low.y + size.y * row / ROWS;
    canvas.line({area.low.x, y}, {area.high.x, y}, GRID);
  }
  canvas.frame(area, UI::SEAM);
  canvas.line(middle - Vec2(CROSS, 0), middle + Vec2(CROSS, 0), UI::MUTED);
  canvas.line(middle - Vec2(0, CROSS), middle + Vec2(0, CROSS), UI::MUTED);
}

void LayoutBoard::draw_control(Canvas& canvas, int control) const {
  const Rect area = place(control);
  const bool chosen = control == selected_, fire = is(control, "fire");
  const Color edge = chosen ? UI::ACCENT : UI::MUTED.with_alpha(0.5),
              fill = chosen || fire ? WARM : UI::PANEL;
  if (is(control, "move") && Preferences::live.direction_buttons) {
    // The pad stands in for both circle and label; only the frame of the selection is added.
    DirectionPad::draw_pad(canvas, area);
    if (chosen) canvas.frame(area, edge);
    return;
  }
  if (is(control, "move")) {
    const double radius = 0.48 * area.size().x;
    canvas.circle(area.center(), radius, fill);
    canvas.ring(area.center(), radius, edge);
  } else {
    canvas.box(area, {.fill = fill, .line = edge, .border = Sides::all(1), .radius = fire ? 8.0 : 2.0});
  }
  write(canvas, area, CONTROLS[control].label);
}

}  // namespace tess
