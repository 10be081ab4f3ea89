#pragma once

// How well a vehicle still drives.

#include "vehicle/simulation/vehicle.hpp"

namespace tess {

struct Drivetrain {
  double drive = 0, steer = 0, transmission = 0;  // 0 … 1
  double mobility() const { return std::min({drive, steer, transmission}); }

  static Drivetrain of(const Vehicle& vehicle);
  static double side(const Vehicle& vehicle, int side);  // 0 … 1, of its left (0) or right wheels or track
  static double turn_radius(const Vehicle& vehicle);     // m, as its steering is now; 0: on the spot
};

}  // namespace tess
