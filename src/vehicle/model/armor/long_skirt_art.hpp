#pragma once

// The hangers, rails and ribs on the outside of long skirts.

#include "engine/render/mesh_surface.hpp"
#include "vehicle/outside/long_skirt.hpp"

namespace tess::LongSkirtArt {

MeshSurface fittings(const Dict& plate);  // in plate space

}  // namespace tess::LongSkirtArt
