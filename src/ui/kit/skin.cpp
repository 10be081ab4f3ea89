/*
 * Builds the one theme that the interface shares and keeps the size of letters in step with the
 * player's choice. The theme is made on its first use, with a default size that already follows
 * the present scale. A control with a size of its own keeps the unscaled base in a mark, and a
 * change of scale walks the scene tree to reckon such sizes anew from it. Icons go from a key to a
 * path and from there to a cached texture.
 */
#include "ui/kit/skin.hpp"

#include <cmath>
#include <map>

#include "engine/core/files.hpp"
#include "engine/core/log.hpp"
#include "engine/scene/marks.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"
#include "engine/ui/canvas/images.hpp"

namespace tess::UI {

namespace {

constexpr double LETTERS = 16;  // the size of what has none of its own
constexpr const char* FONT_SIZE_MARK = "interface_font_size";
constexpr Color CLEAR{0, 0, 0, 0};

// The factor applied last. It starts at the standard 1, so choosing that first leaves the letters
// untouched.
double font_scale = 1;

std::shared_ptr<Theme> build_theme() {
  const std::shared_ptr<Theme> theme = Theme::of_palette({BACK, PANEL, SEAM, TEXT, MUTED, ACCENT});
  theme->common()
      .set(Look::FONT, Font::load(Files::data(FONT_PATH)))
      .set(Look::FONT_SIZE, font_size(LETTERS))
      .set(Look::TEXT_DISABLED, rgb(0x828787))
      .set(Look::SELECTION, rgb(0x6d5536))
      .set(Look::BOX_FOCUSED, style(CLEAR, ACCENT));

  theme->of("Button")
      .set(Look::BOX, style(rgb(0x26292c), rgb(0x34373b)))
      .set(Look::BOX_HOVERED, style(rgb(0x303337), rgb(0x5b564a)))
      .set(Look::BOX_PRESSED, rail_style(rgb(0x3a3227), rgb(0xa98a58)))
      .set(Look::BOX_DISABLED, style(rgb(0x1b1d20), rgb(0x282a2d)));
  theme->of("PrimaryAction")
      .set(Look::BOX, style(ACCENT))
      .set(Look::BOX_HOVERED, style(rgb(0xf1cb90)))
      .set(Look::BOX_PRESSED, style(rgb(0xcea262)))
      .set(Look::BOX_FOCUSED, style(CLEAR, TEXT));  // the accent would not show on itself
  for (LookEntry<Color> entry : {Look::TEXT, Look::TEXT_HOVERED, Look::TEXT_PRESSED, Look::TEXT_FOCUSED})
    theme->of("PrimaryAction").set(entry, rgb(0x211e19));
  for (LookEntry<Color> entry : {Look::ICON, Look::ICON_HOVERED, Look::ICON_PRESSED, Look::ICON_FOCUSED})
    theme->of("PrimaryAction").set(entry, rgb(0x29251e));
  theme->of("QuietAction").set(Look::BOX, style(CLEAR));
  theme->of("CatalogCard")
      .set(Look::BOX, style(rgb(0x272b2d), rgb(0x393d3f)))
      .set(Look::BOX_PRESSED, rail_style(rgb(0x393027), ACCENT));

  theme->of("PopupMenu").set(Look::FILLED, style(rgb(0x393327)));
  theme->of("TextField")
      .set(Look::BOX, style(rgb(0x111515), SEAM))
      .set(Look::BOX_READ_ONLY, style(BACK, SEAM));
  theme->of("Tooltip").clear(Look::FONT_SIZE);
  theme->of("ProgressBar").set(Look::BOX, {.fill = rgb(0x2e3235), .radius = 2});
  theme->of("ScrollBar").set(Look::FILLED, {.fill = rgb(0x686764), .radius = 3});
  theme->of("Slider")
      .set(Look::BOX, {.fill = rgb(0x393d37), .radius = 1, .margins = Sides::of(0, 2)})
      .set(Look::FILLED, {.fill = rgb(0xa6864b), .radius = 1, .margins = Sides::of(0, 2)});
  return theme;
}

}  // namespace

// ---- Sizes

int font_size(double base) {
  // Whole units only: a base of 15 gives 13 at 0.875 (13.125) and 17 at 1.125 (16.875).
  return int(std::round(base * font_scale));
}

void set_font_size(Control& control, double base) {
  // The mark holds the base and not the scaled result, so that repeated changes start from the
  // same number and rounding does not add up.
  control.marks().set(FONT_SIZE_MARK, base);
  control.set(Look::FONT_SIZE, font_size(base));
}

// Both indices must be 0 to 2, the range of the two tables.
void apply_scale(int font_index, int interface_index) {
  // Stands before the early return, so that a change of the interface scale alone still takes
  // effect.
  if (auto* window = Window::current()) window->set_content_scale(UI_SCALES[interface_index]);
  if (font_scale == FONT_SCALES[font_index]) return;
  // Must come before the calls of font_size() below, which read it.
  font_scale = FONT_SCALES[font_index];
  theme()->common().set(Look::FONT_SIZE, font_size(LETTERS));
  SceneTree::current()->top().walk([](Node& node) {
    const double base = std::as_const(node).marks().real(FONT_SIZE_MARK);
    if (base > 0) static_cast<Control&>(node).set(Look::FONT_SIZE, font_size(base));
  });
}

// ---- Look

BoxStyle style(const Color& fill, const Color& line, double radius) {
  // The border is one unit wide even when its line is clear, so boxes with and without a visible
  // line share the same measures.
  return {fill, line, Sides::all(1), radius, Sides::of(12, 8)};
}

BoxStyle rail_style(const Color& fill, const Color& line) {
  BoxStyle box = style(fill, line);
  box.border.left = 3;
  return box;
}

const std::shared_ptr<Theme>& theme() {
  // build_theme() must not call theme(), which would enter this initialisation a second time.
  static const std::shared_ptr<Theme> shared = build_theme();
  return shared;
}

// ---- Icons

TextureRef icon(std::string_view key) {
  const std::string_view path = glyph_path(key);
  // An unknown key is logged and still goes on with the empty path, so all unknown keys share one
  // entry of the cache.
  if (path.empty()) Log::error_once(std::string(key), "there is no icon \"" + std::string(key) + "\"");
  return glyph(path);
}

TextureRef glyph(std::string_view path) {
  // The transparent comparison lets find() take the view as it is; a string is made only for a
  // path that is new.
  static std::map<std::string, TextureRef, std::less<>> icons;
  if (const auto known = icons.find(path); known != icons.end()) return known->second;
  return icons[std::string(path)] = line_icon(path);
}

}  // namespace tess::UI
