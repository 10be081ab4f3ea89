/*
 * Hashes a seed and whole cell numbers into repeatable values and builds patterns from them.
 * Layered noise blends slopes at the corners of a cell and adds finer layers, while the search for
 * scattered points looks through the nine cells around a place. Both wrap cell numbers before
 * hashing, so opposite sides of the unit square match. The seed is the only state.
 */
#include "kit/tile_noise.hpp"

#include <cmath>

namespace tess {

namespace {

std::uint32_t mixed(std::uint32_t seed, int x, int y) {
  std::uint32_t h = seed * 0x9E3779B1u ^ std::uint32_t(x) * 0x85EBCA77u ^ std::uint32_t(y) * 0xC2B2AE3Du;
  h = (h ^ h >> 15) * 0x2C1B3C6Du;
  h = (h ^ h >> 12) * 0x297A2D39u;
  return h ^ h >> 15;
}

int wrapped(int i, int size) {
  // In C++ −1 % 8 is −1; adding 8 and taking the remainder again gives 7. The size must not be
  // zero.
  return (i % size + size) % size;
}

double eased(double t) {
  return t * t * t * (t * (t * 6 - 15) + 10);
}

}  // namespace

double TileNoise::layer(double x, double y, int across, int down, std::uint32_t seed) const {
  const int column = int(std::floor(x)), row = int(std::floor(y));
  const double dx = x - column, dy = y - row;
  double corner[4];
  for (int i = 0; i < 4; ++i) {
    const int right = i & 1, below = i >> 1;
    const double angle =
        mixed(seed, wrapped(column + right, across), wrapped(row + below, down)) * 0x1p-32 * TAU;
    corner[i] = std::cos(angle) * (dx - right) + std::sin(angle) * (dy - below);
  }
  const double u = eased(dx);
  // Slopes of length 1 give at most about 0.71, in the middle of a cell; 1.5 stretches that to
  // about 1.06.
  return 1.5 * lerp(lerp(corner[0], corner[1], u), lerp(corner[2], corner[3], u), eased(dy));
}

double TileNoise::at(const Vec2& uv, Cell features, int octaves) const {
  double sum = 0, strength = 1, total = 0;
  for (int i = 0; i < octaves; ++i, strength /= 2, features = {features.x * 2, features.y * 2}) {
    sum += strength * layer(uv.x * features.x, uv.y * features.y, features.x, features.y,
                            seed_ + std::uint32_t(i) * 101);
    total += strength;
  }
  return sum / total;
}

double TileNoise::cell(int x, int y) const {
  return mixed(seed_, x, y) * 0x1p-32;
}

TileNoise::Nearest TileNoise::nearest(const Vec2& uv, int across, int down) const {
  const Vec2 at = uv * Vec2(across, down);
  const int column = int(std::floor(at.x)), row = int(std::floor(at.y));
  Nearest best{9, 9};
  for (int y = row - 1; y <= row + 1; ++y) {
    for (int x = column - 1; x <= column + 1; ++x) {
      const int cx = wrapped(x, across), cy = wrapped(y, down);
      const Vec2 point(x + mixed(seed_ + 1, cx, cy) * 0x1p-32, y + mixed(seed_ + 2, cx, cy) * 0x1p-32);
      const double away = distance(at, point);
      // The former nearest point moves to second place, so its distance is read before `best` is
      // overwritten.
      if (away < best.distance)
        best = {away, best.distance, mixed(seed_ + 3, cx, cy) * 0x1p-32, at - point};
      else if (away < best.second)
        best.second = away;
    }
  }
  return best;
}

}  // namespace tess
