#pragma once

// What is fitted outside and lost its place there: hatches that have none, parts in the air or
// inside armour, whatever a turret stands on. A hint for each leads to it.

#include "vehicle/design/context.hpp"
#include "vehicle/design/issue.hpp"

namespace tess::Design {

Issues loose_parts(const DesignContext& context);

// How much of a box that stands on a place in vehicle space lies inside other hosts: 0 … 1.
double covered(const DesignContext& context, const Transform& stands, const Vec3& size, int host);

}  // namespace tess::Design
