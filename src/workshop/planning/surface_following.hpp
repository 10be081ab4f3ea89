#pragma once

// How what is mounted on a hull or turret follows its surface into another shape.

#include "workshop/planning/structural_plan.hpp"

namespace tess::Plan {

// Moves the parts of `next`, a copy of the old design whose host has its new structure.
// Answers what became of them, for the player.
std::vector<std::string> follow(const DesignContext& old, const Dict& next, int host, const Motion& motion);

// What the change puts in the way of modules and turret rings, for the player.
std::vector<std::string> new_troubles(const DesignContext& old, const DesignContext& next, int host);

// From between two sections to the same relative place between them once they have changed.
// The lists hold the same sections in the same order.
Vec3 section_flow(const Vec3& point, const Array& before, const Array& after);

}  // namespace tess::Plan
