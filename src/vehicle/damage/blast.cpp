// Reactive tiles, squash heads, and what goes off.

#include "vehicle/body/armor_shell.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/damage/walk.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {

using Arms::TerminalFamily;

namespace {

// ---- Reactive tiles

constexpr double CASING_KILLS = 0.018;  // health of a tile for each point of damage that doesn't set it off
// Mixed by the severity in strike_backing().
constexpr double THIN_HOLE = 30, WIDE_HOLE = 96;  // mm that a tile tears into thin armour behind it

// ---- Squash heads

constexpr double SQUASHES = 0.012;  // health of a part for each point of damage
constexpr double SQUASHES_OPTIC = 0.32, SQUASHES_FITTING = 0.22;
// About 67° off the normal.
constexpr double STEEPEST = 0.39;  // cosine; flatter hits scab nothing
constexpr double SCABS = 1.48;     // times its penetration: armour whose back comes off

// ---- Explosions, by a power that is 1 for 75 mm

constexpr double USUAL_CALIBER = 75;  // mm
constexpr double LEAST_POWER = 0.32, MOST_POWER = 1.65;
constexpr double JET_BLAST = 0.58;              // of a high-explosive shell's force, outside
constexpr double PRESSURE_REACH = 0.92;         // of the splinters'
constexpr double CLOSED = 0.78, VENTED = 0.53;  // pressure in a closed room, and where it gets out
constexpr double UNFELT = 0.035;                // health
// Shielded ones count too, see press().
constexpr int MOST_PRESSED = 6;                 // parts and people by one blast

}  // namespace

// ---- Reactive armour

bool DamageModel::strike_tile(Walk& walk, const PathLayer& layer) {
  // A tile that is gone or no longer ready does nothing to the round, and no layer is recorded.
  const ReactiveTile* tile = armor_.tile(*layer.tile);
  const HitZone* zone = fitting_zone(*layer.tile);
  if (!tile || !zone || tile->stage != ReactiveTile::Stage::READY) return false;
  Impact& impact = walk.impact;
  const double casing = ERA::MODELS[tile->model].casing;
  const double facing = clamp(-dot(walk.direction, layer.surface_normal), 0, 1);
  const double reduction = ERA::reduction(tile->model, walk.round.kind, impact.remaining, facing);
  // With 400 mm left, a reduction of 0.5 and a casing of 10 mm, 190 mm go on.
  double after = std::max(0.0, impact.remaining * (1 - reduction) - casing);
  // A copy, so that the texts and strike_backing() see the tile as it was before damage_part()
  // changes it.
  const ReactiveTile met = *tile;
  // Any reduction at all means that the tile went off and is used up; without one the round only
  // wears its casing.
  if (reduction > 0) {
    walk.vehicle.damage_part(*zone, 1, Harm::TILE_SET_OFF, layer.point, walk.result);
    impact.era_bursts.push_back({layer.point, layer.surface_normal, met.model, met.skin});
    walk.result.events.push_back(met.label + " 已触发，消耗本块");
    strike_backing(walk, met, layer.point);
  } else {
    // 20 points of damage take 0.36 of the tile's health. The limits let a weak hit still count
    // and keep one hit from taking all of it.
    walk.vehicle.damage_part(*zone, clamp(walk.round.damage * CASING_KILLS, 0.035, 0.83), Harm::TILE_CASING,
                             layer.point, walk.result);
    // Looked up again, because the damage just done may have changed its stage.
    if (armor_.tile(*layer.tile)->stage != ReactiveTile::Stage::READY)
      walk.result.events.push_back(met.label + " 已损坏");
  }
  // A squash head spends itself on the tile, whatever the tile took off.
  if (walk.family == TerminalFamily::SCAB) after = 0;
  LayerHit hit{layer};
  // Must be read before `remaining` is overwritten below.
  hit.incoming = impact.remaining;
  hit.reduction = reduction;
  hit.thickness = hit.original_thickness = casing;
  hit.step = {.penetrated = after > 1, .effective = casing, .remaining = after};
  hit.incidence_deg = degrees(std::acos(facing));
  impact.layers.push_back(std::move(hit));
  impact.remaining = after;
  // True when the round is spent; 1 mm or less counts as nothing, the same limit as for
  // `penetrated`.
  return after <= 1;
}

