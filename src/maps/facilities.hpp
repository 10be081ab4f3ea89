#pragma once

// The buildings of the proving ground: hangars, offices, fences, signs, backstops.

#include "world/field_landscape.hpp"

namespace tess {

void build_facilities(Landscape& map);

}  // namespace tess
