#pragma once

#include "vehicle/design/context.hpp"
#include "vehicle/design/issue.hpp"

namespace tess::Design {

// The part of an inspection that looks at wheels and tracks.
void check_running_gear(const DesignContext& context, Issues& issues);

// m, of what the tracks stand beside: of the whole hull where they reach above its step.
double hull_width_at_tracks(const DesignContext& context);

}  // namespace tess::Design
