#pragma once

#include "engine/core/math.hpp"

namespace tess::Kernels {

struct AimSolution {
  Vec3 velocity{0.0};  // out of the barrel, m/s, without the carrier's own
  double time = 0;     // of flight, s; 0: the target can't be reached
};

// How to fire so that the round reaches `displacement`. Air takes k × speed of its speed a
// second (`drag` 1/s), `gravity` is a magnitude (m/s²). Of the two ways to hit, the flat one,
// or the high one when asked for.
AimSolution solve_game_trajectory(const Vec3& displacement, const Vec3& carrier_velocity, double speed,
                                  double drag, double gravity, double lifetime, bool high);

}  // namespace tess::Kernels
