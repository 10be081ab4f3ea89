#pragma once

// What a straight line through a vehicle's armour meets, layer by layer.

#include <optional>
#include <string>
#include <vector>

#include "vehicle/body/part_key.hpp"
#include "vehicle/weapons/arms.hpp"

namespace tess {

// One crossing. `thickness` is what wear has left; layered armour has `path_mm` and `rating`.
struct PathLayer : Arms::ArmorLayer {
  double distance = 0;                       // m along the line
  Vec3 point{0.0};                           // in the world
  Vec3 normal{0.0};                          // there, always against the line
  Vec3 surface_normal{0.0};                  // outward, also where the line leaves
  Vec3 local_point{0.0}, local_normal{0.0};  // in the space of what carries the face

  int surface = -1;  // its number among the vehicle's armour surfaces
  int host = 0;      // 0 the hull, else a turret's id
  std::string label;
  std::string armor_key;  // what wear remembers it by

  bool structure = false;  // of the hull's or turret's shell
  bool entering = true;    // only a shell is also met from behind
  bool opening = false;    // a shell's face without armour: removed, cut out, worn through
  bool long_skirt = false;

  double original_thickness = 0;   // mm
  double fraction = 1;             // of it that is left
  double exit_distance = 0;        // layered armour: where the line leaves it
  double durability = 0;           // of a composite module's material
  int optic = -1;                  // the observation device that it belongs to
  std::optional<PartKey> fitting;  // the damageable part that it belongs to
  std::optional<PartKey> tile;     // a reactive tile: it has no thickness of its own
};

}  // namespace tess
