/*
 * Computes spring and damper forces between wheels and ground, without keeping state between
 * calls. Spring rates follow from the weight on a wheel and the sag it should settle at, and
 * damping follows from that rate. suspension() turns one contact's state into both forces, reading
 * its travel through spring_travel().
 */
#include "vehicle/running/contact.hpp"

#include <algorithm>
#include <cmath>

namespace tess::Contact {

double damping_for(double rate, double mass, double ratio) {
  return 2 * ratio * std::sqrt(rate * mass);
}

double track_rate(double mass, double rest, double minimum, double tuning) {
  // At tuning 1 the wheel's weight takes up 62% of the room between rest and minimum: with 0.2 m
  // of room, 1000 kg gives 9810 / 0.124, about 79,100 N/m.
  return mass * GRAVITY / std::max(0.025, 0.62 * (rest - minimum)) * tuning;
}

double road_rate(double mass, double stroke, double rest, double minimum, double tuning) {
  const double sag = std::min(0.32 * stroke, 0.58 * (rest - minimum));
  return mass * GRAVITY / std::max(0.028, sag) * tuning;
}

double spring_travel(double length, double compression, double minimum, double stroke) {
  // The bump stop starts before the minimum: with a 0.3 m stroke it engages 0.024 m early and is
  // capped at 0.075 m.
  const double bump = clamp(minimum + BUMP_ZONE * stroke - length, 0, BUMP_LIMIT * stroke);
  return std::max(0.0, compression) + BUMP_RATE * bump;
}

std::vector<double> load_shares(std::span<const Vec3> anchors, const Vec3& center) {
  if (anchors.empty()) return {};
  const double count = double(anchors.size());
  const auto plan = [](const Vec3& point) { return Vec2(point.x, point.z); };
  Vec2 middle{0.0}, variance{0.0};
  for (const Vec3& anchor : anchors) middle += plan(anchor) / count;
  for (const Vec3& anchor : anchors) {
    const Vec2 away = plan(anchor) - middle;
    variance += away * away / count;
  }
  // The floors keep the division finite when all wheels stand in one line.
  const Vec2 shift = (plan(center) - middle) / Vec2(std::max(0.2, variance.x), std::max(0.3, variance.y));

  std::vector<double> shares;
  double total = 0;
  for (const Vec3& anchor : anchors) {
    shares.push_back(clamp(1 + dot(plan(anchor) - middle, shift), 0.24, 2.8));
    total += shares.back();
  }
  for (double& share : shares) share /= total;
  return shares;
}

Reaction suspension(const Suspension& state) {
  const double projection = std::max(0.65, state.alignment);
  const double travel = spring_travel(state.length, state.compression, state.minimum, state.travel);
  // Damping fades in over the first 12% of travel, so a wheel just touching down gets no sudden
  // damper force.
  const double engagement = clamp(state.compression / (state.travel * 0.12), 0, 1);
  const double damping = state.damping * engagement / (projection * projection);
  return {.spring = travel * state.rate / projection,
          // The divisor keeps a damper from turning the motion round within the step.
          .damper = -state.normal_speed * damping / (1 + state.step_mobility * damping)};
}

double mobility(const Vec3& lever, const Vec3& normal, const Basis& inverse_inertia, double mass,
                double nominal) {
  const Vec3 axis = cross(lever, normal);
  return (1 + mass * dot(axis, inverse_inertia * axis)) / nominal;
}

Vec3 grade(const Vec3& forward, const Vec3& lateral, const Vec3& normal) {
  return Vec3(-forward.y, -lateral.y, normal.y) * GRAVITY;
}

}  // namespace tess::Contact
