#pragma once

// How an add-on plate looks.

#include "engine/render/drawable.hpp"
#include "vehicle/outside/external.hpp"

namespace tess::ExternalArt {

struct Visual {
  MeshNode& mesh;  // "Outer panel"
  Node3D& pivot;   // "Suspended panel": it swings about this one
};

// Adds the plate and its brackets to `root`, which stands where the plate does. Without
// its carrier's paint it is bare steel.
Visual build(Node3D& root, const Dict& plate, const External::Layout& layout,
             std::span<const External::Brace> braces, const MaterialRef& owner_paint = {});

}  // namespace tess::ExternalArt
