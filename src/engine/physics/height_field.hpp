#pragma once

// Ground heights on an even grid. Each cell is two triangles that meet on the line
// from its (1, 0) to its (0, 1) corner: what is drawn, what `height` answers and
// what wheels and shells touch are the same surface.

#include <vector>

#include "engine/core/geometry.hpp"

namespace tess {

struct HeightField {
  Vec2 origin{0.0};             // x and z of the first sample, m
  double spacing = 1;           // between neighbouring samples, m
  int columns = 0, rows = 0;    // samples along x and along z, at least 2 each
  std::vector<double> heights;  // m, row by row, x fastest

  bool valid() const;  // as many finite heights as columns × rows
  double at(int column, int row) const { return heights[std::size_t(row) * columns + column]; }
  Vec3 point(int column, int row) const {
    return {origin.x + column * spacing, at(column, row), origin.y + row * spacing};
  }
  Box bounds() const;

  // Outside the grid the heights of its edge continue.
  double height(const Vec2& point) const;
  Vec3 normal(const Vec2& point) const;
};

}  // namespace tess
