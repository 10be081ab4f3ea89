#pragma once

#include "vehicle/design/context.hpp"
#include "vehicle/design/issue.hpp"

namespace tess::Design {

// The part of an inspection that looks at wheels and tracks.
void check_running_gear(const DesignContext& context, Issues& issues);

}  // namespace tess::Design
