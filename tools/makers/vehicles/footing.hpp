#pragma once

#include <string>
#include <vector>

#include "vehicle/compiler/blueprint.hpp"

namespace tess {

// What hangs in the air or stands in the ground: boots, sights beside their roof, the end wheels of tracks.
std::vector<std::string> without_footing(const Blueprint& vehicle);

}  // namespace tess
