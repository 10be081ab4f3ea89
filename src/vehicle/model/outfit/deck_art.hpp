#pragma once

// What covers an engine: grilles, access plates with their bolts, filler caps; and the eyes that
// the hull is lifted by. All of it is too flat to matter to rounds and to what stands on it.

#include "engine/render/mesh_surface.hpp"
#include "vehicle/design/context.hpp"

namespace tess::DeckArt {

// In hull space; empty where there is no room.
struct Deck {
  MeshSurface plates;
  MeshSurface thin;         // slats and joints with a light of their own
  MeshSurface simple, far;  // what they are from some metres and from many
};
Deck build(const DesignContext& context);

}  // namespace tess::DeckArt
