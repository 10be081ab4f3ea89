#pragma once

// The armour panels of a host once every opening is cut: gun ports, vision
// ports, turret rings, then hatches.

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/equipment/hatch_layout.hpp"

namespace tess {

struct OpenedArmor {
  ArmorPanels panels;        // host space
  Hatch::Fittings fittings;  // the hatches whose opening could be cut
};
// Remembered. The inner skin gives the cabin's walls.
Shared<OpenedArmor> opened_armor(const DesignContext& context, int host, ArmorSide side = ArmorSide::OUTER);

}  // namespace tess
