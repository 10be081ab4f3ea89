/*
 * Draws boxes with a fill, a border and rounded corners. box() works out the outer and inner
 * rectangle, the border widths and the radius in pixels, then tries sharp_box(), which puts the
 * box together from rectangles and takes round corners from the shared sheet. If that returns
 * false it has added nothing yet, and round_box() draws the same box from outlines that fade over
 * one pixel.
 */
#include <cmath>

#include "engine/ui/canvas/canvas.hpp"
#include "engine/ui/canvas/sheet.hpp"

namespace tess {

namespace {

constexpr double HALF = 0.5;  // pixels: an edge fades from half a pixel inside to half a pixel outside

// A rectangle with elliptic corners, in the order top left, top right, bottom right, bottom left.
struct RoundRect {
  Rect area;
  std::array<Vec2, 4> radii;

  // Moves the edge outward, or inward when negative, and keeps the corners concentric: radius 5
  // grown by 0.5 becomes 5.5. A corner without a radius stays sharp instead of turning round.
  RoundRect grown(double by) const {
    RoundRect result{area.grown(by), radii};
    for (Vec2& radius : result.radii)
      if (radius.x > 0 && radius.y > 0) radius = glm::max(radius + by, Vec2(0.0));
    return result;
  }

  // `steps` points a corner, clockwise from the left end of the top left one.
  void outline(int steps, std::vector<Vec2>& points) const {
    static constexpr Vec2 INWARD[4] = {{1, 1}, {-1, 1}, {-1, -1}, {1, -1}};
    const Vec2 corners[4] = {area.low, {area.high.x, area.low.y}, area.high, {area.low.x, area.high.y}};
    points.clear();
    for (int corner = 0; corner < 4; ++corner)
      for (int i = 0; i < steps; ++i) {
        // Each corner covers a quarter turn, the first from its left end to its top end. A single
        // step takes the middle, which avoids a division by zero; corner_steps() gives 1 only for
        // radius 0, where all angles meet in the same point.
        const double angle = PI / 2 * (corner + (steps == 1 ? 0.5 : double(i) / (steps - 1)));
        const Vec2 toward{-std::cos(angle), -std::sin(angle)};
        points.push_back(corners[corner] + (INWARD[corner] + toward) * radii[corner]);
      }
  }
};

int corner_steps(double radius) {
  // Larger corners get more points, but less than in proportion: radius 4 gives 5, radius 16 gives
  // 7, and 14 is the most.
  return radius <= 0 ? 1 : int(clamp(std::ceil(1.5 + std::sqrt(radius) * 1.3), 3, 14));
}

}  // namespace

void Canvas::box(const Rect& area, const BoxStyle& style) {
  const Rect outer = snapped(area);
  if (outer.low.x >= outer.high.x || outer.low.y >= outer.high.y) return;
  const bool bordered = style.line.a > 0 && style.border != Sides{};
  const Sides border = bordered ? Sides{line_width(style.border.left), line_width(style.border.top),
                                        line_width(style.border.right), line_width(style.border.bottom)}
                                : Sides{};
  const Vec2 size = outer.size();
  // At most half the shorter side, so that corners cannot overlap: radius 20 on a box of 100 by 30
  // becomes 15.
  const double radius = std::min(style.radius * scale(), std::min(size.x, size.y) / 2);
  // A border wider than the box stops at the opposite outer edge.
  const Rect inner{glm::min(outer.low + border.corner(), outer.high),
                   glm::max(outer.high - Vec2(border.right, border.bottom), outer.low)};
  if (!sharp_box(outer, inner, border, radius, style)) round_box(outer, inner, border, radius, style);
}

// On the grid of pixels a box is a few rectangles with a little picture in each corner.
bool Canvas::sharp_box(const Rect& outer, const Rect& inner, const Sides& border, double radius,
                       const BoxStyle& style) {
  const bool round = radius >= 0.3;
  const Vec2 size = outer.size();
  // The corner squares must hold the curve and the full border on both sides: radius 5.2 with a
  // border of 2 gives squares of 6 pixels.
  const double most = std::max({std::ceil(radius), border.left, border.top, border.right, border.bottom});
  const double corner = round ? most : 0;
  // Sharp corners never fail here, even off the pixel grid. Round ones need whole pixels, room for
  // two squares along the shorter side, and a size the sheet accepts.
  if (round && (!grid_.crisp || 2 * corner > std::min(size.x, size.y) || corner > Sheet::MOST_PICTURE))
    return false;

  const Vec2 low = outer.low + corner, high = outer.high - corner;  // between the corners
  solid({{low.x, inner.low.y}, {high.x, inner.high.y}}, style.fill);
  if (border != Sides{}) {
    const double left = round ? low.x : outer.low.x, right = round ? high.x : outer.high.x;
    solid({{left, outer.low.y}, {right, inner.low.y}}, style.line);
    solid({{left, inner.high.y}, {right, outer.high.y}}, style.line);
    // The side strips start below the top strip or the corner square, whichever reaches further,
    // so that a translucent border is not painted twice there.
    const double top = std::max(low.y, inner.low.y), bottom = std::min(high.y, inner.high.y);
    solid({{outer.low.x, top}, {inner.low.x, bottom}}, style.line);
    solid({{inner.high.x, top}, {outer.high.x, bottom}}, style.line);
  }
  if (!round) return true;
  // The fill so far spans only the columns between the corner squares; these two pieces add what
  // lies beside it, from the border inward.
  solid({{inner.low.x, low.y}, {low.x, high.y}}, style.fill);
  solid({{high.x, low.y}, {inner.high.x, high.y}}, style.fill);

  use(Drawing::Source::SHEET);
  const Color white{1, 1, 1, 1};
  for (int i = 0; i < 4; ++i) {
    const bool right = i % 2 == 1, bottom = i >= 2;
    const Vec2 widths{right ? border.right : border.left, bottom ? border.bottom : border.top};
    // The picture is that of a top left corner, with the widths of the two sides that meet here.
    // Its colours are already in it, hence the white tint.
    const Sheet::Place place =
        Sheet::shared().find(Sheet::BoxCorner{int(corner), radius, widths, style.fill, style.line});
    Vec2 from(place.x, place.y), to = from + corner;
    // The other corners read the picture mirrored: with 6 pixels from x 40, a right corner runs
    // from 46 back to 40.
    if (right) std::swap(from.x, to.x);
    if (bottom) std::swap(from.y, to.y);
    const Vec2 at{right ? high.x : outer.low.x, bottom ? high.y : outer.low.y}, end = at + corner;
    quad(add(at, from, white), add({end.x, at.y}, {to.x, from.y}, white), add(end, to, white),
         add({at.x, end.y}, {from.x, to.y}, white));
  }
  return true;
}

// Anywhere between the pixels, at any size: outlines that fade.
void Canvas::round_box(const Rect& outer, const Rect& inner, const Sides& border, double radius,
                       const BoxStyle& style) {
  const bool bordered = border != Sides{};
  const int steps = corner_steps(radius);
  const int count = 4 * steps;
  const RoundRect outside{outer, {Vec2(radius), Vec2(radius), Vec2(radius), Vec2(radius)}};
  const std::array inward{border.corner(), Vec2(border.right, border.top), Vec2(border.right, border.bottom),
                          Vec2(border.left, border.bottom)};
  RoundRect inside{inner, outside.radii};
  // The border eats into the radius on each axis: radius 8 with 2 at the left and 3 on top leaves
  // 6 by 5. A border thicker than the radius leaves a sharp inner corner.
  for (int i = 0; i < 4; ++i) inside.radii[i] = glm::max(Vec2(radius) - inward[i], Vec2(0.0));

  use(Drawing::Source::PLAIN);
  std::vector<Vec2> points;
  // Adds one outline and returns its first corner. All outlines have the same number of points,
  // also where a corner is sharp and they coincide, so that band() can join them one to one.
  auto ring = [&](const RoundRect& shape, const Color& color) {
    const std::uint32_t first = drawing_.parts.back().corners;
    shape.outline(steps, points);
    for (const Vec2& point : points) add(point, color);
    return first;
  };
  auto band = [&](std::uint32_t a, std::uint32_t b) {
    for (int i = 0, last = count - 1; i < count; last = i++) quad(a + last, a + i, b + i, b + last);
  };

  if (style.fill.a > 0) {
    // Under an opaque border the fill ends in its middle, so that no gap shows between them.
    const bool hidden = bordered && style.line.a >= 1;
    const RoundRect shape = hidden ? inside.grown(HALF) : inside;
    const std::uint32_t edge = ring(hidden ? shape : shape.grown(-HALF), style.fill);
    // The fill is cut into level rows between the left and right halves of the outline. With 5
    // steps the left side takes points 4 to 0, then 19 to 15, while the right side takes 5 to 14.
    for (int row = 0; row + 1 < 2 * steps; ++row) {
      const auto left = [&](int i) {
        return edge + std::uint32_t(i < steps ? steps - 1 - i : 5 * steps - 1 - i);
      };
      const auto right = [&](int i) { return edge + std::uint32_t(steps + i); };
      quad(left(row), right(row), right(row + 1), left(row + 1));
    }
    if (!hidden) band(ring(shape.grown(HALF), style.fill.with_alpha(0)), edge);
  }
  if (bordered) {
    const Color clear = style.line.with_alpha(0);
    const std::uint32_t outer_edge = ring(outside.grown(-HALF), style.line);
    band(ring(outside.grown(HALF), clear), outer_edge);
    // With a border of 1 pixel, the outer edge moved in by a half and the inner edge moved out by
    // a half are the same line, so one outline serves for both.
    const bool thin = std::max({border.left, border.top, border.right, border.bottom}) <= 1;
    const std::uint32_t inner_edge = thin ? outer_edge : ring(inside.grown(HALF), style.line);
    if (!thin) band(outer_edge, inner_edge);
    band(inner_edge, ring(inside.grown(-HALF), clear));
  }
}

}  // namespace tess
