/*
 * Shows a polygon and lets its corners be dragged, with a mirror partner if mirroring is on.
 * pointer() leads a press to grab(), motion to move() and the end to release(); held_ tells
 * whether a drag is running. Each drag emits begun once, changed for each outline accepted, and
 * ended once. An outline that fails the test never reaches points.
 */
#include "workshop/editor/outline_edit.hpp"

#include <algorithm>

namespace tess {

OutlineEdit::OutlineEdit() {
  set_touch(Touch::PASS);
  set_minimum_size({0, 174});
}

// Mirrors the corner across x = 0 and takes the nearest corner on the other side: for (0.3, 0.2)
// the one closest to (−0.3, 0.2), however far off. A corner on the axis is its own partner.
int OutlineEdit::opposite(const Polygon& plan, int index) {
  const Vec2 point = plan[index];
  if (std::abs(point.x) < 0.0001) return index;
  int found = -1;
  double best = INF;
  for (int i = 0; i < int(plan.size()); ++i) {
    const Vec2& other = plan[i];
    const Vec2 way = other - Vec2(-point.x, point.y);
    if (other.x * point.x >= -0.000001 || dot(way, way) >= best) continue;
    best = dot(way, way);
    found = i;
  }
  return found;
}

bool OutlineEdit::simple(const Polygon& points) {
  const std::size_t count = points.size();
  for (std::size_t i = 0; i < count; ++i) {
    const Vec2 &a = points[i], &b = points[(i + 1) % count];
    if (length(b - a) < 0.04) return false;
    // Neighbouring edges share a corner and aren't tested. Of four edges, 0 is tested against 2
    // and 1 against 3; edge 3 ends where 0 begins, which the first condition sorts out.
    for (std::size_t j = i + 2; j < count; ++j)
      if ((j + 1) % count != i && segments_cross(a, b, points[j], points[(j + 1) % count])) return false;
  }
  return !triangulate(points).empty();
}

// ---- Drawing

void OutlineEdit::draw(Canvas& canvas) {
  constexpr Color BACK = rgb(0x172426), CROSS = rgb(0x3a5252), LINE = rgb(0x75c9ba);
  constexpr Color HANDLE = rgb(0xb5e5d8), TAKEN = rgb(0xefbd82);
  canvas.fill(bounds(), BACK);
  const Vec2 middle = size() * 0.5;
  canvas.line({middle.x, 8}, {middle.x, size().y - 8}, CROSS);
  canvas.line({8, middle.y}, {size().x - 8, middle.y}, CROSS);
  if (points.size() < 3) return;

  std::vector<Vec2> shown;
  for (const Vec2& point : points) shown.push_back(on_screen(point));
  canvas.polygon(shown, Color{0.35, 0.57, 0.55, 0.55});
  canvas.polyline(shown, LINE, 2, true);
  for (int i = 0; i < int(shown.size()); ++i) {
    const bool taken = i == held_ || i == reflected_;
    canvas.circle(shown[i], taken ? 8 : 6, taken ? TAKEN : HANDLE);
  }
}

// ---- Dragging

bool OutlineEdit::pointer(const Pointer& event) {
  // While a corner is held, a second press can't take another.
  if (event.kind == Pointer::DOWN) return event.main() && held_ < 0 && grab(event.at);
  if (held_ < 0) return false;
  if (event.kind == Pointer::DRAG) move(event.at);
  if (event.kind == Pointer::UP || event.kind == Pointer::CANCELLED) release();
  return true;
}

bool OutlineEdit::grab(const Vec2& at) {
  // Reach in screen units. It shrinks with each closer corner, so the nearest one wins.
  double best = 22;
  for (int i = 0; i < int(points.size()); ++i) {
    const double distance = length(on_screen(points[i]) - at);
    if (distance >= best) continue;
    best = distance;
    held_ = i;
  }
  if (held_ < 0) return false;
  if (mirror_enabled && mirror_enabled()) {
    // Fixed partners count only if there is one for every corner; otherwise the partner is looked
    // up by position.
    reflected_ = mirror_indices.size() == points.size() ? mirror_indices[held_] : opposite(points, held_);
  }
  begun.emit();
  redraw();
  return true;
}

void OutlineEdit::move(const Vec2& at) {
  const double limit = point_filter ? 0.7 : 0.74;
  const Vec2 from_middle = at - size() * 0.5;
  // Undoes on_screen(): on a control of 200 × 174 the scale is 113.1, so a pointer 56.55 right of
  // the middle means x = 0.5. The limit keeps corners within reach of the control.
  Vec2 point = glm::clamp(Vec2(from_middle.x, -from_middle.y) / scale(), Vec2(-limit), Vec2(limit));
  // A corner that is its own partner stays on the axis.
  if (reflected_ == held_) point.x = 0;
  Polygon next = points;
  next[held_] = point;
  if (reflected_ >= 0 && reflected_ != held_) next[reflected_] = {-point.x, point.y};
  // A bad outline is dropped whole, so the corner waits at its last valid place and the drag goes
  // on.
  if (!(point_filter ? point_filter(next) : simple(next))) return;
  points = next;
  redraw();
  changed.emit(next);
}

void OutlineEdit::release() {
  // Cleared before ended goes out: if a listener throws the form away, kind_leaving() finds
  // nothing held and doesn't end the step twice.
  held_ = reflected_ = -1;
  redraw();
  ended.emit();
}

// Thrown away with its form while a corner is held: the step that was begun ends all the same.
void OutlineEdit::kind_leaving() {
  if (held_ >= 0) release();
  Control::kind_leaving();
}

}  // namespace tess
