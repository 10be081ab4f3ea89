#pragma once

// What stands on the outside goes along when hull or turrets change their form or their place,
// whatever changed them: a slider, a list, an outline. Engineering plans lead mounted parts
// themselves, see surface_following.hpp; the rest goes along here for them, too.

#include <string>

#include "vehicle/design/context.hpp"

namespace tess::Plan {

bool reshaped(const Dict& old, const Dict& next);  // hull or turrets differ

// Moves the parts of `next` the way of the plate beside them. Records that differ from those of
// the old design were set by the change itself and stay as they are.
void go_along(const DesignContext& old, const Dict& next);

// Names what has no place on the outside any more, for the player; empty when nothing lost it.
std::string newly_lost(const DesignContext& old, const DesignContext& next);

}  // namespace tess::Plan
