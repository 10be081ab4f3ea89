#pragma once

// What is fitted outside and lost its place there: hatches that have none, parts in the air or
// inside armour, whatever a turret stands on. A hint for each leads to it.

#include <string_view>

#include "vehicle/design/context.hpp"
#include "vehicle/design/issue.hpp"

namespace tess::Design {

Issues loose_parts(const DesignContext& context);

// How much of a box that stands on a place in vehicle space lies inside other hosts: 0 … 1.
double covered(const DesignContext& context, const Transform& stands, const Vec3& size, int host);

// Metres between armour and an accessory or something in `armor`; 0 where it reaches into it.
double distance_to_armor(const DesignContext& context, std::string_view list, const Dict& part);

// The other turret that a gun strikes, or its gun, while its own turret turns; 0 when it is free.
int turret_in_the_way(const DesignContext& context, const Dict& gun);

}  // namespace tess::Design
