/*
 * Paints the map picture and then the objective, friends, contacts and the watched vehicle, so
 * that later marks lie over earlier ones. World positions pass through on_map(), which reads x and
 * z and ignores height.
 */
#include "combat/display/battle_minimap.hpp"

#include "world/objective.hpp"

namespace tess {

namespace {

constexpr double SIZE = 194, COMPACT_SIZE = 153, LEAST_SIZE = 96;

}  // namespace

BattleMinimap::BattleMinimap(TextureRef map, const Rect& bounds)
    : map_texture(std::move(map)), area_(bounds) {
  set_touch(Touch::IGNORE);
  set_fit(Fit::BEGIN, Fit::BEGIN);
  set_compact(false);
}

void BattleMinimap::set_compact(bool compact) {
  usual_size_ = compact ? COMPACT_SIZE : SIZE;
  set_minimum_size(Vec2(usual_size_));
}

// In compact form, a room of 120 gives a square of 120, a room of 300 stops at 153, and a room of
// 50 hides the map.
void BattleMinimap::fit(double room) {
  set_visible(room >= LEAST_SIZE);
  set_minimum_size(Vec2(clamp(room, LEAST_SIZE, usual_size_)));
}

// The low corner of the area lands on (0, 0) and its centre on the middle of the control. Nothing
// is clamped, so a point outside the area lands outside the picture.
Vec2 BattleMinimap::on_map(const Vec3& point) const {
  return (Vec2(point.x, point.z) - area_.low) / area_.size() * size();
}

void BattleMinimap::draw(Canvas& canvas) {
  if (map_texture) canvas.picture(map_texture, bounds());
  if (finite(capture_position)) {
    const Vec2 at = on_map(capture_position);
    canvas.circle(at, 8, rgb(0x232a25));
    canvas.ring(at, 8, capture_tone, 1.5, 24);
    canvas.text(at + Vec2(-3, 3), OBJECTIVE_NAME, UI::font_size(10), capture_tone);
  }
  for (const Handle<Vehicle>& ally : friends)
    if (ally && ally != vehicle) draw_heading(canvas, *ally, UI::FRIEND, 4.5);
  for (const Vec3& contact : contacts) {
    canvas.circle(on_map(contact), 3, rgb(0x222a28));
    canvas.ring(on_map(contact), 3.25, UI::ENEMY, 1.4, 12);
  }
  if (vehicle) draw_heading(canvas, *vehicle, UI::ACCENT, 6);
  canvas.frame(bounds(), rgb(0x67604e));
}

// An arrowhead that points the way the vehicle faces.
void BattleMinimap::draw_heading(Canvas& canvas, const Vehicle& shown, const Color& color,
                                 double radius) const {
  const Vec3 forward = shown.world().direction(FORWARD);
  // Normalizing after height is dropped keeps the arrow at full length on a slope. With radius 6
  // the tip lies 6 ahead and the rear corners 3.96 behind and 3.96 to either side.
  const Vec2 ahead = normalized(Vec2(forward.x, forward.z)), side(ahead.y, -ahead.x);
  const Vec2 middle = on_map(shown.world_position()), back = middle - 0.66 * radius * ahead;
  const Vec2 head[] = {middle + radius * ahead, back + 0.66 * radius * side, back - 0.66 * radius * side};
  canvas.polygon(head, color);
  canvas.polyline(head, rgb(0x21271f), 1, true);
}

}  // namespace tess
