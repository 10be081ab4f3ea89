#pragma once

// What moves a vehicle, one function a law. All run several times a step for every
// wheel, and none of them allocates.

#include <optional>

#include "engine/core/math.hpp"

namespace tess::Kernels {

// ---- The ground under a wheel

template <class Hit>
struct WheelContact {
  Hit hit;               // the ray's answer, with `point`, unit `normal` and whatever was hit
  double extension = 0;  // from the start down to the wheel's centre, negative when it is pushed above
};

// Three rays feel along the wheel's underside. `cast(from, to)` answers the nearest front
// face as a Hit, false when there is none. Nothing beyond `reach` is met, nor what
// is steeper than about 70° to the body.
template <class Cast>
auto tracked_wheel_contact(const Cast& cast, const Vec3& start, const Vec3& up, const Vec3& heading,
                           double radius, double reach)
    -> std::optional<WheelContact<decltype(cast(start, start))>> {
  std::optional<WheelContact<decltype(cast(start, start))>> contact;
  for (const double share : {0.0, 0.6, -0.6}) {
    const Vec3 above = start + heading * (share * radius);
    const double underside = radius * std::sqrt(1 - share * share);
    // Begun above the start: a wheel pushed to its stop must still find the ground.
    auto hit = cast(above + up * (0.5 * radius), above - up * (reach + underside));
    if (!hit || dot(hit.normal, up) < 0.3) continue;
    const double extension = dot(start - hit.point, up) - underside;
    if (extension > reach || (contact && extension >= contact->extension)) continue;
    contact = {std::move(hit), extension};
  }
  return contact;
}

// ---- Tracks

// The left and right track's share of the top speed, −1 … 1. Steering to the right
// (above 0) turns the nose right, in reverse too.
Vec2 track_demands(double throttle, double steer, double speed, double top_speed);

// The force of a stretch of track on the ground, along it and sideways. It drives or brakes
// toward demand × speed limit. `load` N, `motor` N at full demand, `grip` as a coefficient.
// `pull`: N by which gravity drags it along and sideways. The ground takes up the second like any other
// force; against the first a low gear helps at a crawl.
Vec2 traction(double demand, double long_speed, double lateral_speed, double load, double motor, double grip,
              double speed_limit, const Vec2& pull = Vec2(0.0));

struct BrakeForce {
  double along = 0, lateral = 0;
  bool holds = false;
};

// A braked track or locked wheel. `grade` is gravity along the contact's forward, lateral and
// normal axes (m/s²), `nominal` the mass it carries at rest, `grip` static and sliding.
BrakeForce contact_brake(const Vec2& motion, const Vec3& grade, double load, double nominal, const Vec2& grip,
                         double brake_limit, double lateral_share);

// The belt's new speed: it follows the ground (`roll`) and spins toward command × target by
// as much as the drive exceeds what the ground can take.
double belt_speed(double belt, double command, double target, double roll, double drive_force,
                  double traction_cap, double step);

// ---- Wheels (the tyre model)

struct TireMotion {
  double along = 0, lateral = 0;  // m/s, of the ground contact
  double spin = 0;                // rad/s
  double radius = 0;
};
struct TireGrip {
  double load = 0;                    // N
  double mass = 0;                    // carried at rest, kg
  double grip = 0, lateral_grip = 0;  // coefficients
};
struct TireTorque {
  double drive = 0, brake = 0;  // N·m
  double inertia = 1;           // kg·m²
  double rolling_drag = 0;      // as a coefficient
};
struct TireStep {
  double along = 0, lateral = 0;  // N
  double spin = 0;                // rad/s
  double slip = 0;                // slip ratio, 0 … 2
};
TireStep road_tire_step(const TireMotion& motion, const TireGrip& grip, const TireTorque& torque,
                        double step);

// ---- Engines and drivers

struct TurbineResponse {
  double rotor = 0;     // share of the highest speed
  double response = 0;  // share of the full power, 0 … 1
};
TurbineResponse turbine_response(double rotor, double target, double rate, double idle, double step);

// Steer and throttle of a computer driver. `heading` is how far to the right its goal
// lies (rad), `clearance` 0 … 1 how freely it may go.
Vec2 battle_drive(double heading, double speed, double desired_speed, double clearance);

}  // namespace tess::Kernels
