/*
 * Draws a vehicle from the side like a sheet of a technical drawing, with grid, ground and two
 * measures. The shapes are constants in metres; a Pen, made anew for each drawing, fits them into
 * place_ and converts every point to the canvas. place_ holds the vehicle and its measures, while
 * background and grid cover the whole control. Parts are painted from back to front, so the order
 * of calls in draw() decides what hides what.
 */
#include "ui/kit/side_drawing.hpp"

#include <array>
#include <span>

#include "engine/core/polygon.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

// ---- The vehicle, in metres: x from the nose to the tail, y up from the ground

using Outline = std::span<const Vec2>;

constexpr Vec2 BARREL[] = {{-2.45, 1.985}, {-2.45, 2.115}, {-2.2, 2.115}, {-2.2, 2.1},
                           {-0.55, 2.11},  {-0.5, 2.15},   {0.2, 2.155},  {0.25, 2.12},
                           {1.75, 2.15},   {1.75, 1.93},   {0.25, 1.965}, {0.2, 1.93},
                           {-0.5, 1.94},   {-0.55, 1.98},  {-2.2, 2.0},   {-2.2, 1.985}};
constexpr Vec2 MANTLET[] = {{1.62, 1.88}, {1.56, 2.06}, {1.66, 2.22}, {2.35, 2.3}, {2.2, 1.8}};
constexpr Vec2 HULL[] = {{0.0, 1.02},  {1.3, 1.56},  {5.55, 1.56}, {5.7, 1.62}, {6.45, 1.6},
                         {6.76, 1.28}, {6.62, 0.74}, {6.2, 0.56},  {0.7, 0.56}};
constexpr Vec2 TURRET[] = {{2.0, 1.74},  {1.98, 1.86}, {2.3, 2.16}, {2.72, 2.34}, {3.4, 2.42}, {4.5, 2.39},
                           {5.32, 2.24}, {5.44, 1.94}, {5.0, 1.8},  {4.4, 1.66},  {2.3, 1.66}};
constexpr Vec2 RING[] = {{2.6, 1.7}, {4.7, 1.7}, {4.78, 1.55}, {2.52, 1.55}};
constexpr Vec2 CUPOLA[] = {{3.62, 2.41}, {3.66, 2.58}, {4.24, 2.58}, {4.3, 2.4}};
constexpr Vec2 BIN[] = {{5.4, 2.2}, {5.98, 2.14}, {5.98, 1.9}, {5.44, 1.92}};
constexpr Vec2 SIGHT[] = {{2.86, 2.36}, {2.9, 2.52}, {3.2, 2.52}, {3.24, 2.4}};
constexpr Vec2 FENDER[] = {{0.3, 1.2}, {0.52, 1.34}, {6.48, 1.34}, {6.66, 1.26}, {6.62, 1.2}, {0.56, 1.24}};
// Six divisions make five panels.
constexpr double PANELS[] = {0.86, 1.94, 3.02, 4.1, 5.18, 6.26};  // where the skirt is divided
constexpr double SKIRT_TOP = 1.24, SKIRT_BOTTOM = 0.86;

struct Wheel {
  double x, y, radius;
};
// The first and last wheels are raised, as the ends of the track. The six between have their
// lowest point at 0.42 - 0.34 = 0.08, which is BELT, so the track under them rests on the ground
// at 0.
constexpr Wheel WHEELS[] = {{0.58, 0.74, 0.28}, {1.32, 0.42, 0.34}, {2.1, 0.42, 0.34},  {2.88, 0.42, 0.34},
                            {3.66, 0.42, 0.34}, {4.44, 0.42, 0.34}, {5.22, 0.42, 0.34}, {6.06, 0.76, 0.31}};
constexpr double BELT = 0.08;  // thickness of the track

constexpr Vec2 LINES[][2] = {
    {{5.0, 2.3}, {5.36, 3.7}},                                  // aerial
    {{3.86, 2.58}, {3.8, 2.74}},  {{3.2, 2.79}, {4.05, 2.73}},  // machine gun
    {{1.3, 1.56}, {1.62, 1.34}},  {{4.9, 1.56}, {4.9, 1.34}},   // seams of the hull
    {{2.72, 2.34}, {2.9, 1.66}},  {{4.5, 2.39}, {4.62, 1.7}},   // … of the turret
    {{5.2, 1.5}, {5.45, 1.5}},    {{5.2, 1.45}, {5.45, 1.45}}, {{5.2, 1.4}, {5.45, 1.4}},  // louvres
    {{5.62, 2.17}, {5.64, 1.91}}, {{5.8, 2.15}, {5.81, 1.9}},                              // bin
    {{0.42, 1.1}, {0.3, 1.02}},                                                            // tow hook
};

