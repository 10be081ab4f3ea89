#pragma once

#include "engine/render/mesh.hpp"

namespace tess {

// A car after a tank has driven over it: flat, bent and spread, in the same paint.
MeshRef crumpled(const Mesh& car);

}  // namespace tess
