#pragma once

// The buildings of the proving ground: hangars, offices, fences, lamps, signs.

#include "world/field_landscape.hpp"

namespace tess {

void build_facilities(Landscape& map);

}  // namespace tess
