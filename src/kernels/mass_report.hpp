#pragma once

#include <span>

#include "engine/core/math.hpp"

namespace tess::Kernels {

// What brakes a vehicle on level ground besides its tyres: a share of its speed, 1/s.
inline constexpr double DRAG = 0.045;

struct MassReport {
  double mass = 0;           // kg
  Vec3 center{0.0};          // mass × center is the samples' first moment
  double estimated_kph = 0;  // top speed on level ground
  double power_weight = 0;   // kW per tonne
};

// Samples are (x, y, z, kg); `power` is what reaches the tracks or wheels (kW), `drive_speed`
// what the transmission allows (m/s), `rolling` the drag of tyres as a share of the weight. All
// zero without mass.
MassReport mass_report(std::span<const Vec4> samples, double power, double drive_speed, double rolling = 0);

}  // namespace tess::Kernels
