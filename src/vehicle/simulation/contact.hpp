#pragma once

// The spring laws of wheels on the ground, shared by the runtime vehicle and the
// engineering analysis.

#include <span>
#include <vector>

#include "engine/core/math.hpp"

namespace tess::Contact {

inline constexpr double GRAVITY = 9.81;
inline constexpr double SUPPORT_WEIGHT_LIMIT = 2.85;  // of a wheel's nominal share
inline constexpr double BUMP_ZONE = 0.08, BUMP_RATE = 0.85, BUMP_LIMIT = 0.25;

double damping_for(double rate, double mass, double ratio);                  // N·s/m
double track_rate(double mass, double rest, double minimum, double tuning);  // N/m
double road_rate(double mass, double stroke, double rest, double minimum, double tuning);
double spring_travel(double length, double compression, double minimum, double stroke);  // m
std::vector<double> load_shares(std::span<const Vec3> anchors, const Vec3& center);      // summing to 1

}  // namespace tess::Contact
