/*
 * Pure functions that turn masses and wheel geometry into spring rates, damping, effective travel
 * and load shares. They keep no state.
 */
#include "vehicle/simulation/contact.hpp"

#include <algorithm>
#include <cmath>

namespace tess::Contact {

double damping_for(double rate, double mass, double ratio) {
  // A ratio of 1 is critical damping.
  return 2 * ratio * std::sqrt(rate * mass);
}

double track_rate(double mass, double rest, double minimum, double tuning) {
  // The rate follows from the sag wanted under the load: rest 0.4 and minimum 0.2 give 0.124 m, so
  // 1000 kg need about 79 000 N/m. The floor avoids a division by zero.
  return mass * GRAVITY / std::max(0.025, 0.62 * (rest - minimum)) * tuning;
}

double road_rate(double mass, double stroke, double rest, double minimum, double tuning) {
  const double sag = std::min(0.32 * stroke, 0.58 * (rest - minimum));
  return mass * GRAVITY / std::max(0.028, sag) * tuning;
}

double spring_travel(double length, double compression, double minimum, double stroke) {
  // With minimum 0.2 and stroke 0.3 the bump zone starts at 0.224; a length of 0.21 adds 0.85 ·
  // 0.014 m.
  const double bump = clamp(minimum + BUMP_ZONE * stroke - length, 0, BUMP_LIMIT * stroke);
  return std::max(0.0, compression) + BUMP_RATE * bump;
}

std::vector<double> load_shares(std::span<const Vec3> anchors, const Vec3& center) {
  if (anchors.empty()) return {};
  const double count = static_cast<double>(anchors.size());
  const auto plan = [](const Vec3& point) { return Vec2(point.x, point.z); };
  Vec2 middle{0.0}, variance{0.0};
  for (const Vec3& anchor : anchors) middle += plan(anchor) / count;
  for (const Vec3& anchor : anchors) {
    const Vec2 away = plan(anchor) - middle;
    variance += away * away / count;
  }
  // The floors keep wheels in a single row from dividing by zero.
  const Vec2 shift = (plan(center) - middle) / Vec2(std::max(0.2, variance.x), std::max(0.3, variance.y));

  std::vector<double> shares;
  double total = 0;
  for (const Vec3& anchor : anchors) {
    // Wheels at z = ±1 with the centre at 0.5 get 1.5 and 0.5, hence shares of 0.75 and 0.25.
    shares.push_back(clamp(1 + dot(plan(anchor) - middle, shift), 0.24, 2.8));
    total += shares.back();
  }
  for (double& share : shares) share /= total;
  return shares;
}

}  // namespace tess::Contact
