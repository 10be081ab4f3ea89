#pragma once

// The cross-sections of a free hull or turret while the player works on them.

#include "workshop/planning/structural_plan.hpp"

namespace tess::Plan {

// Behind the section at that place: halfway to the next one, or with `copy` like the one
// before. Answers the new section's place; −1 when there are as many as a design can hold.
int insert_section(Array sections, int after, bool copy);

// The host with these sections as its whole surface: work done on its mesh makes way.
EngineeringPlan stage_sections(const DesignContext& old, int host, const Array& sections);

}  // namespace tess::Plan
