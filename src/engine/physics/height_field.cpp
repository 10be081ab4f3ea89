#include "engine/physics/height_field.hpp"

#include <algorithm>

namespace tess {

namespace {

// The triangle under a point as a plane over its cell: height = level + slope·t.
struct Facet {
  double level = 0;
  Vec2 slope{0.0};  // rise over a whole cell along x and z
  Vec2 t{0.0};      // the point within the cell, 0 … 1
};

Facet facet(const HeightField& field, const Vec2& point) {
  const Vec2 last{field.columns - 1.0, field.rows - 1.0};
  const Vec2 grid = glm::clamp((point - field.origin) / field.spacing, Vec2{0.0}, last);
  const int x = std::min(int(grid.x), field.columns - 2), z = std::min(int(grid.y), field.rows - 2);
  const double h10 = field.at(x + 1, z), h01 = field.at(x, z + 1);
  const Vec2 t = grid - Vec2{x, z};
  if (t.x + t.y <= 1) {
    const double h00 = field.at(x, z);
    return {h00, {h10 - h00, h01 - h00}, t};
  }
  const double h11 = field.at(x + 1, z + 1);
  return {h10 + h01 - h11, {h11 - h01, h11 - h10}, t};
}

}  // namespace

bool HeightField::valid() const {
  return columns >= 2 && rows >= 2 && spacing > 0 && heights.size() == std::size_t(columns) * rows &&
         std::ranges::all_of(heights, [](double h) { return std::isfinite(h); });
}

Box HeightField::bounds() const {
  const auto [low, high] = std::ranges::minmax_element(heights);
  return {{origin.x, *low, origin.y},
          {origin.x + (columns - 1) * spacing, *high, origin.y + (rows - 1) * spacing}};
}

double HeightField::height(const Vec2& point) const {
  const Facet f = facet(*this, point);
  return f.level + dot(f.slope, f.t);
}

Vec3 HeightField::normal(const Vec2& point) const {
  const Facet f = facet(*this, point);
  return normalized({-f.slope.x, spacing, -f.slope.y});
}

}  // namespace tess
