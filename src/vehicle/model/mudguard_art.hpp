#pragma once

// Sheets over the tracks, wherever neither the hull nor a long skirt covers them. They follow the
// belt round both ends, and are too thin to matter to rounds.

#include "engine/render/mesh_surface.hpp"
#include "vehicle/design/context.hpp"

namespace tess::MudguardArt {

void add(MeshSurface& surface, const DesignContext& context);  // positions and normals, hull space

}  // namespace tess::MudguardArt
