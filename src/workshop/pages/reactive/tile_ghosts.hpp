#pragma once

// Planned reactive tiles, drawn onto the vehicle in the workshop.

#include <span>
#include <string_view>

#include "engine/core/value.hpp"
#include "vehicle/design/shapes.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess::TileGhosts {

inline constexpr std::string_view SOUND = "59baae90", THIN = "ffc265ad";

void clear(WorkshopSpace& space);
Node3D& layer(WorkshopSpace& space);  // a new one, in place of the last

// All are of one model and one layout.
void draw(Node3D& layer, std::span<const Dict> tiles, std::span<const MountFrame> frames,
          std::string_view color);

}  // namespace tess::TileGhosts
