#pragma once

// The skin of a hull or turret as it stood, or as it will stand.

#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Plan {

struct HostSurface {
  Dict structure;
  ArmorSolids shells;
  Transform pose;  // host space → vehicle space
  Shared<MountFrames> frames;

  HostSurface(const DesignContext& context, int host)
      : structure(context.structure(host)),
        shells(Hull::solids(context, host)),
        pose(WeaponLayout::host_pose(context, host)),
        frames(Plate::frames(context, true)) {}
};

// Seats a part on a frame, turned to it as it was to its old one.
void reseat(Dict part, const MountSpot& spot, bool accessory);

}  // namespace tess::Plan
