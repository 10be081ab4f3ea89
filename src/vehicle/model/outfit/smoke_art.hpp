#pragma once

// How smoke launchers and their grenades look.

#include <vector>

#include "engine/render/drawable.hpp"
#include "vehicle/outside/smoke.hpp"

namespace tess::SmokeArt {

struct LauncherModel {
  struct Tube {
    Handle<Node3D> axis;
    Handle<Node3D> muzzle;   // fires along its −z, see flight()
    Handle<MeshNode> round;  // seen while the tube is loaded
    bool loaded = true;
    Box bounds;  // in the axis' space
  };
  std::vector<Tube> tubes;
  Box bounds;  // of the bracket
};

// `up` is the vehicle's, in the launcher's frame.
LauncherModel build(Node3D& root, const Dict& launcher, const Vec3& up, const MaterialRef& steel,
                    const MaterialRef& dark);
MeshRef canister_mesh();

}  // namespace tess::SmokeArt