// Thin armour behind a tile suffers from it.
void DamageModel::strike_backing(Walk& walk, const ReactiveTile& tile, const Vec3& contact) {
  const std::optional<ArmorShell::Backing> backing = armor_.backing(tile, contact);
  if (!backing) return;
  // Structure has a thickness of its own; for a fitting the tile's data tells what it sits on.
  const double mm = backing->wall.structure ? backing->wall.original_thickness : tile.backing_mm;
  const double severity = ERA::backing_risk(tile.model, mm);
  if (severity <= 0) return;
  char text[64];
  std::snprintf(text, sizeof text, "爆反自损 · 承载装甲 %.1f mm", mm);
  walk.result.events.emplace_back(text);
  // At severity 0.5 the hole is 63 mm wide and the wear 0.5.
  armor_.mark(backing->wall, {.caliber = lerp(THIN_HOLE, WIDE_HOLE, severity),
                              .heading = backing->inward,
                              .penetrated = true,
                              .wear = 0.14 + 0.72 * severity});
  if (const HitZone* zone = backing->wall.fitting ? fitting_zone(*backing->wall.fitting) : nullptr)
    walk.vehicle.damage_part(*zone, 0.1 + 0.63 * severity, Harm::TILE_BACKLASH, contact, walk.result);
  // Splinters start behind the wall and fly inwards, with a reach, spread of force and power that
  // grow with the severity.
  throw_fragments(walk, {.kind = EffectKind::SPALL,
                         .point = backing->behind,
                         .axis = backing->inward,
                         .host = tile.host,
                         .spall = {lerp(0.37, 1.34, severity), 0.52, lerp(0.12, 1.02, severity)},
                         .power = severity,
                         .heat = 0.18,
                         .source = Harm::TILE_SPLINTERS,
                         .checks = 3});
}

// ---- Squash heads act on the first thing that they meet

void DamageModel::squash(Walk& walk, const PathLayer* layer, const PartCrossing* part) {
  Impact& impact = walk.impact;
  // At least one of the two must be set: without a layer the part is read, and without a part the
  // layer is.
  const Vec3 point = layer ? layer->point : part->point, normal = layer ? layer->normal : part->normal;
  if (part) {
    walk.vehicle.damage_part(*part->zone, clamp(walk.round.damage * SQUASHES, 0, 0.46), Harm::SQUASH_HEAD,
                             point, walk.result, 0.23);
  } else if (layer->tile) {
    // Its answer isn't needed, since the round ends below in any case.
    strike_tile(walk, *layer);
  } else {
    // Judged by the penetration that the round started with, not by what remains.
    const double incidence = clamp(-dot(walk.direction, normal), 0, 1), budget = impact.initial;
    LayerHit hit{*layer};
    hit.incoming = budget;
    hit.step = Arms::armor_step(walk.round, hit, -incidence, budget, 1);
    // Replaces whatever scar the step would leave, and must be set before mark() and the copy into
    // the layers.
    hit.scar = TerminalFamily::SCAB;
    hit.incidence_deg = degrees(std::acos(incidence));
    armor_.mark(hit, {.caliber = walk.round.caliber,
                      .heading = walk.direction,
                      .penetrated = hit.step.penetrated,
                      .ricochet = hit.step.ricochet,
                      .scar = hit.scar});
    impact.layers.push_back(hit);
    // An optic takes the damage instead of the fitting that holds it, not as well as it.
    if (const HitZone* optic = hit.optic >= 0 ? optical_zone(hit.optic) : nullptr)
      walk.vehicle.damage_part(*optic, SQUASHES_OPTIC, Harm::SQUASH_HEAD, point, walk.result, 0.17);
    else if (const HitZone* zone = hit.fitting ? fitting_zone(*hit.fitting) : nullptr)
      walk.vehicle.damage_part(*zone, SQUASHES_FITTING, Harm::SQUASH_HEAD, point, walk.result, 0.12);
    // Thickness weighted by what the material is worth as protection.
    const double wall = hit.thickness * Armor::PROTECTION[hit.material];
    // Only the hull's or a turret's own wall, met from outside, can scab. With a budget of 100 mm
    // it must be worth less than 148 mm.
    if (hit.structure && hit.entering && incidence > STEEPEST && wall < SCABS * budget) {
      // A wall worth 62 mm against a budget of 100 mm, hit squarely, gives 1 - 62 / 155 = 0.6.
      // Near the limit for scabbing the formula drops under 0.1, so the floor applies.
      const double force = clamp((1 - wall / std::max(1.0, 1.55 * budget)) * incidence, 0.1, 1);
      impact.spall = impact.internal = true;
      impact.outcome = Outcome::SPALL;
      walk.result.events.emplace_back("装甲背面剥落");
      // The normal faces the incoming round, so the scabs start just past the struck face and fly
      // the other way.
      throw_fragments(walk, {.kind = EffectKind::SCAB,
                             .point = point - normal * 0.018,
                             .axis = -normal,
                             .host = hit.host,
                             .spall = walk.traits.spall,
                             .power = force,
                             .heat = 0.2,
                             .source = Harm::SCABS,
                             .checks = 9});
    }
  }
  // Nothing flies on, whichever branch was taken; the charge then goes off outside, just before
  // the surface.
  impact.remaining = 0;
  explode(walk, point + normal * BEFORE_SURFACE, normal, -1, EffectKind::OUTSIDE);
}

