/*
 * Turns laid-out text into quads that take their pictures from the shared sheet. Each line is
 * walked cluster by cluster with a pen in the layout's units, and only the single letter is turned
 * into pixels. A layout is gone over up to three times, for shadow, outline and fill, because what
 * is drawn later lies on top.
 */
#include <cmath>

#include "engine/ui/canvas/canvas.hpp"
#include "engine/ui/canvas/sheet.hpp"

namespace tess {

namespace {

constexpr double LIGHT = 0.42;  // luminance from which text counts as light
constexpr int SHIFTS = 4;       // places of a letter within a pixel

// While text is being enlarged smoothly its letters are drawn in few sizes and stretched.
double stepped(double size) {
  // Rounds up, so that letters are shrunk and not enlarged: 30 has steps of 4 and gives 32, which
  // is then drawn at 30 / 32 of its size.
  const double step = size > 64 ? 8 : size > 24 ? 4 : 2;
  return std::ceil(size / step) * step;
}

}  // namespace

void Canvas::text(const Vec2& baseline, std::string_view text, double size, const Color& color) {
  const TextLayout layout(shape(font_, text), {.size = size});
  this->text(baseline - Vec2(0, font_->ascent(size)), layout, {color});
}

void Canvas::text(const Vec2& corner, const TextLayout& layout, const TextLook& look) {
  lines(corner, layout, 0, layout.lines().size(), look);
}

void Canvas::lines(const Vec2& corner, const TextLayout& layout, std::size_t first, std::size_t end,
                   const TextLook& look) {
  auto pass = [&](const Vec2& offset, const Color& color, double outline,
                  std::span<const ColorRun> runs = {}) {
    for (std::size_t i = first; i < end; ++i)
      letters(layout, layout.lines()[i], corner + offset, color, outline, runs);
  };
  // The shadow gets the outline's width too, so that it matches the outlined letter.
  if (look.shadow.a > 0) pass(look.shadow_offset, look.shadow, look.outline);
  if (look.outline > 0) pass({0, 0}, look.outline_color, look.outline);
  // Only the fill gets the runs; shadow and outline keep one colour throughout.
  pass({0, 0}, look.color, 0, look.runs);
}

void Canvas::letters(const TextLayout& layout, const TextLine& line, const Vec2& corner, const Color& color,
                     double outline, std::span<const ColorRun> runs) {
  // With runs the base colour may be transparent while a run is not.
  if (color.a <= 0 && runs.empty()) return;
  const ShapedText& text = *layout.text();
  const double size = layout.format().size, wanted = size * scale();
  const double drawn = grid_.crisp ? wanted : stepped(wanted), stretch = wanted / drawn;
  auto& sheet = Sheet::shared();
  use(Drawing::Source::SHEET);

  auto letter = [&](const ShapedText& source, const ShapedText::Glyph& glyph, double pen, const Color& ink) {
    Vec2 at = pixels(corner + Vec2(line.x + pen + glyph.x * size, line.baseline + glyph.y * size));
    double shift = 0;
    if (grid_.crisp) {
      // Rounds to quarters of a pixel: 10.3 becomes 10.25, so the quad starts at pixel 10 and the
      // sheet is asked for the letter shifted by 0.25.
      const double x = std::floor((at.x + grid_.origin.x) * SHIFTS + 0.5) / SHIFTS;
      shift = x - std::floor(x);
      at = {std::floor(x) - grid_.origin.x, snapped(at).y};
    }
    // The outline is divided by the stretch because the quad below multiplies it in again.
    const Sheet::Place place = sheet.find({source.font, glyph.face, glyph.id, drawn, shift,
                                           outline * scale() / stretch, ink.luminance() > LIGHT});
    // Either a letter without ink, such as a space, or a sheet without room.
    if (place.width == 0) return;
    // A stretched letter takes one empty pixel around it along, so that its edge stays soft.
    const double rim = grid_.crisp ? 0 : 1;
    const Vec2 low = at + Vec2(place.left - rim, place.top - rim) * stretch;
    const Vec2 high = low + Vec2(place.width + 2 * rim, place.height + 2 * rim) * stretch;
    const Vec2 from(place.x - rim, place.y - rim),
        to(place.x + place.width + rim, place.y + place.height + rim);
    quad(add(low, from, ink), add({high.x, low.y}, {to.x, from.y}, ink), add(high, to, ink),
         add({low.x, high.y}, {from.x, to.y}, ink));
  };

  double pen = 0;
  const Color* ink = &color;
  for (std::size_t i = line.first; i < line.end; ++i) {
    while (!runs.empty() && runs.front().end <= text.clusters[i].byte) runs = runs.subspan(1);
    ink = runs.empty() ? &color : &runs.front().color;
    for (std::uint32_t glyph = text.clusters[i].first_glyph; glyph < text.glyphs_end(i); ++glyph)
      letter(text, text.glyphs[glyph], pen, *ink);
    pen += text.clusters[i].advance * size;
  }
  if (!line.cut) return;
  // The pen now stands behind the last cluster and `ink` still holds its colour, so the dots carry
  // on from there.
  const std::shared_ptr<const ShapedText> dots = shape(text.font, "…");
  for (const ShapedText::Glyph& glyph : dots->glyphs) letter(*dots, glyph, pen, *ink);
}

}  // namespace tess
