#pragma once

// What the subjects of a tracked running gear have in common on their page.

#include "vehicle/running/track_wheels.hpp"

namespace tess {

class Workshop;

// What the page shows of it.
struct GearView {
  enum Tab { ASSEMBLY, WHEELS, TUNING };
  Tab tab = ASSEMBLY;
  TrackWheels::Role role = TrackWheels::Role::ROAD;  // of the wheels under WHEELS
  int slot = 0;  // of a sprocket, idler or roller; the road wheel is the workshop's `selected`
};

namespace TrackGear {

bool complete(const Dict& design, int side);  // suspension, wheels and a belt
void set_road_radius(Dict design, double radius);
void draw_roller_count(Workshop& editor);
void look_from_side(const Workshop& editor);  // on which wheels are edited

}  // namespace TrackGear
}  // namespace tess
