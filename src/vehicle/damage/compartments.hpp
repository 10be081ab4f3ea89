#pragma once

// The stretches of a ray that lie inside each host's armour.

#include <map>
#include <vector>

#include "vehicle/damage/damage_model.hpp"

namespace tess {

struct DamageModel::Compartments {
  std::map<int, std::vector<Span>> spans;

  int host_at(double distance) const;                      // a turret before the hull; −1 outside
  Span clip(const HitZone& zone, const Span& span) const;  // to the rooms that the zone belongs to
};

}  // namespace tess
