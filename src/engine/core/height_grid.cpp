#include "engine/core/height_grid.hpp"

namespace tess {

double HeightGrid::at(const Vec2& point) const {
  if (columns < 2 || rows < 2) return heights.empty() ? 0 : heights.front();
  const Vec2 place = (point - origin) / spacing;
  const double x = clamp(place.x, 0, columns - 1), z = clamp(place.y, 0, rows - 1);
  const int column = std::min(int(x), columns - 2), row = std::min(int(z), rows - 2);
  const double tx = x - column, tz = z - row;
  const double h10 = sample(column + 1, row), h01 = sample(column, row + 1);
  if (tx + tz <= 1) {
    const double h00 = sample(column, row);
    return h00 + (h10 - h00) * tx + (h01 - h00) * tz;
  }
  const double h11 = sample(column + 1, row + 1);
  return h11 + (h01 - h11) * (1 - tx) + (h10 - h11) * (1 - tz);
}

}  // namespace tess