// These repeat the extremes of BARREL, HULL and CUPOLA and must change with them. The aerial and
// the machine gun rise above ROOF and are not counted.
constexpr double MUZZLE = -2.45, TAIL = 6.76, ROOF = 2.58;
constexpr double ROOM = 0.95;  // kept free around the vehicle, for its measures

// ---- Colours

constexpr Color INK = rgb(0xcbc7b6), SHEET_TOP = rgb(0x1e2225), SHEET_BOTTOM = rgb(0x121416);
constexpr Color LIGHT = rgb(0x646c5b), GREEN = rgb(0x4b5245), SHADE = rgb(0x2c312c), STEEL = rgb(0x3b3f3c),
                DARK = rgb(0x1b1e1d);

class Pen {
 public:
  Pen(Canvas& canvas, const Rect& place) : canvas_(canvas) {
    const Vec2 needed{TAIL - MUZZLE + 2 * ROOM, ROOF + 2 * ROOM}, ratio = place.size() / needed;
    // The smaller ratio keeps the whole vehicle inside. It needs 11.11 by 4.48 metres with its
    // room, so a place of 1111 by 600 gives min(100, 133.9) = 100 units a metre.
    scale_ = std::min(ratio.x, ratio.y);
    const Vec2 middle = place.center();
    // Puts the middle of the vehicle, not its origin, in the middle of the place. In that example
    // the corner is (340, 429) if the place starts at (0, 0), and the muzzle lies at 340 - 245 =
    // 95, just ROOM from the edge.
    corner_ = {middle.x - (MUZZLE + TAIL) / 2 * scale_, middle.y + ROOF / 2 * scale_};
  }

  // Heights grow upwards in metres but downwards on the canvas, hence the minus.
  Vec2 at(const Vec2& point) const { return {corner_.x + point.x * scale_, corner_.y - point.y * scale_}; }

  // Shades by height: the highest point gets `top`, the lowest `bottom`. In BIN, which spans 1.9
  // to 2.2, the corner at 2.14 gets 0.8 of the way to `top`. The outline must have some height, or
  // the share would divide by zero.
  void plate(Outline points, const Color& top, const Color& bottom) {
    double low = INF, high = -INF;
    for (const Vec2& point : points) {
      low = std::min(low, point.y);
      high = std::max(high, point.y);
    }
    std::vector<Vec2> places;
    std::vector<Color> colors;
    for (const Vec2& point : points) {
      places.push_back(at(point));
      colors.push_back(lerp(bottom, top, (point.y - low) / (high - low)));
    }
    canvas_.polygon(places, colors);
    canvas_.polyline(places, INK.with_alpha(0.42), 1.1, true);
  }

  void wheel(const Wheel& wheel) {
    const Vec2 center = at({wheel.x, wheel.y});
    const double radius = wheel.radius * scale_;
    canvas_.circle(center, radius, STEEL);
    canvas_.ring(center, radius, INK.with_alpha(0.4), 1.1);
    canvas_.circle(center, radius * 0.7, GREEN.darkened(0.18));
    canvas_.ring(center, radius * 0.7, INK.with_alpha(0.2));
    canvas_.ring(center, radius * 0.24, INK.with_alpha(0.4));
    for (int bolt = 0; bolt < 8; ++bolt) {
      const double angle = bolt * TAU / 8;
      // The bolts sit on a circle of 0.46 of the radius, but their own size is in canvas units and
      // does not scale.
      canvas_.circle(center + Vec2(std::cos(angle), std::sin(angle)) * radius * 0.46, 1.1,
                     INK.with_alpha(0.3));
    }
  }

  void track() {
    std::vector<Vec2> around;
    for (const Wheel& wheel : WHEELS)
      for (int i = 0; i < 32; ++i) {
        // The path runs along the middle of the belt, half its thickness outside the wheel; the
        // stroke of width BELT then reaches from the wheel's rim to the ground.
        const double angle = i * TAU / 32, reach = wheel.radius + BELT / 2;
        around.push_back(at({wheel.x + std::cos(angle) * reach, wheel.y + std::sin(angle) * reach}));
      }
    // The hull around the circles of all wheels draws the belt tight, with straight runs between
    // them.
    const Polygon belt = convex_hull(around);
    canvas_.polygon(belt, DARK);
    canvas_.polyline(belt, STEEL, BELT * scale_, true);
  }

  void skirt() {
    for (std::size_t i = 0; i + 1 < std::size(PANELS); ++i) {
      // Leaves a gap of 0.03 between neighbours: the first panel runs from 0.875 to 1.925.
      const double from = PANELS[i] + 0.015, to = PANELS[i + 1] - 0.015;
      const Vec2 panel[] = {{from, SKIRT_TOP}, {to, SKIRT_TOP}, {to, SKIRT_BOTTOM}, {from, SKIRT_BOTTOM}};
      plate(panel, GREEN, SHADE);
      for (double x : {from + 0.12, to - 0.12})
        canvas_.circle(at({x, SKIRT_TOP - 0.07}), 1.3, INK.with_alpha(0.35));
    }
  }

