/*
 * Reduces the condition of wheels or tracks to a few figures for driving, taking tracks wherever a
 * vehicle has no road gear.
 */
#include "battle/crews/drivetrain.hpp"

#include <algorithm>

namespace tess {

double Drivetrain::side(const Vehicle& vehicle, int side) {
  return vehicle.road ? vehicle.road->drive_health(vehicle.condition, side)
                      : vehicle.tracks->drive_efficiency(vehicle.condition, side);
}

Drivetrain Drivetrain::of(const Vehicle& vehicle) {
  const double left = side(vehicle, 0), right = side(vehicle, 1);
  // The weaker track limits the drive, the stronger one still turns the hull: 0.4 and 0.9 give
  // drive 0.4 and steer 0.9, while wheels average to 0.65.
  return {.drive = vehicle.road ? (left + right) / 2 : std::min(left, right),
          .steer = vehicle.road ? vehicle.road->steering_health(vehicle.condition) : std::max(left, right),
          .transmission = vehicle.plant.transmission_health()};
}

double Drivetrain::turn_radius(const Vehicle& vehicle) {
  constexpr double LEAST = 0.09;  // of the steering: without any it would need infinite room
  if (!vehicle.road) return 0;
  return vehicle.report.road->turn.radius / std::max(LEAST, vehicle.road->steering_health(vehicle.condition));
}

}  // namespace tess