// ---- Explosions

void DamageModel::explode(Walk& walk, const Vec3& point, const Vec3& axis, int host, EffectKind kind) {
  Impact& impact = walk.impact;
  // Host 0 is the hull, so only a negative host means outside.
  const bool inside = host >= 0, explosive = walk.family == TerminalFamily::BURST;
  // 150 mm would give 2 to the power 0.78, about 1.72, and is held at 1.65; the lower limit holds
  // below some 17 mm.
  const double power = clamp(std::pow(walk.round.caliber / USUAL_CALIBER, 0.78), LEAST_POWER, MOST_POWER);
  // At power 1 the reach is 1.81 for a BURST round and 1.51 for the others.
  const double radius = explosive ? 0.78 + 1.03 * power : 0.68 + 0.83 * power;
  // Only outside do the other families lose force; in a compartment they count in full.
  const double force = !explosive && !inside ? JET_BLAST * power : power;
  if (inside) {
    impact.detonated = impact.internal = true;
    impact.burst_point = point;
    walk.result.events.emplace_back(kind == EffectKind::CASE ? "舱内引信起爆" : "榴弹在舱内起爆");
  } else {
    impact.surface_blast = point;
  }
  throw_fragments(walk, {.kind = kind,
                         .point = point,
                         .axis = axis,
                         .host = host,
                         .spall = {radius, -1, 0.78 * force},
                         .power = 0.8,
                         .heat = inside ? 0.76 : 0.39,
                         .source = inside ? Harm::INNER_BLAST : Harm::OUTER_BLAST,
                         .checks = inside ? 6 : 4});
  // Outside, only the BURST family presses; other rounds just throw fragments there. The pressure
  // comes after the fragments and shares their count of screen queries, so it may find few left.
  if (inside || explosive) press(walk, point, host, PRESSURE_REACH * radius, force);
}

