/*
 * Makes ground from sums of sines instead of random numbers, so that it is the same in each run.
 */
#pragma once

#include <cmath>

#include "engine/core/height_grid.hpp"

namespace tess {

// Hills, ditches and bumps, so many metres wide.
inline HeightGrid rough_ground(int width) {
  constexpr double SPACING = 1.5;
  // One more than there are gaps: 450 m give 301 samples, from -225.75 to 224.25 m.
  const int samples = int(width / SPACING) + 1;
  HeightGrid grid{Vec2{-samples * SPACING / 2}, Vec2{SPACING}, samples, samples, {}};
  for (int row = 0; row < samples; ++row) {
    for (int column = 0; column < samples; ++column) {
      const double x = column * SPACING, z = row * SPACING;
      // Rows follow z and columns x. The three waves together stay within 3.75 m of zero.
      grid.heights.push_back(float(3 * std::sin(x / 19) * std::cos(z / 23) +
                                   0.45 * std::sin(x / 3.1 + z / 7) +
                                   0.3 * std::sin(z / 2.3) * std::sin(x / 11)));
    }
  }
  return grid;
}

}  // namespace tess
