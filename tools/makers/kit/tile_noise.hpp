#pragma once

// Patterns that repeat without a seam over the unit square, the same on every machine.

#include <cstdint>

#include "engine/core/math.hpp"

namespace tess {

class TileNoise {
 public:
  explicit TileNoise(std::uint32_t seed) : seed_(seed) {}

  // Smooth, about −1 … 1, with so many features along either side. Each further
  // octave is twice as fine and half as strong.
  double at(const Vec2& uv, Cell features, int octaves = 1) const;
  double at(const Vec2& uv, int features, int octaves = 1) const {
    return at(uv, Cell{features, features}, octaves);
  }

  // 0 … 1, one number for each cell of a grid.
  double cell(int x, int y) const;

  // Scattered points, one in each cell: how far the nearest is, in cells, and which.
  struct Nearest {
    double distance = 0, second = 0;
    double number = 0;  // 0 … 1, of the nearest point
    Vec2 away{0.0};     // from it, in cells
  };
  Nearest nearest(const Vec2& uv, int across, int down) const;

 private:
  double layer(double x, double y, int across, int down, std::uint32_t seed) const;
  std::uint32_t seed_;
};

}  // namespace tess
