#pragma once

// What carries a crew seat: a post on the floor, or an arm from the ring of the turret that it
// turns with, and a rest for boots that don't reach the floor.

#include "engine/render/mesh.hpp"
#include "vehicle/design/context.hpp"

namespace tess::SeatMount {

// In the seat's own frame; null for who stands. Remembered by the module's index.
MeshRef mesh(const DesignContext& context, int module, const Dict& seat);

}  // namespace tess::SeatMount
