#pragma once

// Track links as meshes, each of unit size: x across the track, the ground side at
// +y, z along the belt, the pivot line through the origin.

#include <string>

#include "engine/render/mesh.hpp"
#include "vehicle/running/track_wheels.hpp"

namespace tess::TracksArt {

// Wheels in several rows need guide teeth at other places.
std::string shoe_file(int style, TrackWheels::Arrangement wheels);
MeshRef shoe_mesh(int style, TrackWheels::Arrangement wheels = TrackWheels::Arrangement::FOLLOW_WHEELS);
MeshRef distant_shoe(int style);  // a box, for belts far away
MeshRef spare_shoe(int style);    // alone: its front and rear are seen from afar, too

}  // namespace tess::TracksArt
