#include "engine/ui/canvas/canvas.hpp"

#include <cmath>

#include "engine/ui/canvas/sheet.hpp"

namespace tess {

namespace {

constexpr double HALF = 0.5;  // pixels: an edge fades from half a pixel inside to half a pixel outside

// A rectangle with elliptic corners, in the order top left, top right, bottom right, bottom left.
struct RoundRect {
  Rect area;
  std::array<Vec2, 4> radii;

  RoundRect grown(double by) const {
    RoundRect result{area.grown(by), radii};
    for (auto& radius : result.radii)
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
        const double angle = PI / 2 * (corner + (steps == 1 ? 0.5 : double(i) / (steps - 1)));
        const Vec2 toward{-std::cos(angle), -std::sin(angle)};
        points.push_back(corners[corner] + (INWARD[corner] + toward) * radii[corner]);
      }
  }
};

int corner_steps(double radius) {
  return radius <= 0 ? 1 : int(clamp(std::ceil(1.5 + std::sqrt(radius) * 1.3), 3, 14));
}

std::uint8_t byte(double part) {
  return std::uint8_t(clamp(part, 0, 1) * 255 + 0.5);
}

}  // namespace

Canvas::Canvas(Drawing& drawing, const Grid& grid, std::shared_ptr<const Font> font)
    : drawing_(drawing), grid_(grid), font_(std::move(font)) {
  drawing_.edition = Sheet::shared().edition();
}

void Canvas::set_place(const Vec2& offset, double scale) {
  place_offset_ = offset;
  place_scale_ = scale;
}

// ---- Pixels

Vec2 Canvas::snapped(const Vec2& pixel) const {
  return grid_.crisp ? glm::floor(pixel + grid_.origin + 0.5) - grid_.origin : pixel;
}

Rect Canvas::snapped(const Rect& area) const {
  return {snapped(pixels(area.low)), snapped(pixels(area.high))};
}

double Canvas::line_width(double width) const {
  const double wide = width * scale();
  return grid_.crisp && width > 0 ? std::max(1.0, std::round(wide)) : wide;
}

// ---- Triangles

std::uint32_t Canvas::add(const Vec2& pixel, const Vec2& uv, const Color& color) {
  drawing_.extent.add(pixel);
  drawing_.corners.push_back({float(pixel.x),
                              float(pixel.y),
                              float(uv.x),
                              float(uv.y),
                              {byte(color.r), byte(color.g), byte(color.b), byte(color.a)}});
  return std::uint32_t(drawing_.corners.size() - 1);
}

std::uint32_t Canvas::add(const Vec2& pixel, const Color& color) {
  return add(pixel, Sheet::WHITE, color);
}

void Canvas::triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
  drawing_.indices.insert(drawing_.indices.end(), {a, b, c});
  drawing_.parts.back().end = std::uint32_t(drawing_.indices.size());
}

void Canvas::quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
  triangle(a, b, c);
  triangle(a, c, d);
}

void Canvas::use(const TextureRef& texture) {
  auto& parts = drawing_.parts;
  if (parts.empty() || parts.back().effect || parts.back().texture != texture)
    parts.push_back({texture, std::uint32_t(drawing_.indices.size())});
}

void Canvas::solid(const Rect& area, const Color& color) {
  if (area.low.x >= area.high.x || area.low.y >= area.high.y || color.a <= 0) return;
  use(nullptr);
  quad(add(area.low, color), add({area.high.x, area.low.y}, color), add(area.high, color),
       add({area.low.x, area.high.y}, color));
}

// ---- Boxes

void Canvas::fill(const Rect& area, const Color& color) {
  solid(snapped(area), color);
}

void Canvas::gradient(const Rect& area, std::span<const Color> stops, bool down) {
  const Rect target = snapped(area);
  use(nullptr);
  std::uint32_t last = 0;
  for (std::size_t i = 0; i < stops.size(); ++i) {
    const double share = stops.size() > 1 ? double(i) / double(stops.size() - 1) : 0;
    const Vec2 a =
        lerp(target.low, down ? Vec2(target.low.x, target.high.y) : Vec2(target.high.x, target.low.y), share);
    const auto first = add(a, stops[i]);
    add(down ? Vec2(target.high.x, a.y) : Vec2(a.x, target.high.y), stops[i]);
    if (i > 0) quad(last, first, first + 1, last + 1);
    last = first;
  }
}

void Canvas::frame(const Rect& area, const Color& color, double width) {
  box(area, {.line = color, .border = Sides::all(width)});
}

