/*
 * Draws a tracked vehicle from the side, to scale, on a sheet with a metre grid and two measures.
 * Outlines are held in metres; draw() works out one scale and origin from place_, and a
 * Draughtsman turns each point into canvas units. The grid and background cover the whole control,
 * while the vehicle keeps to place_.
 */
#include "ui/side_drawing.hpp"

#include <array>

#include "ui/skin.hpp"

namespace tess {

namespace {

// Metres: x from the nose to the tail, y up from the ground.
constexpr Vec2 HULL[] = {{0.0, 1.12}, {0.95, 1.62}, {6.05, 1.62}, {6.62, 1.42}, {6.72, 0.98}, {6.3, 0.62},
                         {0.62, 0.62}};
constexpr Vec2 SKIRT[] = {{0.7, 1.42}, {6.1, 1.42}, {6.1, 1.0}, {0.52, 1.0}};
constexpr Vec2 TURRET[] = {{1.85, 1.72}, {2.1, 2.2}, {2.75, 2.42}, {4.25, 2.42}, {5.15, 2.26}, {5.3, 1.84}, {4.9, 1.66},
                           {2.05, 1.66}};
constexpr Vec2 CUPOLA[] = {{3.5, 2.42}, {3.58, 2.66}, {4.18, 2.66}, {4.26, 2.42}};
constexpr Vec2 MANTLET[] = {{1.62, 1.86}, {1.62, 2.18}, {2.08, 2.26}, {1.96, 1.78}};
// Negative x lies ahead of the hull's nose. The rear end at 1.62 meets the front of MANTLET, which
// is painted over it later.
constexpr Vec2 BARREL[] = {{-2.55, 1.97}, {-2.55, 2.09}, {-0.6, 2.1}, {-0.6, 2.15}, {0.15, 2.15}, {0.15, 2.1},
                           {1.62, 2.12}, {1.62, 1.94}, {0.15, 1.95}, {0.15, 1.9}, {-0.6, 1.9}, {-0.6, 1.95}};
struct Wheel {
  double x, y, radius;
};
constexpr Wheel ROAD_WHEELS[] = {{1.35, 0.44, 0.36}, {2.13, 0.44, 0.36}, {2.91, 0.44, 0.36},
                                 {3.69, 0.44, 0.36}, {4.47, 0.44, 0.36}, {5.25, 0.44, 0.36}};
constexpr Wheel SPROCKET{6.02, 0.78, 0.33}, IDLER{0.62, 0.74, 0.3};
constexpr double BELT = 0.08;  // thickness of the track

// NOSE is the muzzle, TAIL the rear of the hull and ROOF the top of the cupola. They repeat values
// from the outlines above and must be changed with them, since scale, centring and measures rest
// on these.
constexpr double NOSE = -2.55, TAIL = 6.72, ROOF = 2.66;  // of the whole vehicle
constexpr double ROOM = 0.9;                              // around it, for the measures

const Color INK = rgb(0xcbc7b6), SHEET_TOP = rgb(0x1d2123), SHEET_BOTTOM = rgb(0x131517);

// Turns metres into places on the sheet.
struct Draughtsman {
  Canvas& canvas;
  Vec2 corner;   // of the point (0, 0)
  double scale;  // units a metre

  // Height is subtracted, because y grows upward in metres but downward on the canvas.
  Vec2 at(double x, double y) const { return {corner.x + x * scale, corner.y - y * scale}; }
  Vec2 at(const Vec2& point) const { return at(point.x, point.y); }

  // Shades by height within the shape itself. The hull spans 0.62 to 1.62, so its nose at 1.12
  // gets an even mix of both colours. The points must differ in height, or the division has
  // nothing to divide by.
  void plate(std::span<const Vec2> points, const Color& top, const Color& bottom) const {
    std::vector<Vec2> places;
    double low = INF, high = -INF;
    for (const Vec2& point : points) {
      places.push_back(at(point));
      low = std::min(low, point.y);
      high = std::max(high, point.y);
    }
    std::vector<Color> colors;
    for (const Vec2& point : points) colors.push_back(lerp(bottom, top, (point.y - low) / (high - low)));
    canvas.polygon(places, colors);
    canvas.polyline(places, INK.with_alpha(0.5), 1.2, true);
  }

  void wheel(const Wheel& wheel, const Color& fill) const {
    const Vec2 center = at(wheel.x, wheel.y);
    const double radius = wheel.radius * scale;
    canvas.circle(center, radius, fill);
    canvas.ring(center, radius, INK.with_alpha(0.45), 1.2);
    canvas.ring(center, radius * 0.72, INK.with_alpha(0.22));
    canvas.ring(center, radius * 0.26, INK.with_alpha(0.4));
    for (int bolt = 0; bolt < 6; ++bolt) {
      // Six bolts 60 degrees apart, the half step putting the first at 30 degrees.
      const double angle = (bolt + 0.5) * TAU / 6;
      canvas.circle(center + Vec2(std::cos(angle), std::sin(angle)) * radius * 0.48, 1.2, INK.with_alpha(0.35));
    }
  }

