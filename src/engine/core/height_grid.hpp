#pragma once

// Ground heights on a regular grid over the map plane: a height map.

#include <vector>

#include "engine/core/math.hpp"

namespace tess {

// Every cell is two triangles that meet along the diagonal from its corner (1, 0)
// to its corner (0, 1). Draw and collide with the same two, and `at` is exactly
// the surface that is seen and driven on.
struct HeightGrid {
  Vec2 origin{0.0};  // of the first sample, as (x, z), m
  Vec2 spacing{1.0};
  int columns = 0, rows = 0;   // samples along x and z
  std::vector<float> heights;  // m, rows along z one after the other, x running fastest

  double sample(int column, int row) const { return heights[std::size_t(row) * columns + column]; }
  Vec3 point(int column, int row) const {
    return {origin.x + column * spacing.x, sample(column, row), origin.y + row * spacing.y};
  }
  double at(const Vec2& point) const;  // beyond the edge the edge's height continues
  Vec3 normal(const Vec2& point) const;
};

}  // namespace tess
