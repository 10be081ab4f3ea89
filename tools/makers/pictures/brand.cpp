// The game's own mark: three armour plates that make a hexagon and leave a T between
// them, and the name cut from the same sheet.

#include <algorithm>

#include "engine/core/polygon.hpp"
#include "kit/shell.hpp"
#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"
#include "pictures/pictures.hpp"

namespace tess {

namespace {

// Paints the logo and the icon as layers of filled polygons, later ones over earlier ones.
// Everything ends in fill, which asks a paint such as enamel for the colour at each pixel. emblem
// works out three plates and the T between them from one middle and one reach, while write turns
// the centre lines of letters into outlines with stroke and cuts them to their cells. Shapes are
// thus given in units of their own and become pixels just before they are filled.
const Color LIGHT = hex_color("d9d8cb"), STEEL = hex_color("a9aca0"), SHADE = hex_color("6f766c"),
            ACCENT = hex_color("d3a65d"), NIGHT = hex_color("1b2322"), PLATE = hex_color("2f3a38");

// Lays a colour over what is there, with smooth edges. Coordinates are pixels, y down.
template <class Paint>
void fill(Image& image, const Polygon& outline, Paint paint) {
  constexpr int FINE = 4;  // places to ask in each pixel, along either side
  Vec2 low(INF), high(-INF);
  for (const Vec2& p : outline) {
    low = glm::min(low, p);
    high = glm::max(high, p);
  }
  for (int y = std::max(0, int(low.y)); y <= std::min(image.height() - 1, int(high.y)); ++y) {
    for (int x = std::max(0, int(low.x)); x <= std::min(image.width() - 1, int(high.x)); ++x) {
      int inside = 0;
      // Counts which of 16 evenly spread points of the pixel lie inside; 4 of them make a cover of
      // 0.25.
      for (int i = 0; i < FINE * FINE; ++i)
        inside += contains(outline, Vec2(x, y) + (Vec2(i % FINE, i / FINE) + 0.5) / double(FINE));
      // Also keeps the division below from being 0 by 0 on a clear pixel.
      if (inside == 0) continue;
      const double cover = double(inside) / (FINE * FINE);
      const Color below = image.pixel(x, y), above = paint(Vec2(x + 0.5, y + 0.5));
      // Lays the paint over what is there by its cover alone; its own alpha is not used. On a
      // clear pixel the share is 1, so edges keep the pure colour; on an opaque one it equals the
      // cover. Half a cover over alpha 0.5 gives alpha 0.75 and a share of two thirds.
      const double alpha = cover + below.a * (1 - cover);
      image.set_pixel(x, y, lerp(below, above, cover / alpha).with_alpha(alpha));
    }
  }
}

// Enamel with a little grain, lighter towards the top.
auto enamel(const Color& color, double top, double bottom) {
  // The colour and both heights are copied into the paint, so it can outlive the call. The grain
  // depends on the pixel's place alone, so shapes that overlap in one enamel show no joint.
  return [=](const Vec2& at) {
    static const TileNoise noise(7);
    const double down = clamp(inverse_lerp(top, bottom, at.y), 0, 1);
    const double grain = 0.025 * noise.at(at / 256.0, 24, 3);
    return color.lightened(0.16 * (1 - down) + std::max(0.0, grain))
        .darkened(0.14 * down + std::max(0.0, -grain));
  };
}

// An open line as thick as `width`, its corners mitred.
Polygon stroke(const std::vector<Vec2>& line, double width) {
  Polygon left, right;
  for (std::size_t i = 0; i < line.size(); ++i) {
    // At either end of the line one of the two directions is a zero vector, so normalized has to
    // leave zero as it is; the other then decides alone. Two equal points in a row would break a
    // corner.
    const Vec2 before = normalized(line[i] - line[i == 0 ? 0 : i - 1]),
               after = normalized(line[std::min(i + 1, line.size() - 1)] - line[i]);
    const Vec2 along = normalized(before + after), out(-along.y, along.x);
    const Vec2 side = i == 0 ? Vec2(-after.y, after.x) : Vec2(-before.y, before.x);
    // Lengthens the step at a corner so that both edges keep their distance from the line. At a
    // right angle the dot is 0.71 and half a width of 0.65 becomes 0.92. A line that doubles back
    // would divide by 0.
    const Vec2 reach = out * (width / 2 / dot(out, side));
    left.push_back(line[i] + reach);
    right.push_back(line[i] - reach);
  }
  // Down one side and back along the other makes a closed outline.
  left.insert(left.end(), right.rbegin(), right.rend());
  return left;
}

// Strokes are 1.3 thick, so a centre line at 0.65 or 6.35 just touches the edge of the cell.
// Slanted legs run past the cell on purpose, to -0.6 for instance, and write cuts them off level.
struct Letter {
  double width;
  std::vector<std::vector<Vec2>> lines;  // on a grid 7 high, y up
};
const Letter T{5, {{{0, 6.35}, {5, 6.35}}, {{2.5, 6}, {2.5, 0}}}};
const Letter E{
    4.6,
    {{{4.6, 6.35}, {1.3, 6.35}, {0.65, 5.7}, {0.65, 1.3}, {1.3, 0.65}, {4.6, 0.65}}, {{0.9, 3.5}, {4, 3.5}}}};
const Letter S{5,
               {{{4.8, 6.35},
                 {1.3, 6.35},
                 {0.65, 5.7},
                 {0.65, 4.15},
                 {1.3, 3.5},
                 {3.7, 3.5},
                 {4.35, 2.85},
                 {4.35, 1.3},
                 {3.7, 0.65},
                 {0.2, 0.65}}}};
const Letter M{6.4, {{{0.65, 0}, {0.65, 7}}, {{0.4, 7}, {3.2, 3}, {6, 7}}, {{5.75, 0}, {5.75, 7}}}};
const Letter A{5,
               {{{0.65, 0}, {0.65, 4.95}, {2.05, 6.35}, {2.95, 6.35}, {4.35, 4.95}, {4.35, 0}},
                {{0.9, 2.3}, {4.1, 2.3}}}};
const Letter R{5,
               {{{0.65, 0}, {0.65, 7}},
                {{0.9, 6.35}, {3.7, 6.35}, {4.35, 5.7}, {4.35, 4.1}, {3.7, 3.45}, {0.9, 3.45}},
                {{2.4, 3.8}, {4.6, -0.6}}}};
const Letter K{5, {{{0.65, 0}, {0.65, 7}}, {{0.9, 2.7}, {5.1, 7.4}}, {{2.2, 4.2}, {4.8, -0.6}}}};

// Answers where the last letter ends.
double write(Image& sheet, const std::vector<const Letter*>& word, const Vec2& foot, double unit,
             const Color& color) {
  double x = foot.x;
  for (const Letter* letter : word) {
    const Polygon cell{{0, 0}, {letter->width, 0}, {letter->width, 7}, {0, 7}};
    for (const auto& line : letter->lines) {
      for (const Polygon& part : intersect(stroke(line, 1.3), cell)) {
        Polygon placed;
        // Letters have y up and the sheet has y down, hence the minus; `foot` is the lower left
        // corner of the word.
        for (const Vec2& p : part) placed.push_back({x + p.x * unit, foot.y - p.y * unit});
        fill(sheet, placed, enamel(color, foot.y - 7 * unit, foot.y));
      }
    }
    x += (letter->width + 1.25) * unit;
  }
  // Takes back the space after the last letter, so that the line under the name can end with it.
  return x - 1.25 * unit;
}

// Plates with chamfered edges: a dark rim, the lit bevel, the face.
void plate(Image& sheet, const Polygon& outline, const Color& color, double bevel) {
  Vec2 low(INF), high(-INF);
  for (const Vec2& p : outline) {
    low = glm::min(low, p);
    high = glm::max(high, p);
  }
  // The whole outline is laid first in the lighter colour; the face, drawn in by the bevel, leaves
  // a border of it showing.
  fill(sheet, outline, enamel(color.lightened(0.28), low.y, high.y));
  for (const Polygon& face : offset(outline, -bevel)) fill(sheet, face, enamel(color, low.y, high.y));
}

// Around `middle`, `reach` from there to the corners at its sides.
void emblem(Image& sheet, const Vec2& middle, double reach) {
  // A regular hexagon with corners at its sides is this high from its middle. The values below are
  // shares of reach, with y down, so the bar at -0.16 lies above the middle.
  const double high = reach * std::sqrt(0.75), gap = reach * 0.115, bevel = reach * 0.028;
  const auto at = [&](double x, double y) { return middle + Vec2(x, y) * reach; };
  const double h = high / reach, g = gap / reach, cut = -0.16;  // where the T's bar runs
  // How far out the hexagon's slanting side is at the two edges of the bar. The upper edge lies at
  // -0.275, which gives 0.84; the lower one at -0.045 gives 0.97.
  const double side = 1 - (std::abs(cut) + g) / h * 0.5, lower = 1 - (std::abs(cut + g)) / h * 0.5;
  const Polygon upper{at(-0.5, -h), at(0.5, -h), at(side, cut - g), at(-side, cut - g)};
  const Polygon left{at(-lower, cut + g), at(-g, cut + g), at(-g, h), at(-0.5, h), at(-1, 0)};
  Polygon right;
  // Mirrored about the middle, so a change to the left plate carries over.
  for (const Vec2& p : left) right.push_back({2 * middle.x - p.x, p.y});
  // The T itself, a little smaller than its gap.
  const double in = 0.052;
  const Polygon bar{at(-side + in, cut - g + in),       at(side - in, cut - g + in),
                    at(lower - in * 0.5, cut + g - in), at(g - in, cut + g - in),
                    at(g - in, h - in * 0.2),           at(in - g, h - in * 0.2),
                    at(in - g, cut + g - in),           at(in * 0.5 - lower, cut + g - in)};
  plate(sheet, upper, LIGHT, bevel);
  plate(sheet, left, STEEL, bevel);
  plate(sheet, right, SHADE, bevel);
  fill(sheet, bar, enamel(ACCENT, middle.y - reach * 0.4, middle.y + high));
}

Image logo() {
  Image sheet(720, 292, Image::Format::RGBA);
  emblem(sheet, {112, 146}, 104);
  // The letters and the spaces between them add up to 49.75 units, or 465 pixels, so the name ends
  // near 711 of 720. A longer word or a larger unit needs a wider sheet.
  const double end = write(sheet, {&T, &E, &S, &S, &M, &A, &R, &K}, {246, 176}, 9.35, LIGHT);
  fill(sheet, {{246, 196}, {end, 196}, {end - 6, 202}, {246, 202}}, enamel(ACCENT, 196, 202));
  return sheet;
}

Image icon() {
  Image sheet(512, 512, Image::Format::RGBA);
  // The scale of 1 changes nothing; the call is there to move the tile to the middle, which leaves
  // 8 pixels free on each side.
  const Polygon tile = scaled(rounded({496, 496}, 96, 16), {1, 1}, {256, 256});
  fill(sheet, tile, enamel(PLATE.lightened(0.12), 0, 512));
  for (const Polygon& face : offset(tile, -9)) fill(sheet, face, enamel(lerp(PLATE, NIGHT, 0.35), 0, 512));
  emblem(sheet, {256, 256}, 196);
  return sheet;
}

}  // namespace

void make_brand() {
  save_picture("assets/brand/logo.png", logo());
  save_picture("assets/brand/icon.png", icon());
}

}  // namespace tess
