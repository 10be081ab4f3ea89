/*
 * Draws a schematic battlefield straight onto the canvas, scaled to the control's size. show_map()
 * stores the map and asks for a redraw; draw() then paints paper, grid and frame first, and the
 * starts and the objective over them. Names and title are added only when the sheet was made for
 * them.
 */
#include "battle/map_sheet.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

constexpr int ROWS = 8;                   // of the grid
constexpr double TITLE = 26, NAMES = 15;  // letters
constexpr double EDGE = 26, GAP = 12;     // from a start to the edge; to its name
constexpr Color PAPER = rgb(0x16191b), GRID = rgb(0x202528), FRONT = rgb(0x6f7a78);

// "西侧出生点" lies in the west.
Vec2 direction(std::string_view side) {
  // Screen coordinates: y grows downwards, so north is negative.
  constexpr std::pair<std::string_view, Vec2> WAYS[] = {
      {"西", {-1, 0}}, {"东", {1, 0}}, {"北", {0, -1}}, {"南", {0, 1}}};
  for (const auto& [name, way] : WAYS)
    if (side.starts_with(name)) return way;
  return {0, 0};
}

// Centres the text on the given point by stepping back half the size of its layout.
void write(Canvas& canvas, const Vec2& middle, std::string_view text, double size, const Color& color) {
  const TextLayout layout(shape(canvas.font(), text), {.size = double(UI::font_size(size))});
  canvas.text(middle - layout.size() * 0.5, layout, {.color = color});
}

}  // namespace

void MapSheet::show_map(const BattleMaps::Entry& map) {
  // Only the pointer is kept, so the entry must outlive its use here.
  map_ = &map;
  redraw();
}

void MapSheet::draw(Canvas& canvas) {
  if (!map_) return;
  const Vec2 middle = size() * 0.5;
  canvas.fill(bounds(), PAPER);
  const double cell = size().y / ROWS;
  // Lines go outwards in pairs from half a cell, which puts the middle of the sheet in the middle
  // of a cell. On 400 by 240 a cell is 30: lines lie 15, 45, 75 … from the middle, up to 105 for
  // the horizontal ones and 195 for the vertical.
  for (double away = cell / 2; away < std::max(middle.x, middle.y); away += cell)
    for (double side : {-away, away}) {
      if (away < middle.x) canvas.line({middle.x + side, 0}, {middle.x + side, size().y}, GRID);
      if (away < middle.y) canvas.line({0, middle.y + side}, {size().x, middle.y + side}, GRID);
    }
  canvas.frame(bounds(), UI::SEAM);

  for (const char* side : map_->sides) draw_start(canvas, direction(side), side);
  canvas.circle(middle, cell * 0.36, UI::BACK);
  canvas.ring(middle, cell * 0.36, UI::ACCENT, 1.5);
  write(canvas, middle, "A", NAMES, UI::ACCENT);
  if (!named_) return;
  write(canvas, middle + Vec2(0, cell * 0.36 + GAP + 4), map_->field, NAMES, UI::TEXT);
  const TextLayout title(shape(canvas.font(), map_->english), {.size = double(UI::font_size(TITLE))});
  canvas.text({EDGE, EDGE - 8}, title, {.color = UI::MUTED.with_alpha(0.5)});
}

// An arrow from the edge towards the middle.
void MapSheet::draw_start(Canvas& canvas, const Vec2& way, std::string_view name) const {
  // In the west of a 400 by 240 sheet this gives (26, 120); the tip is at x = 37 and the base at x
  // = 19, 9 to either side.
  const Vec2 at = size() * 0.5 + way * (size() * 0.5 - EDGE), aside{way.y, way.x};
  canvas.polygon(std::array{at - way * 11.0, at + way * 7.0 + aside * 9.0, at + way * 7.0 - aside * 9.0},
                 FRONT);
  if (!named_) return;
  // Names at the west and east move inwards and below the arrow; those at the north and south
  // stand to its right, clear of the edge.
  const Vec2 below = way.x != 0 ? Vec2(way.x * -30, 26) : Vec2(76, 0);
  write(canvas, at + below, name, NAMES, UI::MUTED);
}

}  // namespace tess
