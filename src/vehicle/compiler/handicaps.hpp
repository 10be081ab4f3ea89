#pragma once

#include "vehicle/compiler/blueprint.hpp"

namespace tess::Design {

// What leaves a finished vehicle useless: nobody can drive it, or a gun has nothing to fire. Mere
// warnings, for it may be tried out all the same; whoever lets it out says these first.
Issues handicaps(const Blueprint& blueprint);

}  // namespace tess::Design
