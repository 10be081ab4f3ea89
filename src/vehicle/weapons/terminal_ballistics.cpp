// How a round meets armour.

#include <algorithm>
#include <cmath>

#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess::Arms {

// Works out what a round does to a single plate. The round's kind is looked up in its row of
// traits, and the family found there selects the rules. impact_budget turns arrival speed into
// millimetres of penetration, armor_step spends them on one layer, and impact joins both and adds
// damage. The roll for ricochets comes from the caller, so equal arguments give equal results.
TerminalFamily terminal_family(RoundKind kind) {
  return round_traits(kind).family;
}

// Fused rounds belong here too: they bounce and lose penetration with speed as solid shot does.
bool kinetic(RoundKind kind) {
  const TerminalFamily family = terminal_family(kind);
  return family == TerminalFamily::PROJECTILE || family == TerminalFamily::DART ||
         family == TerminalFamily::FUSED;
}

double impact_budget(const Round& round, double speed) {
  if (!kinetic(round.kind)) return round.pen;
  // A round may arrive faster than it left: its carrier moves, or it falls.
  const double retention = clamp(speed / round.speed, 0, 1.12);
  // At half the muzzle speed a dart keeps 0.5^1.57, about 0.34 of its penetration, and other
  // kinetic rounds 0.5^1.22, about 0.43.
  return round.pen * std::pow(retention, terminal_family(round.kind) == TerminalFamily::DART ? 1.57 : 1.22);
}

namespace {

// mm that a plate offers to a round which overmatches it so much, 0 … 1.
double plate_mm(const ArmorLayer& layer, double normalization, double incidence, double overmatch) {
  // A cosine of 0.5 with a normalization of 0.2 becomes 0.6, and full overmatch lifts that to
  // 0.86. The floor of 0.06 keeps the division finite at grazing hits.
  const double turned = clamp(incidence + (1 - incidence) * normalization, 0.06, 1);
  const double cosine = lerp(turned, 1, 0.65 * overmatch);
  const double seam = layer.edge ? Armor::JOINT_EDGE[layer.joint] : 1;
  return layer.thickness * Armor::PROTECTION[layer.material] * seam / cosine;
}

// No cosine enters here, as path_mm is already the way through the layer. It must be set before
// the call.
double layered_mm(const ArmorLayer& layer, RoundKind kind) {
  const double rating = kinetic(kind)                                  ? layer.rating.x
                        : terminal_family(kind) == TerminalFamily::JET ? layer.rating.y
                                                                       : layer.rating.z;
  return *layer.path_mm * rating;
}

}  // namespace

StepResult armor_step(const Round& round, const ArmorLayer& layer, double cosine, double available,
                      double roll) {
  const RoundKind kind = round.kind;
  const TerminalFamily family = terminal_family(kind);
  const ImpactTraits& traits = impact_traits(kind);
  const double incidence = clamp(std::abs(cosine), 0, 1), obliquity = 1 - incidence;
  // From 1.5 times the plate's thickness a calibre begins to ignore its slope.
  const double overmatch =
      kinetic(kind) ? smoothstep(1.5, 4.3, round.caliber / std::max(layer.thickness, 1.0)) : 0;

  StepResult result;
  result.effective =
      layer.path_mm ? layered_mm(layer, kind) : plate_mm(layer, traits.normalization, incidence, overmatch);
  if (family == TerminalFamily::DART) result.effective *= lerp(1.02, 0.78, smoothstep(0.2, 0.84, obliquity));
  if (family == TerminalFamily::JET) result.effective *= 1 + 0.23 * obliquity * obliquity;
  // These two get the effective thickness alone; ricochet and penetration are not decided for
  // them.
  if (family == TerminalFamily::SCAB || family == TerminalFamily::SMOKE) return result;

  // Full overmatch brings the chance to zero, however steep the plate.
  const double chance = smoothstep(traits.bounce.x, traits.bounce.y, obliquity) * (1 - overmatch);
  result.ricochet = kinetic(kind) && roll < chance;
  const bool jet_fails = family == TerminalFamily::JET && roll < chance;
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
  // With half the budget left the factor is 0.88 + 0.57 · 0.5 = 1.165. A burst that fails to
  // penetrate still harms: behind 39 mm it keeps 0.8 of its damage.
  if (result.penetrated)
    result.damage = round.damage * lerp(0.88, 1.45, clamp(result.remaining / std::max(1.0, budget), 0, 1));
  else if (terminal_family(round.kind) == TerminalFamily::BURST)
    result.damage = round.damage * clamp(1 - plate_mm / 195, 0.15, 0.84);
  return result;
}

// Solves the distance flown under exponential slowing for time, so drag must not be zero. 1000 m
// at 1000 m/s and a drag of 0.1 take 1.05 s. The floor of 0.04 caps the time for distances the
// round would not reach.
double travel_time(double distance, double speed, double drag) {
  return -std::log(std::max(0.04, 1 - distance * drag / std::max(1.0, speed))) / drag;
}

}  // namespace tess::Arms
