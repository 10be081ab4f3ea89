#pragma once

#include "engine/core/geometry.hpp"
#include "engine/render/material.hpp"

namespace tess {

// Fills a part of what is being drawn into by a screen effect. Pixels count from
// its top left; the tint's alpha fades the whole. Blending and clipping as usual.
void fill(const Rect& pixels, const Material& effect, const Color& tint = {1, 1, 1});

// Has the driver build what that takes, while nobody waits for it.
void prepare_fill(const Material& effect);

}  // namespace tess
