/*
 * Turns drawing calls in interface units into triangles in pixels, gathered in the parts of a
 * Drawing. Points go through pixels(), which applies the place and the scale, and through
 * snapped() where edges are to be crisp. use() continues the last part or opens a new one, and the
 * corners and triangles added next belong to it, so it has to come before them. Pictures are taken
 * from the shared sheet if it has a place for them, else from their own texture.
 */
#include "engine/ui/canvas/canvas.hpp"

#include <cmath>

#include "engine/ui/canvas/sheet.hpp"

namespace tess {

namespace {

// Rounds to the nearest step: 0.5 gives 127.5 + 0.5 = 128, and 1 gives 255.5, cut to 255.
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
  // Rounding happens on the screen, not in the drawing: with an origin of 0.25, pixel 10.4 becomes
  // floor(11.15) - 0.25 = 10.75, which lies on screen pixel 11.
  return grid_.crisp ? glm::floor(pixel + grid_.origin + 0.5) - grid_.origin : pixel;
}

Rect Canvas::snapped(const Rect& area) const {
  return {snapped(pixels(area.low)), snapped(pixels(area.high))};
}

// On a crisp grid a line never vanishes: width 1 at scale 0.4 still gives 1 pixel, at scale 1.5 it
// gives 2. Width 0 stays 0.
double Canvas::line_width(double width) const {
  const double wide = width * scale();
  return grid_.crisp && width > 0 ? std::max(1.0, std::round(wide)) : wide;
}

// ---- Triangles

std::uint32_t Canvas::add(const Vec2& pixel, const Vec2& uv, const Color& color) {
  Drawing::Part& part = drawing_.parts.back();
  part.extent.add(pixel);
  drawing_.corners.push_back({float(pixel.x),
                              float(pixel.y),
                              float(uv.x),
                              float(uv.y),
                              {byte(color.r), byte(color.g), byte(color.b), byte(color.a)}});
  // Corners are numbered within their part, so indices must not reach across a call of use() that
  // opens another.
  return part.corners++;
}

std::uint32_t Canvas::add(const Vec2& pixel, const Color& color) {
  return add(pixel, {0, 0}, color);
}

void Canvas::triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
  drawing_.indices.insert(drawing_.indices.end(), {a, b, c});
  drawing_.parts.back().indices += 3;
}

void Canvas::quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
  triangle(a, b, c);
  triangle(a, c, d);
}

void Canvas::use(Drawing::Source source, const TextureRef& texture) {
  std::vector<Drawing::Part>& parts = drawing_.parts;
  // Only the last part is compared, never an earlier one: what is drawn later stays later in the
  // list.
  if (parts.empty() || parts.back().source != source || parts.back().texture != texture)
    parts.push_back({source, texture, nullptr, {}});
}

void Canvas::solid(const Rect& area, const Color& color) {
  // Callers rely on this check: a border of width 0 or a reversed rectangle arrives here as an
  // empty area and adds nothing.
  if (area.low.x >= area.high.x || area.low.y >= area.high.y || color.a <= 0) return;
  use(Drawing::Source::PLAIN);
  quad(add(area.low, color), add({area.high.x, area.low.y}, color), add(area.high, color),
       add({area.low.x, area.high.y}, color));
}

// ---- Boxes

void Canvas::fill(const Rect& area, const Color& color) {
  solid(snapped(area), color);
}

void Canvas::gradient(const Rect& area, std::span<const Color> stops, bool down) {
  const Rect target = snapped(area);
  use(Drawing::Source::PLAIN);
  std::uint32_t last = 0;
  for (std::size_t i = 0; i < stops.size(); ++i) {
    // Three stops lie at 0, 0.5 and 1. A single stop would divide by zero and is put at 0; it gets
    // corners but no quad.
    const double share = stops.size() > 1 ? double(i) / double(stops.size() - 1) : 0;
    const Vec2 a =
        lerp(target.low, down ? Vec2(target.low.x, target.high.y) : Vec2(target.high.x, target.low.y), share);
    // Each stop adds two corners, first and first + 1, on opposite sides of the area; a quad joins
    // them to the pair before.
    const std::uint32_t first = add(a, stops[i]);
    add(down ? Vec2(target.high.x, a.y) : Vec2(a.x, target.high.y), stops[i]);
    if (i > 0) quad(last, first, first + 1, last + 1);
    last = first;
  }
}

void Canvas::frame(const Rect& area, const Color& color, double width) {
  box(area, {.line = color, .border = Sides::all(width)});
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
  // Only a whole picture on a crisp grid is asked for in the size it covers on the screen.
  // Otherwise the size of the texture is used, which stays the same while the drawing is scaled.
  const Sheet::Place place =
      Sheet::shared().find(texture, grid_.crisp && whole ? int(std::lround(size.x)) : texture->width(),
                           grid_.crisp && whole ? int(std::lround(size.y)) : texture->height());
  if (place.width > 0) {
    const Vec2 corner(place.x, place.y), extent(place.width, place.height);
    // On the sheet coordinates count in its pixels, on a texture from 0 to 1. In a place at x 64
    // that is 20 wide, 0.5 becomes 74.
    uv = {corner + uv.low * extent, corner + uv.high * extent};
    use(Drawing::Source::SHEET);
  } else {
    use(Drawing::Source::TEXTURE, texture);
  }
  quad(add(target.low, uv.low, tint), add({target.high.x, target.low.y}, {uv.high.x, uv.low.y}, tint),
       add(target.high, uv.high, tint), add({target.low.x, target.high.y}, {uv.low.x, uv.high.y}, tint));
}

void Canvas::effect(const MaterialRef& effect, const Rect& area) {
  if (!effect) return;
  // This bypasses use(), so that two effects in a row stay two parts. The area is passed along
  // because no corners follow.
  drawing_.parts.push_back({Drawing::Source::EFFECT, nullptr, effect, snapped(area)});
}

}  // namespace tess
