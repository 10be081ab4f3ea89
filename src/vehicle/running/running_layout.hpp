#pragma once

// Where the end wheels of a tracked side stand and how its belt runs at rest.
// Compiler, clearances, model and running gear share these rules.

#include <string_view>
#include <vector>

#include "vehicle/running/track_wheels.hpp"

namespace tess::Kernels {
struct BeltRoute;
}

namespace tess::RunningLayout {

struct EndSupport {
  std::string_view name;
  TrackWheels::Role role = TrackWheels::Role::DRIVE;
  int slot = 0;
  Vec3 point{0.0};               // vehicle space
  double radius = 0, width = 0;  // m
  Dict record;                   // its end-wheel record
  double lift = 0, trim = 0;     // ends only

  bool drive() const { return role == TrackWheels::Role::DRIVE; }
};

// Only for a side that has a belt.
std::vector<EndSupport> fixed_layout(const Dict& design, int side);  // drive sprocket, idler, then rollers
Kernels::BeltRoute rest_route(const Dict& design, int side);

// m of the vehicle's origin above flat ground, standing at rest on wheels or tracks.
double resting_height(const Dict& design);

}  // namespace tess::RunningLayout
