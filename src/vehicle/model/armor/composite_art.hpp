#pragma once

// How composite modules look, from outside and cut open.

#include "engine/render/mesh.hpp"
#include "vehicle/outside/composite.hpp"

namespace tess::CompositeArt {

enum class View { CASING, CUT_ACROSS, CUT_ALONG, LAYERS };  // the cuts run through x = 0 and y = 0

// Coloured by material but for the casing; in module space. Null when nothing is left.
MeshRef mesh(std::span<const Composite::Run> solids, View view = View::CASING);

}  // namespace tess::CompositeArt
