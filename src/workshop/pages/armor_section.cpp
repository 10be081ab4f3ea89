/*
 * Draws an armour scheme and the structure's wall as boxes side by side, with the outside at the
 * left. levels() settles their order and draw() gives each a width in proportion to its thickness.
 * The owner sets the fields first; an empty scheme draws nothing.
 */
#include "workshop/pages/armor_section.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/skin.hpp"
#include "vehicle/design/materials.hpp"

namespace tess {

namespace {

struct Level {
  const Materials::Material* material;
  double mm;
  bool wall = false, shell = false;
};

// With inside set, the wall comes first and no air is listed. Otherwise the order is layers, air
// if the gap is above 0, then wall. Braces get no box.
std::vector<Level> levels(const ArmorSection& section) {
  std::vector<Level> all;
  const Level wall{Materials::find("rolled"), section.base, true};
  if (section.inside) all.push_back(wall);
  for (const Materials::Layer& layer : Materials::stack(section.scheme))
    if (!layer.brace) all.push_back({layer.material, layer.mm, false, layer.shell});
  if (section.inside) return all;
  if (section.gap > 0) all.push_back({Materials::find("air"), section.gap});
  all.push_back(wall);
  return all;
}

std::string caption(const Level& level) {
  if (level.wall) return "基底";
  if (level.material->key == "air") return "空气";
  return level.shell ? "外壳" : Text::format("%.0f", level.mm);
}

}  // namespace

ArmorSection::ArmorSection() {
  set_touch(Touch::IGNORE);
  set_minimum_size({0, 64});
}

void ArmorSection::draw(Canvas& canvas) {
  constexpr Color BACK = rgb(0x182224), EDGE = rgb(0x172024), LIGHT = rgb(0xf1efe5);
  constexpr double MARGIN = 6, TOP = 25, HEIGHT = 29;
  if (scheme.empty()) return;
  canvas.fill(bounds(), BACK);
  const double label = UI::font_size(13), small = UI::font_size(11);
  canvas.text({MARGIN, 17}, "车外", label, UI::MUTED);
  canvas.text({size().x - MARGIN - 2 * label, 17}, "车内", label, UI::MUTED);

  // Pixels per millimetre: a width of 312 leaves 300 between the margins, so 60 mm of layers, 30
  // of gap and 60 of base give 2, and the wall is 120 wide.
  const double scale = (size().x - 2 * MARGIN) / (Materials::thickness(scheme) + base + gap);
  double x = MARGIN;
  for (const Level& level : levels(*this)) {
    const double width = level.mm * scale;
    const Color color = hex_color(level.material->color);
    const Rect box = Rect::at({x, TOP}, {width, HEIGHT});
    canvas.fill(box, level.wall ? color.darkened(0.45) : color);
    canvas.frame(box, EDGE);
    const std::string text = caption(level);
    const double needed = canvas.text_width(text, small);
    // Boxes too narrow for their caption stay without one.
    if (width > 26 && needed < width - 3) {
      const bool dark = level.wall || level.material->key == "air" || level.material->key == "elastic";
      canvas.text({x + (width - needed) / 2, 44}, text, small, dark ? LIGHT : BACK);
    }
    x += width;
  }
}

}  // namespace tess
