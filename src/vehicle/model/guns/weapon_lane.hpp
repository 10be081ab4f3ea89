#pragma once

// Where a weapon fires from, and the parts of it that move with every shot.

#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/render/drawable.hpp"

namespace tess {

// Numbers alone, for a battle without pictures too. Frames as in the whole model: x right, y
// up, the bore along −z.
struct Muzzle {
  Vec3 point{0.0};      // where rounds start, ahead of the barrel's node, which recoils
  Vec3 bore_exit{0.0};  // from there
  struct GasPort {
    Vec3 offset{0.0}, direction{0.0};  // from `point`; unit length, the way the gas goes
  };
  std::vector<GasPort> gas_ports;  // none without a muzzle brake
};

// One barrel of an automatic weapon, in the gun's frame while it rests.
struct LaneLayout {
  double x = 0;   // of the barrel's node
  Muzzle muzzle;  // in the barrel's frame
  Vec3 receiver{0.0}, size{0.0};
  Vec3 eject{0.0};         // in the receiver's frame; casings fly to that side
  Vec3 bolt{0.0};          // in the receiver's frame, closed …
  double bolt_travel = 0;  // … and how far it goes back, m
  Transform feed;          // the foot of the ammunition box
  Box feed_bounds;         // in the feed's frame
};

struct Lane {
  LaneLayout layout;
  Handle<Node3D> slide, muzzle, breech, feed, eject;
  Handle<MeshNode> bolt;
  // Rounds that are seen in the feed. As it runs empty, the last of them are hidden first.
  std::vector<Handle<MeshNode>> displayed;
};

// The marker at a muzzle; it recoils with the barrel and fires along its own −z.
Node3D& add_muzzle(Node& barrel, const Muzzle& muzzle);

}  // namespace tess
