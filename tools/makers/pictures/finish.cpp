// The seamless surfaces that colours are multiplied with: all near to white, without
// marks that would show where they repeat.

#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"
#include "pictures/pictures.hpp"

namespace tess {

namespace {

constexpr int SIZE = 512;

Color grey(double light, double warmth = 0) {
  return {clamp(light * (1 + warmth), 0, 1), clamp(light, 0, 1), clamp(light * (1 - warmth), 0, 1)};
}

// Baked enamel: soft clouds, the skin of sprayed paint, hairline scratches, few chips.
Image coated_steel() {
  const TileNoise noise(11), lines(12), chips(13);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    double light =
        0.9 + 0.045 * noise.at(uv, 4, 3) + 0.03 * noise.at(uv, 40, 2) + 0.022 * noise.at(uv, 170, 1);
    // Scratches: thin lines in two directions, where a patch of wear lets them show.
    const double worn = smoothstep(0.05, 0.5, lines.at(uv, 5, 2));
    for (const Cell grid : {Cell{3, 150}, Cell{120, 2}}) {
      const double line = std::abs(lines.at(uv + Vec2(0.013 * noise.at(uv, 6)), grid));
      light += 0.07 * worn * smoothstep(0.03, 0, line);
    }
    const auto chip = chips.nearest(uv + Vec2(0.01 * noise.at(uv, 30, 2)), 15, 15);
    const double radius = chip.number > 0.4 ? 0.09 * (chip.number - 0.4) : 0;
    if (radius > 0) light -= 0.1 * smoothstep(radius * 1.4, radius * 0.5, chip.distance);
    return grey(light, 0.006 * noise.at(uv, 3, 2));
  });
}

// Sawn boards: fibres along u, year rings that never lie equally far apart, pores.
Image wood_grain() {
  const TileNoise noise(21), pores(22), years(23);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const Vec2 bent = uv + Vec2(0, 0.014 * noise.at(uv, {2, 5}, 2));
    const double ring = years.at(bent, {1, 17}, 2), fibre = noise.at(bent, {4, 120}, 2);
    double light = 0.86 + 0.12 * std::min(ring, 0.3) + 0.09 * fibre + 0.035 * noise.at(uv, 3, 2);
    light -= 0.09 * smoothstep(0.12, 0.4, -ring);  // the hard, dark edge of a year
    light -= 0.16 * smoothstep(0.6, 0.85, pores.at(bent, {16, 150}));
    return grey(light, 0.03 - 0.03 * ring);
  });
}

// Coarse linen: threads over and under each other, none quite like the next.
Image field_canvas() {
  constexpr int THREADS = 64;
  const TileNoise noise(31), thread(32);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const Vec2 at = (uv + Vec2(noise.at(uv, 9), noise.at(uv + Vec2(0.4), 9)) * 0.0025) * double(THREADS);
    const int column = (int(std::floor(at.x)) + THREADS) % THREADS,
              row = (int(std::floor(at.y)) + THREADS) % THREADS;
    const Vec2 in = glm::fract(at) - 0.5;
    const bool over = (column + row) % 2 == 0;
    const double across = over ? in.x : in.y, along = over ? in.y : in.x;
    const double round = std::sqrt(std::max(0.0, 1 - 3.4 * across * across)) * (1 - 0.9 * along * along);
    const double own = over ? thread.cell(column, 0) : thread.cell(row, 1);
    return grey(0.66 + 0.25 * round + 0.07 * (own - 0.5) + 0.045 * noise.at(uv, 5, 3), 0.008);
  });
}

}  // namespace

void make_finishes() {
  save_picture("assets/finish/coated-steel.png", coated_steel());
  save_picture("assets/finish/wood-grain.png", wood_grain());
  save_picture("assets/finish/field-canvas.png", field_canvas());
}

}  // namespace tess