void Canvas::box(const Rect& area, const BoxStyle& style) {
  const Rect outer = snapped(area);
  if (outer.low.x >= outer.high.x || outer.low.y >= outer.high.y) return;
  const bool bordered = style.line.a > 0 && style.border != Sides{};
  const Sides border = bordered ? Sides{line_width(style.border.left), line_width(style.border.top),
                                        line_width(style.border.right), line_width(style.border.bottom)}
                                : Sides{};
  const Vec2 size = outer.size();
  const double radius = std::min(style.radius * scale(), std::min(size.x, size.y) / 2);
  const Rect inner{glm::min(outer.low + border.corner(), outer.high),
                   glm::max(outer.high - Vec2(border.right, border.bottom), outer.low)};

  if (radius < 0.3) {
    solid(inner, style.fill);
    if (!bordered) return;
    solid({outer.low, {outer.high.x, inner.low.y}}, style.line);
    solid({{outer.low.x, inner.high.y}, outer.high}, style.line);
    solid({{outer.low.x, inner.low.y}, {inner.low.x, inner.high.y}}, style.line);
    solid({{inner.high.x, inner.low.y}, {outer.high.x, inner.high.y}}, style.line);
    return;
  }

  const int steps = corner_steps(radius);
  const int count = 4 * steps;
  const RoundRect outside{outer, {Vec2(radius), Vec2(radius), Vec2(radius), Vec2(radius)}};
  const std::array inward{border.corner(), Vec2(border.right, border.top), Vec2(border.right, border.bottom),
                          Vec2(border.left, border.bottom)};
  RoundRect inside{inner, outside.radii};
  for (int i = 0; i < 4; ++i) inside.radii[i] = glm::max(Vec2(radius) - inward[i], Vec2(0.0));

  use(nullptr);
  std::vector<Vec2> points;
  auto ring = [&](const RoundRect& shape, const Color& color) {
    const auto first = std::uint32_t(drawing_.corners.size());
    shape.outline(steps, points);
    for (const auto& point : points) add(point, color);
    return first;
  };
  auto band = [&](std::uint32_t a, std::uint32_t b) {
    for (int i = 0, last = count - 1; i < count; last = i++) quad(a + last, a + i, b + i, b + last);
  };

  if (style.fill.a > 0) {
    // Under an opaque border the fill ends in its middle, so that no gap shows between them.
    const bool hidden = bordered && style.line.a >= 1;
    const RoundRect shape = hidden ? inside.grown(HALF) : inside;
    const auto edge = ring(hidden ? shape : shape.grown(-HALF), style.fill);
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
    const auto clear = style.line.with_alpha(0);
    const auto outer_edge = ring(outside.grown(-HALF), style.line);
    band(ring(outside.grown(HALF), clear), outer_edge);
    const bool thin = std::max({border.left, border.top, border.right, border.bottom}) <= 1;
    const auto inner_edge = thin ? outer_edge : ring(inside.grown(HALF), style.line);
    if (!thin) band(outer_edge, inner_edge);
    band(inner_edge, ring(inside.grown(-HALF), clear));
  }
}

// ---- Pictures

void Canvas::picture(const TextureRef& texture, const Rect& area, const Color& tint) {
  if (texture) picture(texture, area, Rect::at({0, 0}, {texture->width(), texture->height()}), tint);
}

void Canvas::picture(const TextureRef& texture, const Rect& area, const Rect& part, const Color& tint) {
  if (!texture || tint.a <= 0) return;
  const Rect target = snapped(area);
  const Vec2 size = target.size(), full(texture->width(), texture->height());
  if (target.low.x >= target.high.x || target.low.y >= target.high.y) return;

  Rect uv{part.low / full, part.high / full};
  const bool whole = part == Rect::at({0, 0}, full);
  const auto place =
      Sheet::shared().find(texture, grid_.crisp && whole ? int(std::lround(size.x)) : texture->width(),
                           grid_.crisp && whole ? int(std::lround(size.y)) : texture->height());
  if (place.width > 0) {
    const Vec2 corner(place.x, place.y), extent(place.width, place.height);
    uv = {corner + uv.low * extent, corner + uv.high * extent};
  }
  use(place.width > 0 ? nullptr : texture);
  quad(add(target.low, uv.low, tint), add({target.high.x, target.low.y}, {uv.high.x, uv.low.y}, tint),
       add(target.high, uv.high, tint), add({target.low.x, target.high.y}, {uv.low.x, uv.high.y}, tint));
}

void Canvas::effect(const MaterialRef& effect, const Rect& area) {
  if (!effect) return;
  const Rect target = snapped(area);
  drawing_.extent.add(target);
  drawing_.parts.push_back({nullptr, std::uint32_t(drawing_.indices.size()), effect, target});
}

}  // namespace tess
