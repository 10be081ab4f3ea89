#pragma once

// Assisted placing: where a part does not fit, a place nearby where it does.

#include <span>

#include "vehicle/crew/staffing.hpp"
#include "vehicle/modules/modules.hpp"
#include "workshop/planning/structural_plan.hpp"

namespace tess::Plan {

// A hatch as the player tried to place it. `index` is the hatch that moves or is copied.
EngineeringPlan hatch_install(const Dict& design, const Dict& hatch, int index = -1, bool copy = false);

// A new one of that style, as near above somebody's head as there is room. Empty: there is none.
Dict hatch_for_crew(const Dict& design, std::string_view style);

struct OpticRequest {
  int kind = 0;
  int host = 0, face = 0;  // of the frame that was pointed at
  Vec3 at{0.0};            // vehicle space
  int replacing = -1;      // the device that makes way
};
EngineeringPlan optic_install(const Dict& design, const OpticRequest& request);

// A new device as near to a place in vehicle space as it can stand under the open sky, clear of what
// is taken. Empty: there is no such place.
Dict free_device(const DesignContext& context, int kind, int host, const Vec3& near,
                 std::span<const Box> taken);
// One for a member of the crew, by his place in `modules`; empty when none is in his reach.
Dict device_for(const DesignContext& context, int member, Duty role);

// For an engine that does not fit, by its place in `modules`.
EngineeringPlan relocate_engine(const Dict& design, int engine);
EngineeringPlan raise_engine(const Dict& design, int engine);  // lifts the roof above it

}  // namespace tess::Plan
