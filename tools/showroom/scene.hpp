#pragma once

// Vehicles set up to be looked at.

#include "engine/render/camera.hpp"
#include "showroom/vehicle_view.hpp"

namespace tess {

// In a plain hall on a floor. The camera looks from `from`, a direction off the vehicle,
// and just sees all of it in a picture `aspect` times as wide as high.
struct Exhibit {
  Vec3 from{0.93, 0.62, -1.15};
  double aspect = 16.0 / 9, margin = 1.12;
  VehicleLook look = VehicleLook::WHOLE;
};
void exhibit(Node& root, const Blueprint& blueprint, const Exhibit& how = {});

// A portrait for lists: as somebody sees it who stands before it on a dark, wide floor.
void portray(Node& root, const Blueprint& blueprint, double aspect = 16.0 / 9);

// Seen from six sides, all vehicles in the same scale.
void draw_sheet(Node& root, const Blueprint& blueprint, VehicleLook look = VehicleLook::WHOLE);

}  // namespace tess
