/*
 * Makes a whole theme out of the few colours of a palette. of_palette() first mixes the shades in
 * between, then sets the looks common to all controls and after them those of single kinds, by
 * name. The small helpers build the box styles, so that borders, corners and margins agree from
 * one kind to the next. standard() runs of_palette() once with fixed colours and hands out that
 * same theme from then on.
 */
#include "engine/ui/theme.hpp"

namespace tess {

namespace {

constexpr double RADIUS = 2;

// Without a line colour the border is clear but still one unit wide, so boxes with and without a
// line have the same measures.
BoxStyle box(const Color& fill, const Color& line = {0, 0, 0, 0}) {
  return {fill, line, Sides::all(1), RADIUS, Sides::of(12, 8)};
}

BoxStyle bar(const Color& fill, double radius) {
  return {.fill = fill, .radius = radius};
}

// Marked as chosen: a rail at its left side.
BoxStyle rail(const Color& fill, const Color& line) {
  // Only the left border grows, from 1 to 3; the margins stay those of box().
  BoxStyle style = box(fill, line);
  style.border.left = 3;
  return style;
}

}  // namespace

std::shared_ptr<Theme> Theme::of_palette(const Palette& p) {
  auto theme = std::make_shared<Theme>();
  const Color clear{0, 0, 0, 0}, faint = lerp(p.muted, p.back, 0.3);
  // Both shades go from the panel towards the text, so they turn lighter in a dark palette and
  // darker in a light one. With a panel channel of 32 and a text channel of 240, raised is about
  // 38 and higher about 49.
  const Color raised = lerp(p.panel, p.text, 0.03), higher = lerp(p.panel, p.text, 0.08);
  const Color chosen = lerp(p.panel, p.accent, 0.14), sunken = p.back.darkened(0.2);

  // The focus box has a clear fill and only an accent line, so it can lie over another box without
  // hiding it.
  theme->common()
      .set(Look::FONT, Font::platform())
      .set(Look::FONT_SIZE, 16)
      .set(Look::TEXT, p.text)
      .set(Look::TEXT_HOVERED, p.accent)
      .set(Look::TEXT_PRESSED, p.accent)
      .set(Look::TEXT_DISABLED, faint)
      .set(Look::TEXT_FOCUSED, p.text)
      .set(Look::TEXT_OUTLINE, {0, 0, 0})
      .set(Look::TEXT_SHADOW, clear)
      .set(Look::ICON, {1, 1, 1})
      .set(Look::ICON_HOVERED, {1, 1, 1})
      .set(Look::ICON_PRESSED, {1, 1, 1})
      .set(Look::ICON_FOCUSED, {1, 1, 1})
      .set(Look::ICON_DISABLED, {1, 1, 1, 0.45})
      .set(Look::PLACEHOLDER, p.muted)
      .set(Look::CARET, p.accent)
      .set(Look::SELECTION, lerp(p.back, p.accent, 0.4))
      .set(Look::MARK, p.accent)
      .set(Look::GAP, 7)
      .set(Look::GAP_DOWN, 7)
      .set(Look::BOX_FOCUSED, box(clear, p.accent));

  // The line takes on more of the accent from state to state: a quarter when hovered, six tenths
  // when pressed. The pressed box also gets the wide left border.
  theme->of("Button")
      .set(Look::BOX, box(raised, higher))
      .set(Look::BOX_HOVERED, box(higher, lerp(p.seam, p.accent, 0.25)))
      .set(Look::BOX_PRESSED, rail(chosen, lerp(p.seam, p.accent, 0.6)))
      .set(Look::BOX_DISABLED, box(lerp(p.back, p.panel, 0.5), p.panel));
  Looks& check_box = theme->of("CheckBox");
  // All four states get one style that names nothing but margins, so the content keeps its place
  // when the state changes.
  for (LookEntry<BoxStyle> entry : {Look::BOX, Look::BOX_HOVERED, Look::BOX_PRESSED, Look::BOX_DISABLED})
    check_box.set(entry, {.margins = Sides::of(2, 8)});
  theme->of("Link").set(Look::TEXT, p.accent).set(Look::TEXT_HOVERED, p.text);
  theme->of("Panel").set(Look::BOX, box(p.panel, p.seam));
  theme->of("Dialog").set(Look::BOX, box(p.back, p.seam));
  theme->of("Tooltip").set(Look::BOX, box(p.back, p.seam)).set(Look::FONT_SIZE, 15);
  theme->of("PopupMenu")
      .set(Look::BOX, {p.panel, p.seam, Sides::all(1), RADIUS, Sides::all(6)})
      .set(Look::FILLED, box(chosen))
      .set(Look::GAP_DOWN, 12);
  theme->of("TextField").set(Look::BOX, box(sunken, p.seam)).set(Look::BOX_READ_ONLY, box(p.back, p.seam));
  theme->of("ProgressBar").set(Look::BOX, bar(higher, RADIUS)).set(Look::FILLED, bar(p.accent, RADIUS));
  // The handles are plain pictures, 12 by 22 pixels of one colour, made anew for each theme
  // because the colour comes from the palette.
  theme->of("Slider")
      .set(Look::BOX, {.fill = higher, .radius = 1, .margins = Sides::of(0, 2)})
      .set(Look::FILLED, {.fill = lerp(p.back, p.accent, 0.7), .radius = 1, .margins = Sides::of(0, 2)})
      .set(Look::FILLED_HOVERED, {.fill = p.accent, .radius = 3, .margins = Sides::of(0, 2)})
      .set(Look::HANDLE, Texture::make(Image(12, 22, Image::Format::RGBA, p.accent)))
      .set(Look::HANDLE_DISABLED, Texture::make(Image(12, 22, Image::Format::RGBA, faint)));
  theme->of("ScrollBar")
      .set(Look::BOX, bar(p.back, 3))
      .set(Look::FILLED, bar(lerp(p.muted, p.back, 0.45), 3))
      .set(Look::FILLED_HOVERED, bar(p.accent, 3))
      .set(Look::FILLED_PRESSED, bar(p.accent, 3));
  theme->of("Scroll").set(Look::BAR, 16).set(Look::BAR_GAP, 4);
  return theme;
}

const std::shared_ptr<Theme>& Theme::standard() {
  // Built at the first call and kept until the program ends. The colours stand in the order of
  // Palette's fields.
  static const std::shared_ptr<Theme> theme =
      of_palette({hex_color("141618"), hex_color("202326"), hex_color("3a3d40"), hex_color("f0efe9"),
                  hex_color("aeb2b2"), hex_color("e6bb78")});
  return theme;
}

}  // namespace tess
