#pragma once

// Where the parts of a design stand, and how they are moved: by their points in vehicle
// space, whatever each list stores.

#include <string_view>

#include "engine/core/value.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess::PartPlaces {

// The frames that a part of that list may be mounted on.
Shared<MountFrames> frames(const DesignContext& design, std::string_view list, const Dict& part);

Transform pose(const DesignContext& design, std::string_view list, const Dict& part);
inline Vec3 point(const DesignContext& design, std::string_view list, const Dict& part) {
  return pose(design, list, part).origin;
}

// The parts of a list that stand elsewhere in another version of the design, with the way there.
// What is new there comes last, and is left out.
std::vector<WorkshopSpace::Shift> shifts(const DesignContext& before, const DesignContext& now,
                                         std::string_view list);

// The axis that a hatch or device can't be moved along, since it lies on its surface; −1 for none.
int bound_axis(const DesignContext& design, std::string_view list, const Dict& part);

// A part that finds no place there stays where it is. `snap`: accessories settle on the
// surface they are moved along.
void move(const Dict& design, std::string_view list, Dict part, const Vec3& at, bool snap = true);

}  // namespace tess::PartPlaces
