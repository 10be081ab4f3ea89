#pragma once

#include "engine/core/math.hpp"

namespace tess {

// Points, directions and speeds may come from peers: false for what is no number or lies
// beyond any map.
template <class... Vectors>
bool showable(const Vectors&... vectors) {
  constexpr double BEYOND = 1e5;  // m
  const auto near = [](const Vec3& v) {
    return std::abs(v.x) < BEYOND && std::abs(v.y) < BEYOND && std::abs(v.z) < BEYOND;
  };
  return (near(vectors) && ...);
}

}  // namespace tess
