#pragma once

// What stands on a panel of add-on armour falls with it.

#include "vehicle/model/armor/external_armor.hpp"
#include "vehicle/model/outfit/accessories.hpp"

namespace tess {

// Hangs stowage that nothing else carries on the panels below it.
void load_panels(const ModelParts& parts, const Accessories& accessories, ExternalArmor& panels);

}  // namespace tess
