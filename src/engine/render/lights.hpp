#pragma once

// What lights give, and how their shadows are drawn: the numbers behind the nodes of
// light_nodes.hpp.

#include <array>
#include <cstdint>

#include "engine/core/color.hpp"
#include "engine/core/math.hpp"

namespace tess {

enum class Casting : std::uint8_t { OFF, ON, ONLY };  // of a thing's shadow; ONLY: nothing else is seen

struct ShadowOptions {
  int maps = 4;                                  // cascades: 1, 2 or 4
  std::array<double, 3> ends{0.15, 0.33, 0.63};  // of all maps but the last, as shares of `distance`
  double distance = 100;                         // m from the camera; no shadows beyond
  bool blend = false;                            // from map to map
  double bias = 0.08, normal_bias = 0.7;         // in texels, towards the sun and along the surface's normal
  bool operator==(const ShadowOptions&) const = default;
};

struct Sun {
  Vec3 direction = -UP;  // the way it shines
  Color color{1, 1, 1};
  double energy = 0;
  bool shadows = false;
  ShadowOptions shadow;
};

// What a lamp gives: all around, or in a cone.
struct LampLight {
  Color color{1, 1, 1};
  double energy = 1;   // that arrives at 1 m
  double range = 5;    // m
  double falloff = 1;  // exponent: it weakens by distance^falloff, and ends at its range
  double cone = 0;     // degrees from the middle to the edge; 0 shines all around
  bool shadows = false;
};
struct Lamp : LampLight {
  Vec3 position{0.0}, direction{0, 0, -1};
};

}  // namespace tess
