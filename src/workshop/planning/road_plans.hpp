#pragma once

// Another running gear for a vehicle, and the arches that its wheels need in the hull.
//
//   Dict next = design.copy();
//   next.set("road", RoadLayout::quick(next.dict("hull"), 3));
//   EngineeringPlan plan = Plan::wheel_arches(next, "…", true);

#include <string_view>

#include "workshop/planning/structural_plan.hpp"

namespace tess::Plan {

// Only the running gear changes. `said` tells the player how.
EngineeringPlan running_gear(const Dict& next, std::string_view said);

// Frees the wheels of `next` that strike its hull. With `new_gear` the player may take the gear
// alone, and gets it even where no arch can be cut; else there is no plan without one.
EngineeringPlan wheel_arches(const Dict& next, std::string_view said, bool new_gear);

}  // namespace tess::Plan
