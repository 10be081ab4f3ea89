/*
 * Draws the plate from plain polygons, back to front: shadow, rim, dark groove, steel face, heart,
 * dividing line and gleam. The maker's name is a label added in the constructor, not part of
 * draw(). The one thing that changes is glint_, and set_glint() asks for a redraw so that a tween
 * can drive it. Coordinates are in the plate's own units, 584 × 312.
 */
#include "ui/shell/studio_plate.hpp"

#include "engine/core/polygon.hpp"
#include "engine/ui/controls/label.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

constexpr const char* MAKER = "Pellwick";

// A rectangle without its corners.
Polygon octagon(const Vec2& corner, const Vec2& size, double cut) {
  const auto [x, y] = std::pair(corner.x, corner.y);
  const double right = x + size.x, low = y + size.y;
  return {{x + cut, y},       {right - cut, y}, {right, y + cut}, {right, low - cut},
          {right - cut, low}, {x + cut, low},   {x, low - cut},   {x, y + cut}};
}

// Shared by draw_face() and draw_glint(), so the gleam is cut to exactly the steel that was
// painted.
const Polygon FACE = octagon({12, 12}, {560, 288}, 20);

// Colours each corner by its height, and the canvas blends between them. The range may be narrower
// than the shape: the heart reaches down to 197.5 but its range ends at 187, so its lowest corners
// clamp to the darker colour. Top and bottom must differ.
void fill(Canvas& canvas, const Polygon& shape, const Color& upper, const Color& lower, double top,
          double bottom) {
  std::vector<Color> colors;
  for (const Vec2& corner : shape)
    colors.push_back(lerp(upper, lower, clamp((corner.y - top) / (bottom - top), 0, 1)));
  canvas.polygon(shape, colors);
}

// A heart of square steps on a grid of 19 × 17: from the notch over the right half and
// back over the left one.
Polygon heart() {
  constexpr int NOTCH[] = {10, 11, 12};  // where the right half begins in rows 2, 1 and 0
  constexpr int EDGE[] = {16, 18, 18, 19, 19, 19, 19, 18, 18, 17, 16, 15, 14, 13, 12, 11, 10};
  Polygon half;
  // Adds one upright side at x. Rows 1 and 2 both end at 18, so the corner (18, 2) is taken back
  // and a single side runs from 1 to 3.
  const auto add = [&half](double x, double from, double to) {
    if (!half.empty() && half.back().x == x)
      half.pop_back();  // rows that end alike share one side
    else
      half.push_back({x, from});
    half.push_back({x, to});
  };
  // Climbs out of the notch from (10, 3) to (12, 0); the loop after it goes down the right edge to
  // (10, 17).
  for (int i = 0; i < 3; ++i) add(NOTCH[i], 3 - i, 2 - i);
  for (int row = 0; row < int(std::size(EDGE)); ++row) add(EDGE[row], row, row + 1);
  Polygon whole = half;
  // Mirrors in reverse order, x becoming 19 - x, so the outline continues from (10, 17) to (9, 17)
  // and ends at (9, 3) beside its start, without crossing itself.
  for (auto corner = half.rbegin(); corner != half.rend(); ++corner)
    whole.push_back({19 - corner->x, corner->y});
  return whole;
}

Polygon emblem(const Vec2& shift = {0, 0}) {
  Polygon shape = heart();
  // A step is 8.5 units, so the heart is 161.5 wide and runs from 211.25 to 372.75, with its
  // middle at 292, half the plate's width.
  for (Vec2& corner : shape) corner = corner * 8.5 + Vec2(211.25, 53) + shift;
  return shape;
}

void draw_bolt(Canvas& canvas, const Vec2& at) {
  canvas.circle(at + Vec2(1, 2), 7, rgb(0x101515));
  canvas.circle(at, 5.4, rgb(0x72786b));
  canvas.line(at + Vec2(-3, 2), at + Vec2(3, -2), rgb(0x313937), 1.5);
}

}  // namespace

