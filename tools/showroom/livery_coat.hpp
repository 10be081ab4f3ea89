#pragma once

#include "engine/render/image.hpp"
#include "vehicle/design/livery_catalog.hpp"

namespace tess {

// A tile of a livery: its colours through the pattern's mask, with some of the dust of
// normal service. Null is the vehicle's own paint. Empty when a mask can't be read.
Image livery_coat(const LiveryCatalog::Preset* livery);

}  // namespace tess
