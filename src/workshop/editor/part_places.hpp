#pragma once

// Where the parts of a design stand, and how they are moved: by their points in vehicle
// space, whatever each list stores.

#include <string_view>

#include "engine/core/value.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::PartPlaces {

// The frames that a part of that list may be mounted on.
Shared<MountFrames> frames(const DesignContext& design, std::string_view list, const Dict& part);

Vec3 point(const DesignContext& design, std::string_view list, const Dict& part);

// A part that finds no place there stays where it is. `snap`: accessories settle on the
// surface they are moved along.
void move(const Dict& design, std::string_view list, Dict part, const Vec3& at, bool snap = true);

}  // namespace tess::PartPlaces
