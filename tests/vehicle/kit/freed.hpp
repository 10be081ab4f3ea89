#pragma once

#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {

// The same vehicle with its hull and turrets as meshes.
inline Dict freed(const Dict& design) {
  const Dict free = design.copy();
  for (const int host : DesignContext(design).hosts()) {
    Dict structure = DesignContext(free).structure(host);
    const Free::Mesh mesh = Free::from_legacy(Hull::panel_pieces(Hull::solids(design, host)), structure);
    structure.set("engineering", Dict{{"mesh", Free::record(mesh)}});
  }
  return free;
}

}  // namespace tess