// What is left of a shell that burst inside flies on.
void DamageModel::push_on(Walk& walk, const Vec3& point, int host, double fraction) {
  // A 75 mm shell with a fraction of 0.5 keeps 0.28 + 0.275 = 0.555, and reaches 1.07.
  const double strength =
      (0.28 + 0.55 * clamp(fraction, 0, 1)) * clamp(walk.round.caliber / USUAL_CALIBER, 0.52, 1.6);
  walk.impact.origins.push_back(
      {.kind = EffectKind::RESIDUAL, .point = point, .direction = walk.direction, .strength = strength});
  const double reach = 0.68 + 0.78 * fraction;
  std::vector<Candidate> near = candidates(walk, point, host, reach);
  const Fragments from{.kind = EffectKind::RESIDUAL,
                       .point = point,
                       .host = host,
                       .heat = 0.33,
                       .source = Harm::SHELL_REMAINS};
  // The limit is one above the queries already made, so this ray can't use up the rest of the
  // allowance.
  cast_ray(walk, from, near, walk.direction, reach, strength,
           std::min(MOST_QUERIES, walk.impact.screen_queries + 1), true);
}

void DamageModel::press(Walk& walk, const Vec3& point, int host, double radius, double strength) {
  Impact& impact = walk.impact;
  std::vector<Candidate> near = candidates(walk, point, host, radius);
  // An outside blast counts as vented without spending a query on vents().
  const bool vented = host < 0 || vents(walk, point);
  impact.vented = vented;
  // Strength 1 presses with 0.78 in a closed room, and with 0.53 in a vented one or outside.
  const double pressure = strength * (host >= 0 && !vented ? CLOSED : VENTED);
  impact.origins.push_back(
      {.kind = EffectKind::PRESSURE, .point = point, .direction = UP, .strength = pressure});
  // Several zones can share one key; each part is hurt once by a blast.
  std::set<PartKey> struck;
  int examined = 0;
  for (const Candidate& candidate : near) {
    if (examined >= MOST_PRESSED || impact.screen_queries >= MOST_QUERIES) break;
    const HitZone& zone = *candidate.zone;
    if (struck.contains(zone.key) || !walk.vehicle.damage_zone_present(zone) ||
        walk.vehicle.part_health(zone.key) <= 0)
      continue;
    const Vec3 toward = candidate.center - point;
    // A part centred on the blast gives no direction to normalize, so any will do.
    const Vec3 heading = length(toward) > 0.0001 ? normalized(toward) : UP;
    const Span span = crossing(zone, point, heading, radius);
    if (!span) continue;
    // At half the radius a pressure of 0.78 leaves 0.78 * 0.33, about 0.26. The inner limit keeps
    // the base of the power from going negative.
    const double loss = pressure * std::pow(std::max(0.0, 1 - span.near / radius), 1.6);
    if (loss < UNFELT) continue;
    // Counted before the screening, so that hidden parts use up places too and the number of
    // costly queries stays bounded.
    ++examined;
    // Something nearer than the part takes the pressure. The key isn't noted as struck yet, so
    // another zone of the same part may still be reached.
    if (screen(walk, point, heading, span.near + 0.001) < span.near) continue;
    struck.insert(zone.key);
    const Vec3 at = point + heading * span.near;
    // Durability softens the loss of health, while the shock to crew below takes the loss
    // undivided.
    walk.vehicle.damage_part(zone, loss / zone.durability, Harm::PRESSURE, at, walk.result, 0.32 * loss);
    if (zone.crew) walk.vehicle.shock_crew(zone, loss, walk.result);
    impact.internal |= zone.host >= 0;
    impact.rays.push_back(
        {.from = point, .to = at, .kind = EffectKind::PRESSURE, .strength = loss, .hits = 1});
  }
}

// Whether the pressure of a blast inside finds a way up.
bool DamageModel::vents(Walk& walk, const Vec3& point) const {
  // With no queries left the room counts as closed, which gives the higher pressure.
  if (walk.impact.screen_queries >= MOST_QUERIES) return false;
  ++walk.impact.screen_queries;
  // Looks along the vehicle's own up axis, so one lying on its side is still tested through its
  // roof. One structural layer that isn't an opening is enough to keep the pressure in.
  for (const PathLayer& layer : armor_.path(point, body_.world().basis[1], 4.2, true))
    if (layer.structure && !layer.opening) return false;
  return true;
}

}  // namespace tess
