#pragma once

// How the wheels of the catalogue differ, beyond their sizes.

#include <string_view>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

// One disc with its rim; lengths are shares of the radius, heights of the disc's half
// width from its middle (1 is the outer edge).
struct Disc {
  std::vector<Vec2> dish;  // the outer face, from the hub to the rim
  struct Windows {
    int count = 0;
    double from = 0, to = 0, rim = 0.3;  // radii; the share that stays between two
    double round = 1;
  } windows;
  struct Ribs {
    int count = 0;
    double from = 0, to = 0, rise = 0.2, width = 0.05;
  } ribs;
  struct Bolts {
    int count = 0;
    double at = 0, size = 0.03;
    bool seats = false;  // each in a round boss
  } bolts, outer_bolts;
  struct Cap {
    double radius = 0.18, rise = 0.3;
    int sides = 16;
    bool dome = false, steel = false;
  } cap;
};

struct WheelLook {
  std::string_view id;
  Disc disc;
  int teeth = 0;          // of a sprocket
  double tooth_ring = 0;  // its width as a share of a disc's
  bool rollers = false;   // between the discs, instead of teeth
};

const std::vector<WheelLook>& wheel_looks();

}  // namespace tess
