#pragma once

// Machine guns, their mounts and the carrier that holds one on a cupola.

#include "engine/core/value.hpp"
#include "vehicle/model/common/machined.hpp"
#include "vehicle/model/guns/weapon_lane.hpp"

namespace tess::MachineGunArt {

// Where everything is, without building anything: for a battle without pictures too.
LaneLayout layout(const Dict& gun);

// The barrel hangs on `outer`, receiver and ammunition box on `inner`, the pedestal on `mount`.
// A gun on a cupola stands in its carrier instead and has no mount of its own.
struct Place {
  Node& mount;
  Node& outer;
  Node& inner;
  bool cupola = false;
};
Lane build(const Dict& gun, const Place& place, int rounds, const Metals& metals);

// From the cupola at `anchor`, in the mount's frame, to the gun that turns with `yaw`. Answers
// the race that it turns on.
MeshNode& cupola_bracket(const Dict& gun, Node& mount, Node3D& yaw, const Vec3& anchor, const Metals& metals);

}  // namespace tess::MachineGunArt
