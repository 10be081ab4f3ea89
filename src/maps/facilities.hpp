#pragma once

// The buildings of the proving ground: hangars, offices, fences, lamps, signs.

#include "world/field_landscape.hpp"

namespace tess {

void build_facilities(Landscape& map);

bool in_hangar(const Vec2& point);  // or before its open door: a gun booms there

}  // namespace tess
