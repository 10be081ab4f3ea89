#pragma once

#include <algorithm>

#include "engine/core/polygon.hpp"

namespace tess {

// Openings cut a plate into many pieces. Which stretches of the side from `a` to `b` are the plate's
// own rim, as shares of it: where two pieces meet, nothing is to be seen.
inline std::vector<Vec2> rim_of(const Vec2& a, const Vec2& b, const std::vector<Polygon>& pieces) {
  constexpr double BESIDE = 0.002;  // m
  const Vec2 way = b - a;
  const double size = length(way);
  if (size < BESIDE) return {};
  const Vec2 aside = Vec2(-way.y, way.x) / size;
  std::vector<double> ends{0, 1};  // of the pieces along it
  for (const Polygon& piece : pieces) {
    for (const Vec2& point : piece) {
      const double share = dot(point - a, way) / (size * size);
      if (share > 0 && share < 1 && std::abs(dot(point - a, aside)) < BESIDE) ends.push_back(share);
    }
  }
  std::ranges::sort(ends);

  std::vector<Vec2> rim;
  for (std::size_t i = 0; i + 1 < ends.size(); ++i) {
    const Vec2 middle = a + way * ((ends[i] + ends[i + 1]) / 2);
    const auto covered = [&](const Vec2& at) {
      return std::ranges::any_of(pieces, [&](const Polygon& piece) { return contains(piece, at); });
    };
    if (!covered(middle + aside * BESIDE) || !covered(middle - aside * BESIDE))
      rim.emplace_back(ends[i], ends[i + 1]);
  }
  return rim;
}

}  // namespace tess
