#pragma once

#include <string_view>

#include "models/decorations/parts.hpp"

namespace tess {

// Spare links along x, as the game lays them: standing on y = 0.
void track_strip(Form& form, int style, int links, const Vec3& size);
// In its own size, the axle along x and the outer face towards +x.
void road_wheel(Form& form, std::string_view id, bool twin);

}  // namespace tess
