#pragma once

// Sharp edges of painted steel, where paint is rubbed and light catches. Painted meshes need no
// pictures of their own, so their other channels have room for it.

#include "engine/render/mesh_surface.hpp"

namespace tess {

// Of triangles without an index: every corner learns how far it is from the three sides of its
// triangle (1 − m, in uv and uv2.x), and in its tangent the mean normal of all that meets there.
// Sides that are short or hardly bent are far away.
void mark_edges(MeshSurface& surface);

}  // namespace tess
