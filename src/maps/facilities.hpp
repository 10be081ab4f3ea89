#pragma once

// The buildings of the proving ground: hangars, offices, fences, signs, backstops.

#include "engine/scene/node3d.hpp"

namespace tess {

void build_facilities(Node& map);

}  // namespace tess
