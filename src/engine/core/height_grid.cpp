#include "engine/core/height_grid.hpp"

namespace tess {

namespace {

// The triangle under a point as a plane over its cell: height = level + slope·t.
struct Facet {
  double level = 0;
  Vec2 slope{0.0};  // rise over the whole cell along x and z
  Vec2 t{0.0};      // the point within the cell, 0 … 1
};

Facet facet(const HeightGrid& grid, const Vec2& point) {
  if (grid.columns < 2 || grid.rows < 2) return {grid.heights.empty() ? 0 : grid.heights.front()};
  const Vec2 place = (point - grid.origin) / grid.spacing;
  const double x = clamp(place.x, 0, grid.columns - 1), z = clamp(place.y, 0, grid.rows - 1);
  const int column = std::min(int(x), grid.columns - 2), row = std::min(int(z), grid.rows - 2);
  const Vec2 t{x - column, z - row};
  const double h10 = grid.sample(column + 1, row), h01 = grid.sample(column, row + 1);
  if (t.x + t.y <= 1) {
    const double h00 = grid.sample(column, row);
    return {h00, {h10 - h00, h01 - h00}, t};
  }
  const double h11 = grid.sample(column + 1, row + 1);
  return {h10 + h01 - h11, {h11 - h01, h11 - h10}, t};
}

}  // namespace

double HeightGrid::at(const Vec2& point) const {
  const Facet f = facet(*this, point);
  return f.level + dot(f.slope, f.t);
}

Vec3 HeightGrid::normal(const Vec2& point) const {
  const Vec2 slope = facet(*this, point).slope / spacing;
  return normalized({-slope.x, 1, -slope.y});
}

}  // namespace tess
