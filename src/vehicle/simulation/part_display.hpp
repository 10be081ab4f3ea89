#pragma once

// How the damage of one part is seen on its vehicle: a broken track, a burnt box, a torn liner.

#include <optional>

#include "vehicle/simulation/condition.hpp"
#include "vehicle/simulation/electrical.hpp"

namespace tess {

class ArmorShell;
class VehicleModel;

// `point`: where it was hit, in the world; none when it was repaired. Panels and the parts of
// wheels on tyres are shown by their owners, who have more to do about them.
void show_part_damage(VehicleModel& model, ArmorShell& armor, Electrical& electrics,
                      const Condition& condition, const PartKey& key, const std::optional<Vec3>& point);

}  // namespace tess
