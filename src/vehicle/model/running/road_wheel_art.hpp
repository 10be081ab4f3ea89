#pragma once

// The parts of a wheeled chassis, each made once. Tyres and rims lie around the x axis,
// links along −z from their origin, one unit long.

#include "engine/render/mesh.hpp"

namespace tess::RoadWheelArt {

inline constexpr double TIRE_RADIUS = 0.5, TIRE_WIDTH = 0.31;  // m, as made
inline constexpr double RIM_RADIUS = 0.266, RIM_WIDTH = 0.35;

struct Tire {
  MeshRef wall, tread;
};
const Tire& tire(int kind);  // 0 road, 1 all-terrain, 2 heavy off-road

struct Rim {
  MeshRef painted, bare;  // the disc; nuts and hub cap
};
const Rim& rim(int kind);  // 0 pressed, 1 split, 2 reinforced

enum Link { BEAM, WISHBONE, HYDRAULIC };
MeshRef link(Link kind);

}  // namespace tess::RoadWheelArt