  // A measure between two places, drawn `aside` of them.
  void measure(const Vec2& from, const Vec2& to, const Vec2& aside, std::string_view text) {
    const Color color = UI::ACCENT.with_alpha(0.55), faint = UI::ACCENT.with_alpha(0.18);
    // `aside` must not be zero and the two places must differ, since both directions are
    // normalized.
    const Vec2 a = at(from + aside), b = at(to + aside), along = normalized(b - a), across{-along.y, along.x};
    // The faint lines run from the measured places to 6 units past the measure.
    canvas_.line(at(from), a + normalized(a - at(from)) * 6.0, faint);
    canvas_.line(at(to), b + normalized(b - at(to)) * 6.0, faint);
    canvas_.line(a, b, color);
    // Both arrowheads have their tips on the ends and widen inwards, 9 units long.
    for (const auto& [tip, way] : {std::pair{a, along}, {b, -along}})
      canvas_.polygon(std::array{tip, tip + way * 9.0 + across * 2.4, tip + way * 9.0 - across * 2.4}, color);
    constexpr double LETTERS = 13;
    const Vec2 middle = (a + b) * 0.5;
    const bool level = std::abs(along.x) > 0.5;
    // Centred just above a level measure, to the right of an upright one.
    const Vec2 corner = level ? middle - Vec2(canvas_.text_width(text, LETTERS) / 2, 7) : middle + Vec2(9, 5);
    canvas_.text(corner, text, LETTERS, UI::ACCENT.with_alpha(0.75));
  }

  void grid(const Vec2& sheet) {
    for (int metre = -40; metre <= 40; ++metre) {
      // One point on the diagonal gives the place of both the upright and the level line for this
      // metre.
      const Vec2 place = at({metre, metre});
      const Color color = INK.with_alpha(metre % 5 == 0 ? 0.055 : 0.028);
      canvas_.line({place.x, 0}, {place.x, sheet.y}, color);
      canvas_.line({0, place.y}, {sheet.x, place.y}, color);
    }
  }

  void lines() {
    for (const auto& [from, to] : LINES) canvas_.line(at(from), at(to), INK.with_alpha(0.38), 1.1);
  }

 private:
  Canvas& canvas_;
  Vec2 corner_;   // where (0, 0) lies
  double scale_;  // units a metre
};

}  // namespace

void SideDrawing::set_place(const Rect& place) {
  // Setting the same place again costs no redraw.
  if (place_ == place) return;
  place_ = place;
  redraw();
}

void SideDrawing::draw(Canvas& canvas) {
  canvas.gradient(bounds(), std::array{SHEET_TOP, SHEET_BOTTOM}, true);
  // Without a place there is just the background; the scale would be zero or negative.
  if (place_.size().x <= 0 || place_.size().y <= 0) return;
  Pen pen(canvas, place_);
  pen.grid(size());
  // Darkens everything from the ground line to the lower edge of the control.
  canvas.fill({{0, pen.at({0, 0}).y}, size()}, {0, 0, 0, 0.22});
  canvas.line(pen.at({-40, 0}), pen.at({40, 0}), INK.with_alpha(0.35), 1.5);

  // Comes first so that the mantlet, which begins at 1.56, covers the barrel's rear end at 1.75.
  pen.plate(BARREL, STEEL, DARK);
  pen.plate(HULL, GREEN, SHADE);
  pen.track();
  for (const Wheel& wheel : WHEELS) pen.wheel(wheel);
  // After track and wheels, because the skirt hangs in front of the upper run of the belt.
  pen.skirt();
  pen.plate(FENDER, LIGHT, GREEN);
  pen.plate(RING, DARK, DARK);
  pen.plate(BIN, STEEL, DARK);
  pen.plate(SIGHT, GREEN, SHADE);
  pen.plate(CUPOLA, LIGHT, GREEN);
  pen.plate(MANTLET, GREEN, SHADE);
  // After ring, bin, sight, cupola and mantlet, whose edges it overlaps, so that they seem to grow
  // out of it.
  pen.plate(TURRET, LIGHT, SHADE);
  pen.lines();

  // The texts are written by hand, in millimetres: 6.76 + 2.45 = 9.21 m. They do not follow the
  // constants if those change.
  pen.measure({MUZZLE, 0}, {TAIL, 0}, {0, -0.55}, "9 210");
  pen.measure({TAIL, 0}, {TAIL, ROOF}, {0.5, 0}, "2 580");
}

}  // namespace tess
