#pragma once

// A hit in words.

#include <string>

#include "vehicle/simulation/vehicle.hpp"

namespace tess {

std::string_view hit_outcome(const CombatResult& result);  // what became of the round

// Who and what can do nothing any more since this hit; empty when that is nobody and nothing.
std::string hit_losses(const CombatResult& result);

// All that is known of it; not `expanded`, only what matters. Places are those of a captured
// hit, see DamageView.
std::string hit_report(const Vehicle& target, const CombatResult& hit, bool expanded);

}  // namespace tess
