// The masks of the camouflage patterns: black is the first colour, red, green and blue
// are the shares of the second, third and fourth, one laid over the other. They repeat
// without a seam. The service mask tells where a vehicle shows its age: red chips off
// first where it is bright, green gathers dust, blue is washed down and bleached.

#include "engine/core/text.hpp"
#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"
#include "pictures/pictures.hpp"

namespace tess {

namespace {

// Paints thirteen repeating pattern masks and one service mask, each from a function that answers
// a colour for a place in the tile. Most of them cut noise at a threshold, with above for smooth
// edges and zone for hard choices. The tile stays seamless because noise is asked at places that
// shift by whole tiles and grids have whole numbers of squares; a new pattern has to keep to that.
// The noises are static, built at the first call and kept for the following ones.
constexpr int SIZE = 512;
constexpr double SOFT = 0.09, CLEAN = 0.014;  // half the width of an edge, in the noise's own measure

// Goes from 0 to 1 between from - edge and from + edge and is a half at `from`: with 0.2 and 0.09,
// from 0.11 to 0.29.
double above(double value, double from, double edge) {
  return smoothstep(from - edge, from + edge, value);
}

// One channel full or none at all, so the colours of a pattern made of zones never mix; 0 gives
// black.
Color zone(int number) {  // 0 … 3
  return {double(number == 1), double(number == 2), double(number == 3)};
}

// The middle of the square that a place lies in.
Vec2 squared(const Vec2& uv, int squares) {
  // All places in a square get one answer, which makes the square even. With 64 squares 0.1 falls
  // into the seventh and becomes 6.5 / 64.
  return (glm::floor(uv * double(squares)) + 0.5) / double(squares);
}

// Domain warped noise: flowing shapes instead of round ones.
double flowing(const TileNoise& noise, const Vec2& uv, int features, double strength) {
  // Two samples from far apart places push x and y independently. `strength` is a share of the
  // tile.
  const Vec2 away(noise.at(uv + Vec2(0.31, 0.17), features, 2), noise.at(uv + Vec2(0.73, 0.59), features, 2));
  return noise.at(uv + away * strength, features, 2);
}

Color soft_patches(const Vec2& uv) {
  static const TileNoise a(101), b(102);
  return {above(flowing(a, uv, 3, 0.05), 0.02, SOFT), above(flowing(b, uv, 3, 0.05), 0.2, SOFT), 0};
}

Color slanting_bands(const Vec2& uv) {
  static const TileNoise noise(201);
  // The factors 2 and 3 must be whole: one tile further the wave has grown by a whole number, and
  // only its fraction is used.
  const double wave = 2 * uv.x + 3 * uv.y + 0.5 * noise.at(uv, 3, 2);
  const double place = wave - std::floor(wave);
  // The last band is gone at 0.998, just before the fraction falls back to 0, so no hard line
  // shows there.
  return {above(place, 0.42, 0.008) * (1 - above(place, 0.66, 0.008)),
          above(place, 0.66, 0.008) * (1 - above(place, 0.99, 0.008)), 0};
}

Color angular_patches(const Vec2& uv) {
  static const TileNoise points(301);
  // Turns the grid by 45 degrees. A step of one tile still moves both values by whole numbers, so
  // the pattern repeats.
  const Vec2 leaning(uv.x + uv.y, uv.y - uv.x);
  const auto patch = points.nearest(leaning, 3, 3);
  return zone(patch.number < 0.4 ? 0 : patch.number < 0.74 ? 1 : 2);
}

Color dotted_patches(const Vec2& uv) {
  static const TileNoise a(401), b(402), dots(403);
  const double first = flowing(a, uv, 3, 0.05), second = flowing(b, uv, 3, 0.05);
  const int under = second > 0.15 ? 2 : first > 0.08 ? 1 : 0;
  Color color = zone(under);
  const auto dot = dots.nearest(uv, 34, 34);
  // Adds 1 to 3, so a dot never has the colour it lies on: over 2 with a number of 0.5 it gets (2
  // + 1 + 1) % 4 = 0. Numbers up to 0.25 give no dot.
  const int other = (under + 1 + int(dot.number * 3)) % 4;
  const double seen = (1 - above(dot.distance, 0.2 + 0.16 * dot.number, 0.05)) * (dot.number > 0.25);
  color = lerp(color, zone(other), seen);
  return color;
}

Color accented_flow(const Vec2& uv) {
  static const TileNoise a(501), b(502), c(503);
  const double main = flowing(a, uv, 3, 0.12);
  const double dark = flowing(b, uv, 4, 0.12), light = flowing(c, uv, 5, 0.1);
  // Accents follow the edge between both main colours.
  const double edge = 1 - smoothstep(0.06, 0.2, std::abs(main));
  return {above(main, 0, CLEAN), above(dark * 0.7 + edge * 0.42, 0.38, CLEAN),
          above(light * 0.8 + edge * 0.25, 0.43, CLEAN)};
}

Color rounded_patches(const Vec2& uv) {
  static const TileNoise a(601), b(602);
  return {above(flowing(a, uv, 3, 0.08), 0.07, CLEAN), above(flowing(b, uv, 3, 0.08), 0.13, CLEAN), 0};
}

Color torn_stripes(const Vec2& uv) {
  static const TileNoise a(701), b(702);
  // A slight push up and down frays the edges. Few features across and many down make the long
  // level shapes.
  const Vec2 bent = uv + Vec2(0, 0.012 * a.at(uv, {9, 5}));
  return {above(a.at(bent, {3, 13}, 3), 0.13, 0.02), above(b.at(bent, {3, 15}, 3), 0.19, 0.02), 0};
}

Color fine_squares(const Vec2& uv) {
  static const TileNoise a(801), b(802);
  // Each coarse square holds 4 by 4 fine ones, which it shifts together, so that the squares
  // gather in clumps.
  const Vec2 at = squared(uv, 64), coarse = squared(uv, 16);
  const double value = 0.65 * a.at(at, 6, 3) + 0.45 * b.at(coarse, 5, 2);
  return zone(value < -0.14 ? 3 : value < 0.03 ? 0 : value < 0.2 ? 1 : 2);
}

Color coarse_squares(const Vec2& uv) {
  static const TileNoise a(901), b(902);
  const Vec2 at = squared(uv, 22);
  const double value = a.at(at, 4, 2) + 0.25 * b.at(squared(uv, 44), 11);
  return zone(value < 0.02 ? 0 : value < 0.24 ? 1 : 2);
}

Color whitewash(const Vec2& uv) {
  static const TileNoise a(1001), strokes(1002);
  // 60 features across and 5 down give narrow upright brush strokes, pushed a little to the sides.
  const Vec2 bent = uv + Vec2(0.01 * a.at(uv, 6), 0);
  const double brushed = 0.5 * strokes.at(bent, {60, 5}, 2) + 0.9 * a.at(uv, 4, 2);
  return {above(brushed, -0.14, 0.16), 0, 0};
}

// Upright blocks: columns whose cuts lie at different heights, some of them halved.
Color rectangles(const Vec2& uv) {
  static const TileNoise noise(1101);
  constexpr int COLUMNS = 7, ROWS = 4;
  const int column = int(uv.x * COLUMNS);
  const double shifted = uv.y * ROWS + noise.cell(column, 0);
  // The remainder joins the block cut by the lower border to its other part at the top. With a
  // shift of 0.6, y = 0.95 gives 4.4 and so row 0, the same as y = 0.
  const int row = int(std::floor(shifted)) % ROWS;
  const bool halved = noise.cell(column, row + 40) > 0.55;
  const int half = halved ? int((uv.x * COLUMNS - column) * 2) : 0;
  // The two halves of a block draw different numbers; a whole block has half = 0 throughout and
  // stays one colour. The 40 and 80 keep these draws apart from each other.
  const double number = noise.cell(column * 2 + half, row + 80);
  return zone(number < 0.4 ? 0 : number < 0.72 ? 1 : 2);
}

Color sprayed_bands(const Vec2& uv) {
  static const TileNoise a(1201), b(1202);
  const auto band = [&](const TileNoise& noise, double width) {
    // Follows the line where the noise passes through 0: full up to 0.35 of the width, then fading
    // out like spray.
    return 1 - smoothstep(width * 0.35, width, std::abs(flowing(noise, uv, 3, 0.06)));
  };
  return {band(a, 0.13), band(b, 0.1), 0};
}

// Clean inside, broken up into squares along the edges.
Color broken_edges(const Vec2& uv) {
  static const TileNoise a(1301), b(1302), c(1303), jitter(1304);
  const Vec2 at = squared(uv, 72);
  const Vec2 cell = glm::floor(uv * 72.0);
  // Shifts the threshold for single squares and for blocks of 3 by 3. It matters only where the
  // noise is close to a threshold, so the inside of a patch stays whole. 72 is a multiple of 3, so
  // the blocks fit the tile.
  const double loose = 0.1 * (jitter.cell(int(cell.x), int(cell.y)) - 0.5) +
                       0.12 * (jitter.cell(int(cell.x) / 3, int(cell.y) / 3 + 99) - 0.5);
  // The last colour is asked first, as it lies over the others.
  if (flowing(c, at, 4, 0.1) + loose > 0.27) return zone(3);
  if (flowing(b, at, 3, 0.1) + loose > 0.17) return zone(2);
  return zone(flowing(a, at, 3, 0.1) + loose > 0.06 ? 1 : 0);
}

Color service(const Vec2& uv) {
  static const TileNoise clouds(1), grain(2), spots(3), streaks(4);
  const auto chip = spots.nearest(uv + Vec2(0.012 * grain.at(uv, 24, 2)), 18, 18);
  // Being within 0.32 of a spot's middle raises the value and being farther lowers it, so chips
  // gather around spots.
  const double chips =
      0.45 + 0.5 * clouds.at(uv, 4, 2) + 0.35 * grain.at(uv, 30, 3) + 0.35 * (0.32 - chip.distance);
  const double dust = 0.5 + 0.55 * clouds.at(uv + Vec2(0.37, 0.71), 3, 4) + 0.12 * grain.at(uv, 60, 2);
  // 44 features across and 2 down make long upright streaks, as running water leaves them. The
  // clouds are read at another place than for the other channels.
  const double washed = 0.48 + 0.5 * streaks.at(uv, {44, 2}, 2) + 0.3 * clouds.at(uv + Vec2(0.6, 0.2), 3, 2);
  return {clamp(chips, 0, 1), clamp(dust, 0, 1), clamp(washed, 0, 1)};
}

// The place in this list is the number in the file name, from P01. Add new patterns at the end, or
// the later ones change names.
constexpr Color (*PATTERNS[])(const Vec2&) = {
    soft_patches,    slanting_bands, angular_patches, dotted_patches, accented_flow,
    rounded_patches, torn_stripes,   fine_squares,    coarse_squares, whitewash,
    rectangles,      sprayed_bands,  broken_edges};

}  // namespace

void make_camouflage() {
  const std::string folder = "assets/vehicles/camouflage/";
  for (int i = 0; i < int(std::size(PATTERNS)); ++i)
    save_picture(Text::format("%spatterns/P%02d.png", folder, i + 1),
                 painted(SIZE, SIZE, Image::Format::RGB, PATTERNS[i]));
  save_picture(folder + "masks/service.png", painted(SIZE, SIZE, Image::Format::RGB, service));
}

}  // namespace tess
