#pragma once

// What a round looks like where it strikes. `parent` is where the effects live; see
// effects/effects.hpp for what they are made of.

#include "ballistics/projectile.hpp"
#include "effects/impact_marks.hpp"

namespace tess {

namespace Surfaces {

// How large a contact is to eyes and ears: 0.072 … 2.2; a 75 mm round at full speed has 1.1.
double strength(const Round& round, double speed);
// How much of it is an explosion; 0: none. `report` is the vehicle's, when it struck one.
double charge(const Round& round, const Impact* report = nullptr, bool detonated = false);

}  // namespace Surfaces

namespace Effects {

// On scenery, or in the air. Answers the size of the mark to leave, m; 0: none.
double scene_impact(Node& parent, const ImpactEvent& event);
ImpactMarks::Impact mark_of(const ImpactEvent& event);

// On a vehicle, by its report.
void impact(Node& parent, const Vec3& point, const Vec3& normal, const Impact& report, const Round& round,
            double speed = 0);
// One tile of reactive armour that went off.
void reactive(Node& parent, const TileBurst& tile);

void shell_detonation(Node& parent, const Vec3& point, const Vec3& axis, double charge, double weight);

}  // namespace Effects
}  // namespace tess
