// How a round meets armour.

#include <algorithm>
#include <cmath>

#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/arms.hpp"

namespace tess::Arms {

TerminalFamily terminal_family(RoundKind kind) {
  switch (kind) {
    case RoundKind::APFSDS:
      return TerminalFamily::DART;
    case RoundKind::APHE:
      return TerminalFamily::FUSED;
    case RoundKind::HEAT:
      return TerminalFamily::JET;
    case RoundKind::HESH:
      return TerminalFamily::SCAB;
    case RoundKind::HE:
      return TerminalFamily::BURST;
    case RoundKind::SMOKE:
      return TerminalFamily::SMOKE;
    default:
      return TerminalFamily::PROJECTILE;
  }
}

bool kinetic(RoundKind kind) {
  const TerminalFamily family = terminal_family(kind);
  return family == TerminalFamily::PROJECTILE || family == TerminalFamily::DART ||
         family == TerminalFamily::FUSED;
}

double impact_budget(const Round& round, double speed) {
  if (!kinetic(round.kind)) return round.pen;
  // A round may arrive faster than it left: its carrier moves, or it falls.
  const double retention = clamp(speed / round.speed, 0, 1.12);
  return round.pen * std::pow(retention, round.kind == RoundKind::APFSDS ? 1.57 : 1.22);
}

namespace {

// mm that a plate offers to a round which overmatches it so much, 0 … 1.
double plate_mm(const ArmorLayer& layer, double normalization, double incidence, double overmatch) {
  const double turned = clamp(incidence + (1 - incidence) * normalization, 0.06, 1);
  const double cosine = lerp(turned, 1, 0.65 * overmatch);
  const double seam = layer.edge ? Armor::JOINT_EDGE[layer.joint] : 1;
  return layer.thickness * Armor::PROTECTION[layer.material] * seam / cosine;
}

double layered_mm(const ArmorLayer& layer, RoundKind kind) {
  const double rating = kinetic(kind)             ? layer.rating.x
                        : kind == RoundKind::HEAT ? layer.rating.y
                                                  : layer.rating.z;
  return *layer.path_mm * rating;
}

}  // namespace

StepResult armor_step(const Round& round, const ArmorLayer& layer, double cosine, double available,
                      double roll) {
  const RoundKind kind = round.kind;
  const ImpactTraits& traits = impact_traits(kind);
  const double incidence = clamp(std::abs(cosine), 0, 1), obliquity = 1 - incidence;
  // From 1.5 times the plate's thickness a calibre begins to ignore its slope.
  const double overmatch =
      kinetic(kind) ? smoothstep(1.5, 4.3, round.caliber / std::max(layer.thickness, 1.0)) : 0;

  StepResult result;
  result.effective =
      layer.path_mm ? layered_mm(layer, kind) : plate_mm(layer, traits.normalization, incidence, overmatch);
  if (kind == RoundKind::APFSDS) result.effective *= lerp(1.02, 0.78, smoothstep(0.2, 0.84, obliquity));
  if (kind == RoundKind::HEAT) result.effective *= 1 + 0.23 * obliquity * obliquity;
  if (kind == RoundKind::HESH || kind == RoundKind::SMOKE) return result;

  const double chance = smoothstep(traits.bounce.x, traits.bounce.y, obliquity) * (1 - overmatch);
  result.ricochet = kinetic(kind) && roll < chance;
  const bool jet_fails = kind == RoundKind::HEAT && roll < chance;
  result.penetrated = !result.ricochet && !jet_fails && available >= result.effective;
  if (result.penetrated) result.remaining = available - result.effective;
  return result;
}

ImpactResult impact(const Round& round, double plate_mm, double cosine, double speed, double roll,
                    double carry) {
  const double budget = impact_budget(round, speed) * carry;
  ImpactResult result{armor_step(round, {.thickness = plate_mm}, cosine, budget, roll)};
  result.penetration = budget;
  result.pass_through = result.penetrated && kinetic(round.kind);
  if (result.penetrated) {
    result.damage = round.damage * lerp(0.88, 1.45, clamp(result.remaining / std::max(1.0, budget), 0, 1));
  } else if (round.kind == RoundKind::HE) {
    result.damage = round.damage * clamp(1 - plate_mm / 195, 0.15, 0.84);
  }
  return result;
}

double travel_time(double distance, double speed, double drag) {
  return -std::log(std::max(0.04, 1 - distance * drag / std::max(1.0, speed))) / drag;
}

}  // namespace tess::Arms
