#pragma once

#include "vehicle/compiler/blueprint.hpp"

namespace tess::Design {

// What leaves a finished vehicle useless: nobody can drive it, or a gun has nothing to fire. Mere
// warnings, for it may be tried out all the same; whoever lets it out says these first.
Issues handicaps(const Blueprint& blueprint);

// Why a vehicle may not go into battle, and the page that helps; without text it may.
Issue unfit_for_battle(const Blueprint& blueprint);

}  // namespace tess::Design
