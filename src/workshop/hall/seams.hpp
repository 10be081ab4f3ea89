#pragma once

#include "engine/core/polygon.hpp"

namespace tess {

// Openings cut a plate into many pieces. Whether the line from `a` to `b` only parts two of them,
// so that nothing is to be seen there.
inline bool is_seam(const Vec2& a, const Vec2& b, const std::vector<Polygon>& pieces) {
  constexpr double BESIDE = 0.002;  // m
  const Vec2 middle = (a + b) * 0.5, way = b - a;
  const Vec2 aside = Vec2(-way.y, way.x) * (BESIDE / std::max(length(way), 1e-9));
  bool left = false, right = false;
  for (const Polygon& piece : pieces) {
    left = left || contains(piece, middle + aside);
    right = right || contains(piece, middle - aside);
  }
  return left && right;
}

}  // namespace tess
