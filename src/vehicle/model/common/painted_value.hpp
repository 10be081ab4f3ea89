#pragma once

#include "engine/core/math.hpp"

namespace tess {

// What painted steel has in its colours' alpha: how bright its paint is, as a share of the livery's.
inline double painted_value(double bright) {
  constexpr double BRIGHTEST = 1.75;  // livery/coat.glsl knows it too
  return bright == 1 ? 1 : clamp(bright, 0.3, 1.7) / BRIGHTEST;
}

}  // namespace tess
