#pragma once

#include "engine/core/math.hpp"

namespace tess {

// What painted steel has in its colours' alpha. livery/coat.glsl knows these numbers too.
inline constexpr double BRIGHTEST_PAINT = 1.75;

// How bright its paint is, as a share of the livery's …
inline double painted_value(double bright) {
  return bright == 1 ? 1 : clamp(bright, 0.3, 1.7) / BRIGHTEST_PAINT;
}
// … or which share of its paint and dust is hidden by soot.
inline double sooty_value(double soot) {
  return soot > 0 ? 0.25 * (1 - soot) / BRIGHTEST_PAINT : 1;
}

}  // namespace tess
