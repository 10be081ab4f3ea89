#pragma once

// The structure's armour as it is drawn: outer skins, the thickness that openings show,
// and the weld seams between plates.

#include <span>

#include "engine/render/mesh_surface.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::ShellArt {

// `inside`: the cabin's walls, whose normals already point inward. `open_shell`: the structure's
// record when its thickness can be seen, else an empty one: then edges have no rims.
MeshSurface panels(std::span<const ArmorPanel> panels, bool inside, const Dict& open_shell);
// What is seen of an open shell from inside.
MeshSurface lining(std::span<const ArmorPanel> panels, const Dict& open_shell);

// Weld beads along the edges of flat plates; nothing without any.
MeshSurface seams(std::span<const ArmorPanel> panels);

}  // namespace tess::ShellArt