StudioPlate::StudioPlate() {
  set_touch(Touch::IGNORE);
  set_theme(UI::theme());
  set_minimum_size(SIZE);
  Label& name = add<Label>("maker", MAKER);
  name.place({}, {20, 224, 564, 278});
  name.set_align(Align::CENTER);
  name.set(Look::FONT_SIZE, 44);
  name.set(Look::TEXT, rgb(0xf0ece0));
  name.set(Look::TEXT_SHADOW, rgb(0x101414));
  name.set(Look::SHADOW_Y, 2);
}

void StudioPlate::set_glint(double x) {
  glint_ = x;
  redraw();
}

void StudioPlate::draw(Canvas& canvas) {
  canvas.polygon(octagon({4, 12}, {580, 308}, 26), Color(0.015, 0.018, 0.018, 0.88));
  fill(canvas, octagon({2, 2}, {580, 308}, 25), rgb(0x6d756c), rgb(0x232c2b), 0, 312);
  canvas.polygon(octagon({8, 8}, {568, 296}, 22), rgb(0x141b1b));
  draw_face(canvas);
  draw_emblem(canvas);
  canvas.line({248, 217}, {336, 217}, rgb(0xa47d4b), 2);
  draw_glint(canvas);
}

void StudioPlate::draw_face(Canvas& canvas) const {
  fill(canvas, FACE, rgb(0x2b3534), rgb(0x181e1e), 0, 312);
  for (int y = 35; y <= 279; y += 2) {
    // The brushed look comes from lines of uneven strength, between 0.012 and 0.035. It depends on
    // y alone, so the grain stands still from one redraw to the next.
    const double light = 0.012 + 0.023 * std::abs(std::sin(9.72 * y));
    canvas.line({22, double(y)}, {562, double(y)}, Color(0.66, 0.73, 0.66, light));
  }
  canvas.line({53, 25}, {531, 25}, rgb(0x77796a));
  canvas.line({53, 288}, {531, 288}, rgb(0x3d4540));
  for (double x : {53, 498}) canvas.fill(Rect::at({x, 25}, {33, 3}), rgb(0xd3a65d));
  for (double x : {34, 550})
    for (double y : {38, 274}) draw_bolt(canvas, {x, y});
}

void StudioPlate::draw_emblem(Canvas& canvas) const {
  // Static, because the outlines do not change and draw() runs again with each step of the gleam.
  static const Polygon SHAPE = emblem(), SHADOW = emblem({0, 6});
  constexpr Vec2 GLEAM[] = {{221.5, 94}, {221.5, 80}, {238, 80}, {238, 64}, {266, 64}};
  canvas.polygon(SHADOW, rgb(0x220e0c));
  canvas.polyline(SHAPE, rgb(0x311412), 6, true);
  fill(canvas, SHAPE, rgb(0xfb6b50), rgb(0x922620), 48, 187);
  canvas.polyline(GLEAM, rgb(0xffc4a0), 3);
}

// Two bands that meet along the brightest line.
void StudioPlate::draw_glint(Canvas& canvas) const {
  constexpr double WIDTH = 44, LEAN = 68;
  // Two bands are needed because colour is given at corners: a single band would have its corners
  // at the faint edges and show nothing. At -88 and at 662 both bands lie off the face.
  for (int band = 0; band < 2; ++band) {
    const double left = glint_ + WIDTH * band, right = left + WIDTH;
    const Polygon whole{{left, 0}, {right, 0}, {right - LEAN, SIZE.y}, {left - LEAN, SIZE.y}};
    for (const Polygon& part : intersect(whole, FACE)) {
      std::vector<Color> colors;
      for (const Vec2& corner : part) {
        // Undoes the lean before measuring the distance to the shared line. With glint_ at 100,
        // the corners (144, 0) and (76, 312) both give 0 and the full 0.14; 44 units away the
        // opacity is 0.
        const double away = std::abs(corner.x + LEAN * corner.y / SIZE.y - glint_ - WIDTH);
        colors.push_back({1, 0.83, 0.57, 0.14 * clamp(1 - away / WIDTH, 0, 1)});
      }
      canvas.polygon(part, colors);
    }
  }
}

}  // namespace tess
