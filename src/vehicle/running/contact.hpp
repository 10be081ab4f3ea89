#pragma once

// The spring laws of wheels on the ground, shared by the runtime vehicle and the
// engineering analysis. Masses are the share of the vehicle that a wheel carries.

#include <span>
#include <vector>

#include "engine/core/math.hpp"

namespace tess::Contact {

inline constexpr double GRAVITY = 9.81;
inline constexpr double SUPPORT_WEIGHT_LIMIT = 2.85;  // of a wheel's nominal share
inline constexpr double BUMP_ZONE = 0.08, BUMP_RATE = 0.85, BUMP_LIMIT = 0.25;

double damping_for(double rate, double mass, double ratio);                  // N·s/m, by the damping ratio
double track_rate(double mass, double rest, double minimum, double tuning);  // N/m
double road_rate(double mass, double stroke, double rest, double minimum, double tuning);
double spring_travel(double length, double compression, double minimum, double stroke);  // m
std::vector<double> load_shares(std::span<const Vec3> anchors, const Vec3& center);      // summing to 1

// ---- One contact in one physics step

struct Suspension {
  double length = 0;               // m of spring as the ground was found, maybe beyond its travel
  double compression = 0;          // m against its rest, within the travel
  double minimum = 0, travel = 0;  // m
  double rate = 0, damping = 0;    // N/m, N·s/m
  double alignment = 1;            // ground normal · body's up
  double normal_speed = 0;         // m/s of the contact point along the normal
  double step_mobility = 0;        // s/kg: mobility() × the step's length
};
struct Reaction {
  double spring = 0, damper = 0;  // N along the ground's normal
};
Reaction suspension(const Suspension& state);

// How easily a force at the contact moves the body there, 1/kg. `lever` from the centre of mass.
double mobility(const Vec3& lever, const Vec3& normal, const Basis& inverse_inertia, double mass,
                double nominal);
Vec3 grade(const Vec3& forward, const Vec3& lateral, const Vec3& normal);  // gravity along them, m/s²

}  // namespace tess::Contact
