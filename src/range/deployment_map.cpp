/*
 * Draws the proving ground from above and turns a left click into a place on it. Metres become
 * pixels through on_plan; pointer does the reverse, stores the result in cursor and then emits
 * placed. The owner sets cursor, yaw and units directly and calls redraw to show them.
 */
#include "range/deployment_map.hpp"

#include <cmath>

#include "ui/kit/skin.hpp"

namespace tess {

namespace {

constexpr Rect AREA{{-86, -106}, {86, 78}};  // m
constexpr Color GROUND = rgb(0x242f29), GRID = rgb(0x39463d), UNIT = rgb(0xb6c4a6);

struct Place {
  Vec2 corner, size;
  Color color;
};
constexpr Place PLACES[]{{{-6, -94}, {12, 151}, rgb(0x89806a)},
                         {{-51, 13}, {102, 9}, rgb(0x685c49)},
                         {{12, -44}, {35, 25}, rgb(0x69736a)},
                         {{-45, -32}, {19, 57}, rgb(0x495e46)}};

}  // namespace

DeploymentMap::DeploymentMap() {
  set_minimum_size({245, 218});
}

// Each axis is scaled on its own to fill the control. AREA is 172 by 184 m, so the point (0, -14)
// lands in the middle.
Vec2 DeploymentMap::on_plan(const Vec2& point) const {
  return (point - AREA.low) / AREA.size() * size();
}

bool DeploymentMap::pointer(const Pointer& event) {
  if (event.kind != Pointer::DOWN || event.button != MouseButton::LEFT) return false;
  // Inverse of on_plan; the clamp keeps the cursor within AREA.
  cursor = glm::clamp(event.at / size(), Vec2(0.0), Vec2(1.0)) * AREA.size() + AREA.low;
  redraw();
  placed.emit(cursor);
  return true;
}

void DeploymentMap::draw(Canvas& canvas) {
  canvas.fill(bounds(), GROUND);
  for (double x = -80; x <= 80; x += 10)
    canvas.line(on_plan({x, AREA.low.y}), on_plan({x, AREA.high.y}), GRID);
  for (double z = -100; z <= 70; z += 10)
    canvas.line(on_plan({AREA.low.x, z}), on_plan({AREA.high.x, z}), GRID);
  for (const Place& place : PLACES)
    canvas.fill({on_plan(place.corner), on_plan(place.corner + place.size)}, place.color);
  const double text = UI::font_size(13);
  canvas.text(on_plan({-70, -3}), "驾驶区", text, UI::MUTED);
  canvas.text(on_plan({-20, -60}), "射击区", text, UI::MUTED);
  canvas.text(on_plan({20, -32}), "来弹区", text, UI::TEXT);
  for (const Vec2& unit : units) canvas.circle(on_plan(unit), 4, UNIT);
  // Yaw 0 gives (0, -1), up the plan towards −z; a quarter turn gives (-1, 0), to the left.
  const Vec2 at = on_plan(cursor), ahead(-std::sin(yaw), -std::cos(yaw));
  canvas.ring(at, 7, UI::ACCENT, 2);
  canvas.line(at, at + ahead * 15.0, UI::ACCENT, 2.5);
}

}  // namespace tess
