#pragma once

// One damageable part, or a section of it, as a box that moves with the vehicle.

#include <optional>
#include <string>

#include "engine/core/geometry.hpp"
#include "engine/scene/node3d.hpp"
#include "vehicle/body/part_key.hpp"

namespace tess {

struct HitZone {
  PartKey key;
  std::string kind;       // the module's kind or the part's: "engine", "barrel", "optics" …
  std::string label;      // as players read it
  Handle<Node3D> anchor;  // gone once the part has left the vehicle
  Box bounds;             // in the anchor's space
  int host = -1;          // inside the hull (0) or a turret; −1: out in the open
  int carrier = -1;       // out in the open: the host that carries it
  bool ring = false;      // it stands in the turret ring and belongs to the hull's room too
  bool crew = false;

  double cover = 0;       // mm of penetration that crossing 0.43 m of it costs
  double durability = 1;  // divides every loss
  double screening = 0;   // share of a fragment's energy that it stops
};

}  // namespace tess
