/*
 * Draws one of six aiming marks around the canvas's origin. Callers get a scale from unit and pass
 * it to draw, which picks a function by style and hands it a Pen. The mark functions work in
 * drawing units, and the Pen multiplies by the scale as it strokes.
 */
#include "combat/sight/sight_reticle.hpp"

namespace tess::SightReticle {

namespace {

constexpr Color OUTLINE = rgb(0x18201c), OPTICAL = rgb(0xf1e9cb), ELECTRONIC = rgb(0xb9efd1);

struct Pen {
  Canvas& canvas;
  double unit;
  Color ink;

  // The dark line goes first and is wider, so a rim of about one unit stays visible on both sides
  // of the ink.
  void stroke(const Vec2& from, const Vec2& to) const {
    canvas.line(from * unit, to * unit, OUTLINE, 3.2 * unit);
    canvas.line(from * unit, to * unit, ink, 1.15 * unit);
  }
  void both_sides(const Vec2& from, const Vec2& to) const {
    stroke({-from.x, from.y}, {-to.x, to.y});
    stroke(from, to);
  }
  void wings(double gap, double span) const { both_sides({gap, 0}, {span, 0}); }
  void posts(double gap, double span) const {
    stroke({0, -gap}, {0, -span});
    stroke({0, gap}, {0, span});
  }
  void ticks(std::initializer_list<double> places, double above, double below) const {
    for (const double x : places) both_sides({x, -above}, {x, below});
  }
  void bar(double y, double half) const { stroke({-half, y}, {half, y}); }
  void chevron() const { both_sides({6, 3}, {0, -4}); }
};

void triangles(const Pen& pen) {
  // The middle triangle is 10 high with its tip at y = -7; the outer ones are 6 high with tips at
  // -3.
  for (const double x : {-29, 0, 29}) {
    const double height = x == 0 ? 10 : 6, half = 0.6 * height;
    const Vec2 left{x - half, 3}, right{x + half, 3}, tip{x, 3 - height};
    pen.stroke(left, tip);
    pen.stroke(tip, right);
    pen.stroke(left, right);
  }
  pen.wings(46, 113);
  pen.ticks({89, 106}, 3, 3);
}

void ladder(const Pen& pen) {
  pen.wings(14, 105);
  pen.chevron();
  pen.stroke({0, 14}, {0, 91});
  // Gives bars at 24, 36, 48, 60, 72 and 84, with half-widths 5, 8, 5, 8, 5 and 8.
  for (int i = 0; i < 6; ++i) pen.bar(24 + 12 * i, i % 2 == 0 && i < 5 ? 5 : 8);
}

void cross(const Pen& pen) {
  pen.wings(3, 107);
  pen.posts(3, 85);
  pen.ticks({14, 25, 47, 58}, 3, 3);
  pen.ticks({36, 69}, 6, 6);
}

// How far a target of a man's height is: where he fits between the curve and its base.
void range_curve(const Pen& pen) {
  pen.wings(25, 110);
  pen.chevron();
  pen.stroke({0, 16}, {0, 76});
  pen.ticks({40, 55, 70, 85}, 4, 4);
  const Vec2 start{-81, 49};
  Vec2 last = start;
  for (int i = 1; i <= 8; ++i) {
    const double t = i / 8.0;
    // Runs from (-81, 49) through (-53, 29.5) to (-25, 23), so the gap to the base widens from 0
    // to 26.
    const Vec2 next{-81 + 56 * t, 49 - 26 * (2 * t - t * t)};
    pen.stroke(last, next);
    last = next;
  }
  pen.stroke(start, {-25, 49});
}

void brackets(const Pen& pen) {
  for (const double y : {-22, 22}) {
    pen.both_sides({25, y}, {15, y});
    // sign(y) turns both legs towards the middle, to y = -12 and 12.
    pen.both_sides({25, y}, {25, y - 10 * sign(y)});
  }
  pen.wings(39, 103);
  pen.ticks({60, 80, 100}, 0, 6);
  pen.stroke({0, -42}, {0, -62});
  pen.stroke({0, 35}, {0, 81});
  for (const double y : {45, 58, 71}) pen.bar(y, 5);
  pen.bar(0, 5);
  pen.stroke({0, -5}, {0, 5});
}

void ring(const Pen& pen) {
  pen.canvas.ring({0, 0}, 9 * pen.unit, OUTLINE, 3.5 * pen.unit, 28);
  pen.canvas.ring({0, 0}, 9 * pen.unit, pen.ink, 1.2 * pen.unit, 28);
  pen.wings(18, 92);
  pen.posts(20, 76);
  pen.ticks({34, 48, 62, 76}, 3, 3);
}

}  // namespace

double unit(const Vec2& screen) {
  // A 720-high landscape screen gives 1.59; one of 1080 would give 2.39 and is held at 2.1.
  return clamp(std::min(screen.x, screen.y) / 452, 0.64, 2.1);
}

void draw(Canvas& canvas, int style, bool electronic, double unit) {
  constexpr void (*MARKS[STYLES])(const Pen&) = {triangles, ladder, cross, range_curve, brackets, ring};
  if (style < 0 || style >= STYLES) return;
  // Styles 4 and 5 take the electronic ink whatever the caller says.
  MARKS[style]({canvas, unit, electronic || style >= 4 ? ELECTRONIC : OPTICAL});
}

}  // namespace tess::SightReticle
