#pragma once

// What the damage model needs of the vehicle that it works on. It never changes the
// vehicle itself: it says what was struck, and the vehicle bears the consequences.

#include "engine/core/random.hpp"
#include "vehicle/damage/combat_result.hpp"

namespace tess {

struct HitZone;

class Victim {
 public:
  virtual ~Victim() = default;

  virtual double part_health(const PartKey& key) const = 0;         // 0 … 1
  virtual bool damage_zone_present(const HitZone& zone) const = 0;  // still there, still occupied
  // `loss` is a share of the full health; `heat` decides over fires.
  virtual void damage_part(const HitZone& zone, double loss, Harm source, const Vec3& point,
                           CombatResult& result, double heat = 0) = 0;
  virtual void shock_crew(const HitZone& zone, double pressure, CombatResult& result) = 0;
  virtual Random& damage_rng() = 0;
};

}  // namespace tess
