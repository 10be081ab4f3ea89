#pragma once

// What the shapes of mantlets share with their fitting.

#include <array>
#include <vector>

#include "engine/core/row_table.hpp"
#include "vehicle/weapons/mantlet.hpp"

namespace tess::Mantlet {

// The curve of a shield, by style.
struct Curve {
  double squareness = 0;  // from an ellipse to a rectangle
  double taper = 0;       // of the front face
  double nose = 0;        // m that the middle stands forward, at a height of 0.36 m
  double blend = 0;       // how much of a gap to the armour its edge closes
};
inline constexpr PerRow<NAMES, Curve> CURVES({{},
                                              {0.78, 0.08, 0, 0.72},
                                              {0.44, 0.12, 0.029, 0.91},
                                              {0.67, 0.07, 0.012, 1},
                                              {0.39, 0.24, 0.077, 0.89},
                                              {0.69, 0.09, 0.011, 1}});
inline constexpr int HOG_NOSE = 4;  // the style that widens toward its top

}  // namespace tess::Mantlet
