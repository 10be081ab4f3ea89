#pragma once

// The outer armour panels of a host once every opening is cut: gun ports, vision
// ports, turret rings, then hatches.

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/weapons/hatch.hpp"

namespace tess {

struct OpenedArmor {
  ArmorPanels panels;        // host space
  Hatch::Fittings fittings;  // the hatches whose opening could be cut
};
// Remembered. Rings are always cut into free structures. For plate-built hosts they
// are asked for when the vehicle is drawn; its weight counts the roof as whole.
Shared<OpenedArmor> opened_armor(const DesignContext& context, int host, bool rings = false);

}  // namespace tess
