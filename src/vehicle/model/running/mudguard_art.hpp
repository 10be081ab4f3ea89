#pragma once

// Sheets over tracks that no long skirt covers. They follow the belt round both ends, pass below
// the hull where it reaches over the track, and are too thin to matter to rounds.

#include "engine/render/mesh_surface.hpp"
#include "vehicle/design/context.hpp"

namespace tess::MudguardArt {

void add(MeshSurface& surface, const DesignContext& context);  // positions and normals, hull space

}  // namespace tess::MudguardArt
