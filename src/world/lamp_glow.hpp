#pragma once

// What one sees of a lamp when one looks at it in the dark: a glow that stays a point of
// light however far away it is.

#include "engine/render/mesh.hpp"

namespace tess::LampGlow {

// `radius` in m. One that shines `ahead`, along −z, is only seen from there.
MeshRef make(const Color& light, double radius, bool ahead = false);

}  // namespace tess::LampGlow
