#pragma once

#include <string>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

// One finding about a design, as the workshop lists it and marks it in its view.
struct Issue {
  std::string page;      // the workshop page to open; empty for none
  std::string text;      // for the player
  int index = -1;        // of the part in its own list
  Vec3 point{0.0};       // to mark, vehicle space
  int other = -1;        // a second part involved
  int side = -1;         // running gear: 0 left, 1 right
  int wall = -1;         // compartment face 0 … 7 that a module reaches into
  bool blocking = true;  // keeps the vehicle from being built; the others are warnings
  double crew_fit = 0;   // how well a cramped crew member still works, 0.64 … 0.96; 0 when not about that
};
using Issues = std::vector<Issue>;

}  // namespace tess
