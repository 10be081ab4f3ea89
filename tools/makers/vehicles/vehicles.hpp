#pragma once

// The sample vehicles. Each function builds one.

#include "engine/core/value.hpp"

namespace tess {

Dict heavy_assault_tank();

}  // namespace tess
