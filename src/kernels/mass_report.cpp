/*
 * Sums point masses into a total and centre, then estimates top speed from power against drag.
 */
#include "kernels/mass_report.hpp"

namespace tess::Kernels {

MassReport mass_report(std::span<const Vec4> samples, double power, double drive_speed, double rolling) {
  MassReport report;
  Vec3 moment{0.0};
  for (const Vec4& sample : samples) {
    report.mass += sample.w;
    moment += Vec3{sample} * sample.w;
  }
  // Written so that a NaN mass also gives the all-zero report.
  if (!(report.mass > 0)) return {};
  report.center = moment / report.mass;
  report.power_weight = power * 1000 / report.mass;
  if (power > 0) {
    // All power is used up where speed × (DRAG × speed + rolling × 9.81) = W/kg.
    const double half = rolling * 9.81 / (2 * DRAG);
    // Positive root of that quadratic: 10 kW on 1000 kg without rolling drag gives √(10 / 0.045) ≈
    // 14.9 m/s.
    const double pushed = std::sqrt(half * half + power * 1000 / (report.mass * DRAG)) - half;
    report.estimated_kph = 3.6 * std::min(drive_speed, pushed);
  }
  return report;
}

}  // namespace tess::Kernels
