#pragma once

#include <string>

#include "engine/scene/node3d.hpp"

namespace tess {

// What lies under a place on the screen, or is selected: a piece of the hull's or a turret's
// armour, an entry of the design's `armor`, or any other part.
struct ScenePick {
  enum class Kind { NOTHING, HULL, TURRET, ADD_ON, PART };
  Kind kind = Kind::NOTHING;

  // ---- Armour
  int turret = 0;  // id, of TURRET
  int face = -1;   // of the structure; of ADD_ON its place in `armor`
  int panel = -1;  // of the structure; −1 for none

  // ---- PART
  std::string collection;  // "modules", "accessories", "optics", "hatches", "guns", "wheels",
                           // "fixed_wheels" or "road_wheels"
  int index = -1;          // its place there; the slot of a fixed wheel, the axle of a road wheel
  int side = -1;           // of wheels: 0 left, 1 right
  int role = -1;           // of fixed wheels, see TrackWheels::Role

  // ---- Where it was hit: vehicle space. None for what was not picked by a ray.
  Vec3 point{0.0}, normal{0.0};
  double distance = INF;  // m from the eye
  Handle<Node3D> node;    // of a PART

  explicit operator bool() const { return kind != Kind::NOTHING; }
  bool structure() const { return kind == Kind::HULL || kind == Kind::TURRET; }
};

}  // namespace tess
