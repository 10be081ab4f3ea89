#pragma once

// Sheets over tracks that no long skirt covers. They follow the belt round both ends, pass below
// the hull where it reaches over the track, and are too thin to matter to rounds.

#include "engine/render/mesh_surface.hpp"
#include "vehicle/design/context.hpp"

namespace tess::MudguardArt {

// In hull space, with a light of their own as beads of welds have it; and what they are from some metres.
void add(MeshSurface& sheets, MeshSurface& far, const DesignContext& context);

}  // namespace tess::MudguardArt