  // A measure between two places, with its lines back to the vehicle.
  void measure(const Vec2& from, const Vec2& to, const Vec2& aside, std::string_view text) const {
    const Color color = UI::ACCENT.with_alpha(0.5);
    // The shift aside is in metres and so grows with the drawing, while arrowheads, letters and
    // gaps are in canvas units and keep their size.
    const Vec2 a = at(from + aside), b = at(to + aside), along = normalized(b - a), across{-along.y, along.x};
    // The helper lines run 12 percent past the measure, so that its ends stand clear.
    canvas.line(at(from), a + (a - at(from)) * 0.12, color.with_alpha(0.22));
    canvas.line(at(to), b + (b - at(to)) * 0.12, color.with_alpha(0.22));
    canvas.line(a, b, color);
    // The arrows point outward: the tips lie on the ends, and the bases 9 units inward, which is
    // why the direction is reversed for b.
    for (const auto& [tip, way] : {std::pair{a, along}, {b, -along}})
      canvas.polygon(std::array{tip, tip + way * 9.0 + across * 2.4, tip + way * 9.0 - across * 2.4}, color);
    constexpr double LETTERS = 13;
    const Vec2 middle = (a + b) * 0.5;
    const double width = canvas.text_width(text, LETTERS);
    // Along a level measure the text is centred and lifted by 7 units; beside an upright one it
    // starts 9 units to the right.
    const Vec2 corner = std::abs(along.x) > 0.5 ? Vec2(middle.x - width / 2, middle.y - 7) : middle + Vec2(9, 5);
    canvas.text(corner, text, LETTERS, UI::ACCENT.with_alpha(0.7));
  }
};

void draw_sheet(Canvas& canvas, const Rect& area) {
  canvas.gradient(area, std::array{SHEET_TOP, SHEET_BOTTOM}, true);
}

}  // namespace

void SideDrawing::set_place(const Rect& place) {
  if (place_ == place) return;
  place_ = place;
  redraw();
}

void SideDrawing::draw(Canvas& canvas) {
  draw_sheet(canvas, bounds());
  // The vehicle is 9.27 m long and 2.66 m high, so with room on both sides 11.07 × 4.46 m must
  // fit. A place of 1107 × 600 allows 100 units a metre by width and about 134 by height, and the
  // smaller one is taken.
  const Vec2 room = place_.size(), needed{TAIL - NOSE + 2 * ROOM, ROOF + 2 * ROOM};
  const double scale = std::min(room.x / needed.x, room.y / needed.y);
  // A place without width or height leaves the bare sheet.
  if (scale <= 0) return;
  const Vec2 middle = place_.center();
  // Puts the origin so that the middle of the length, x = 2.085, and half the roof's height fall
  // on the centre of the place.
  const Draughtsman pen{canvas, {middle.x - (NOSE + TAIL) / 2 * scale, middle.y + ROOF / 2 * scale}, scale};

  for (double x = -30; x <= 30; ++x) {
    const double place = pen.at(x, 0).x;
    canvas.line({place, 0}, {place, size().y}, INK.with_alpha(0.035));
  }
  for (double y = -20; y <= 20; ++y) {
    const double place = pen.at(0, y).y;
    canvas.line({0, place}, {size().x, place}, INK.with_alpha(0.035));
  }
  canvas.line(pen.at(-30, 0), pen.at(30, 0), INK.with_alpha(0.3), 1.5);

  const Color dark = rgb(0x1c1f1e), steel = rgb(0x353a36), green = rgb(0x4a5145), light = rgb(0x5d6556);
  // Later parts cover earlier ones: the skirt hides the tops of the wheels, and the turret covers
  // the inner ends of mantlet and cupola.
  pen.plate(BARREL, steel, dark);
  pen.plate(HULL, green, rgb(0x2b302b));
  for (const auto& wheel : ROAD_WHEELS) pen.wheel(wheel, steel);
  pen.wheel(IDLER, steel);
  pen.wheel(SPROCKET, steel);
  pen.plate(SKIRT, green, steel);
  pen.plate(CUPOLA, light, green);
  pen.plate(MANTLET, green, steel);
  pen.plate(TURRET, light, rgb(0x3c423a));

  // The texts are fixed, in millimetres: 6.72 + 2.55 = 9.27 m and 2.66 m. They do not follow the
  // constants by themselves. Both shifts, 0.62 and 0.55, stay within ROOM.
  pen.measure({NOSE, 0}, {TAIL, 0}, {0, -0.62}, "9 270");
  pen.measure({TAIL, 0}, {TAIL, ROOF}, {0.55, 0}, "2 660");
}

}  // namespace tess
