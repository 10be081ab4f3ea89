// Mud: what shells and tracks make of fields in a wet year. As with all ground, the pictures
// only say how much lighter or darker a spot is, around an even grey.

#include <vector>

#include "kit/photo.hpp"
#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"
#include "town/front.hpp"

namespace tess::Front {

namespace {

constexpr int SIZE = 1024;

using Heights = std::vector<double>;
double at(const Heights& heights, int x, int y) {
  return heights[(y & (SIZE - 1)) * SIZE + (x & (SIZE - 1))];
}

// Clods of all sizes, the large ones with flat broken sides.
double clods(const TileNoise& noise, const Vec2& uv) {
  const Vec2 bent = uv + 0.03 * Vec2(noise.at(uv, 9, 3), noise.at(uv + Vec2(0.4), 9, 3));
  double height = 0.9 * noise.at(uv, 5, 3);
  for (const int grid : {13, 29, 61}) {
    const auto clod = noise.nearest(bent + Vec2(0.21 * grid, 0), grid, grid);
    const double size = smoothstep(0.25, 1, clod.number);
    const double side =
        dot(clod.away, Vec2(glm::fract(clod.number * 17) - 0.5, glm::fract(clod.number * 31) - 0.5));
    height += 15.0 / grid * size * (smoothstep(-0.05, 0.6, clod.second - clod.distance) + 0.8 * side);
  }
  return height + 0.5 * noise.at(bent, 18, 4) + 0.2 * noise.at(uv, 120, 2);
}

// Prints of tracks that crossed each other, half washed away: bands that leave the picture where
// they entered.
double tracks(const TileNoise& noise, const Vec2& uv, double ground) {
  struct Band {
    int across, down;  // its way, so often through the picture
    double shift;
  };
  constexpr Band BANDS[] = {{1, 0, 0.12}, {1, 0, 0.62}, {1, 1, 0.3}, {-1, 2, 0.55}, {0, 1, 0.8}};
  double height = ground;
  for (const Band& band : BANDS) {
    const double long_ = std::hypot(band.across, band.down);
    const Vec2 wavy = uv + 0.01 * Vec2(noise.at(uv, 3), noise.at(uv + Vec2(0.3), 3));
    const double turn = band.across * wavy.y - band.down * wavy.x + band.shift;
    const double aside = std::abs(turn - std::round(turn)) / long_;  // of the picture's side
    const double way = (band.across * wavy.x + band.down * wavy.y) / (long_ * long_);
    constexpr double WIDE = 0.056;
    const double inside = smoothstep(WIDE + 0.006, WIDE - 0.004, aside);
    const double bars = smoothstep(-0.7, 0.7, std::sin(TAU * std::round(34 * long_) * way));
    const double kept = smoothstep(-0.4, 0.6, noise.at(uv + Vec2(band.shift), 6, 3));
    height = lerp(height, 0.5 * ground - 0.9 + 0.75 * bars, inside * kept);
    height += 0.7 * kept * smoothstep(0.02, 0.004, std::abs(aside - WIDE - 0.012));  // pressed out
  }
  return height;
}

// Lit from the upper left, damp and dark where it is low.
Image photo(const Heights& heights, const TileNoise& noise) {
  std::vector<double> light(heights.size());
  double sum = 0;
  for (int y = 0; y < SIZE; ++y) {
    for (int x = 0; x < SIZE; ++x) {
      const double slope = at(heights, x + 2, y + 2) - at(heights, x - 2, y - 2);
      double around = 0;
      for (const int far : {6, 14})
        around += (at(heights, x + far, y) + at(heights, x - far, y) + at(heights, x, y + far) +
                   at(heights, x, y - far)) /
                  8;
      const double hollow = around - at(heights, x, y);
      const Vec2 uv(double(x) / SIZE, double(y) / SIZE);
      double& spot = light[y * SIZE + x];
      spot = clamp(1 + 0.34 * slope - 0.3 * hollow, 0.35, 1.8) * (1 + 0.12 * noise.at(uv, 7, 4));
      sum += spot;
    }
  }
  const double mean = sum / double(light.size());
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const double share = light[int(uv.y * SIZE) * SIZE + int(uv.x * SIZE)] / mean;
    const double grey = clamp(0.5 * share, 0, 1), warm = 0.03 * (share - 1);
    return Color{clamp(grey + warm, 0, 1), grey, clamp(grey - warm, 0, 1)};
  });
}

}  // namespace

void make_ground() {
  const TileNoise noise(1240);
  Heights soil, mud;
  for (int y = 0; y < SIZE; ++y) {
    for (int x = 0; x < SIZE; ++x) {
      const Vec2 uv((x + 0.5) / SIZE, (y + 0.5) / SIZE);
      soil.push_back(clods(noise, uv));
      mud.push_back(tracks(noise, uv, 0.75 * soil.back()));
    }
  }
  save_photo(KIT + "materials/shell_soil.jpg", photo(soil, noise));
  save_photo(KIT + "materials/mud_ruts.jpg", photo(mud, noise));
}

}  // namespace tess::Front
