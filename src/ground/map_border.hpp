#pragma once

namespace tess {

// A mark on the walls around a map, which nobody sees: they stop vehicles and harm nobody.
//
//   wall.marks().record<MapBorder>();
struct MapBorder {};

}  // namespace tess
