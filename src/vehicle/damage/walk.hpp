#pragma once

// One round on its way through a vehicle.

#include <set>

#include "vehicle/damage/damage_model.hpp"

namespace tess {

struct DamageModel::Walk {
  Victim& vehicle;
  const Round& round;
  Arms::TerminalFamily family;
  const Arms::ImpactTraits& traits;
  Vec3 direction;
  double speed;
  CombatResult& result;
  Impact& impact;

  void add_to_path(const Vec3& point) {
    impact.end = point;
    if (impact.path.empty() || distance(impact.path.back(), point) >= 0.002) impact.path.push_back(point);
  }
};

struct DamageModel::Candidate {
  const HitZone* zone;
  Transform inside;  // from the world into its space
  Vec3 center;       // in the world
  double gap;        // m² to its box
};

// Thrown from one place around an axis.
struct DamageModel::Fragments {
  EffectKind kind{};
  Vec3 point{0.0}, axis{0.0};
  int host = -1;
  Arms::ImpactTraits::Spall spall;  // a negative spread: to all sides
  double power = 1, heat = 0;
  Harm source{};
  int checks = 0;  // aimed ones at most
  double density = 1;
};

inline constexpr int MOST_QUERIES = 18;          // through armour, for all effects of one round
inline constexpr double BEFORE_SURFACE = 0.028;  // m: where a shell goes off that something stops

}  // namespace tess
