#pragma once

// Plain models of what closed armour hides, for battles. Each is built under a node
// that stands at the module's pose; `size` is the module's.

#include "engine/scene/node.hpp"
#include "vehicle/design/record.hpp"

namespace tess::BattleInteriorArt {

void power(Node& parent, const Dict& part, const Vec3& size);     // engine, gearbox, radiator or tank
void actuator(Node& parent, const Dict& part, const Vec3& size);  // a gun's drive or stabiliser

}  // namespace tess::BattleInteriorArt
