#pragma once

// What the workshop proposes when the player adds a module: a place where it fits, if there is one.

#include "vehicle/modules/modules.hpp"

namespace tess::Plan {

// Adds it to the design. Its place in `modules`; −1 when the vehicle takes none. Without any room it stands
// where it would rather be, and place_problem() says what is in the way.
int add_module(Dict design, const Design::ModuleRequest& wish);

// A rack for a gun that has some already: beside it, else in the hull. −1 without room for one.
int add_spare_rack(Dict design, int gun);

// A new member of the crew on his seat. Who serves a gun sits with the first that has nobody for his work, in
// its turret's ring; where a floor is in the way, as in a fixed casemate, on it, or below within reach.
Dict crew_member(const Dict& design, ModuleKind kind);

// How well a member of the crew does there what he is there for, 0 … 1; gunners and loaders at the gun that
// they serve best.
double crew_efficiency(const DesignContext& context, int module);

// What the player should know of a place before he agrees to it; empty when it is good.
std::string place_problem(const DesignContext& context, int module);

}  // namespace tess::Plan
