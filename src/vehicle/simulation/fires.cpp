// Fire on board, and stowed rounds that burn or go up.

#include "engine/core/text.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/damage_control.hpp"

namespace tess {

namespace {

// ---- Fire

constexpr double TICK = 0.48;                         // s
constexpr double KINDLED = 0.44, EXPLODED = 1.5;      // strength that a fire begins with
constexpr double GROWS = 0.09;                        // of the full strength in a second
constexpr double REACH = 1.36;                        // m
constexpr double BURNS = 0.065, SPREADS = 0.15;       // health a second: of the part, and of those around it
constexpr double SPREADING_HEAT = 0.32;               // how easily it lights them
constexpr double WRECK_FADES = 12, WRECK_BURNS = 32;  // s
constexpr double BURNS_OUT = 32;                      // s, where neither fuel nor rounds feed it

// ---- Ammunition: a payload of 1 is about a round of 75 mm

constexpr double CATASTROPHE = 12.0;                  // payload that tears a vehicle apart
constexpr double GOES_UP = 3.0;                       // payload that a fire can set off; less burns away
constexpr double COOKS_OFF = 2.1, GOES_UP_AFTER = 5;  // s in a fire until one round goes, until all must
constexpr double EXPLOSIVE = 1.24, SOLID = 0.94;      // payload of a round with a charge, and of one without
constexpr double FULL = 16;  // rounds, and payload, with which a rack is in most danger
constexpr double CERTAIN_BLAST = 0.82, LEAST_BLAST = 0.4, BLAST_CHANCE = 0.3;  // by the risk of a hit
constexpr double CERTAIN_FIRE = 0.29, LEAST_FIRE = 0.17, FIRE_CHANCE = 0.44;
constexpr double HOT = 0.28;          // heat that it takes for the certain fire
constexpr double SPOILT = 0.43;       // of the rounds, by a hit that takes all of a rack's health
constexpr double BLAST_REACH = 1.24;  // m, and more for each round, but not …
constexpr double BLAST_GROWS = 0.07, BLAST_GROWTH = 1.1;  // … more than this

}  // namespace

// ---- Fire

void DamageControl::ignite(int module, const std::string& label, CombatResult& result, bool residual,
                           std::optional<Harm> cause) {
  if (fires.contains(module)) return;
  fires[module] = {.label = label, .strength = residual ? EXPLODED : KINDLED, .residual = residual};
  result.events.push_back(label + "起火" + (cause ? Text::format(" · %s", HARMS[*cause].name) : ""));
  result.ignitions.push_back(module);
  if (const HitZone* zone = damage.module_zone(module); zone && zone->anchor)
    parts_.model.scorch(zone->anchor->world_position(), residual ? 0.75 : 0.33, std::max(0, zone->host));
  parts_.events.fire_changed.emit(module, true);
}

double DamageControl::fire_strength(int module) const {
  const auto fire = fires.find(module);
  if (fire == fires.end()) return 0;
  return fire->second.strength * (1 - 0.9 * parts_.extinguished()) *
         (wrecked ? 1 - smoothstep(WRECK_FADES, WRECK_BURNS, wreck_time) : 1);
}

std::vector<int> DamageControl::burning() const {
  std::vector<int> modules;
  for (const auto& [module, fire] : fires) modules.push_back(module);
  return modules;
}

void DamageControl::tick_fires(double seconds) {
  if (wrecked) wreck_time += seconds;
  if (fires.empty()) {
    fire_tick_ = 0;
    return;
  }
  fire_tick_ += seconds;
  if (fire_tick_ < TICK) return;
  const double step = std::exchange(fire_tick_, 0);
  const auto put_out = [&](int module) {
    fires.erase(module);
    parts_.events.fire_changed.emit(module, false);
  };
  CombatResult result{.type = CombatResult::Type::FIRE, .point = parts_.solid.world_position()};
  for (const int module : burning()) {
    const auto fire = fires.find(module);
    if (fire == fires.end()) continue;
    fire->second.elapsed += step;
    if (wrecked) {
      if (wreck_time >= WRECK_BURNS) put_out(module);
      continue;
    }
    fire->second.strength = std::min(1.0, fire->second.strength + GROWS * step);
    const std::string label = fire->second.label;
    const auto store = parts_.gunnery.stowage.magazines.find(module);
    const bool rounds = store != parts_.gunnery.stowage.magazines.end() && !store->second.empty();
    if (rounds && fire->second.elapsed > COOKS_OFF) {
      const double power = payload(module);
      if (power >= GOES_UP &&
          (fire->second.elapsed > GOES_UP_AFTER || parts_.random.real() < std::min(0.55, 0.045 * power))) {
        detonate(module, label, result, Harm::FIRE);
        continue;
      }
      lose_rounds(module, 1);
    }
    const auto cell = parts_.plant.fuel_cells.find(module);
    const bool empty_cell = cell != parts_.plant.fuel_cells.end() && cell->second.liters <= 0;
    const bool empty_store = store != parts_.gunnery.stowage.magazines.end() && store->second.empty();
    const bool fed = cell != parts_.plant.fuel_cells.end() || store != parts_.gunnery.stowage.magazines.end();
    const bool burnt_out = !fed && fire->second.elapsed > BURNS_OUT;
    if (!fire->second.residual && (empty_cell || empty_store || burnt_out)) {
      put_out(module);
      continue;
    }
    const HitZone* zone = damage.module_zone(module);
    if (!zone || !zone->anchor) continue;
    result.point = zone->anchor->world_position();
    const double strength = fire_strength(module);
    const std::vector<DamageModel::Neighbour> near =
        damage.nearby(*this, result.point, std::max(0, zone->host), REACH, zone->key);
    damage_part(*zone, BURNS * strength * step, Harm::FIRE, result.point, result);
    for (const auto& [other, place, weight] : near)
      damage_part(*other, SPREADS * strength * step * weight, Harm::FIRE, place, result, SPREADING_HEAT);
  }
  if (!result.hits.empty() || !result.events.empty()) finish(result);
}

void DamageControl::quench_fires(int extinguishers_left) {
  CombatResult result{.type = CombatResult::Type::EXTINGUISH, .point = parts_.solid.world_position()};
  result.extinguished = burning();
  result.available = extinguishers_left;
  result.target_id = combat_id_;
  fires.clear();
  for (const int module : result.extinguished) parts_.events.fire_changed.emit(module, false);
  parts_.events.combat_event.emit(result);
}

// ---- Ammunition

double DamageControl::payload(int store) const {
  const Stowage& stowage = parts_.gunnery.stowage;
  const WeaponState* weapon = parts_.gunnery.state(stowage.gun_of(store));
  const Dict part = parts_.frames.design().array("modules").dict(store);
  const double caliber = weapon ? weapon->gun.real("size") : part.real("caliber", 75);
  double sum = 0;
  for (const StowedRound& round : stowage.magazines.at(store))
    sum += Arms::round_traits(round.kind).explosive ? EXPLOSIVE : SOLID;
  return sum * clamp(std::pow(caliber / 75, 1.48), 0.1, 2.75);
}

int DamageControl::lose_rounds(int store, int count) {
  const int lost = parts_.gunnery.lose_rounds(store, count);
  if (lost > 0) parts_.events.ammunition_damaged.emit();
  return lost;
}

void DamageControl::hurt_ammo(int store, double hurt, double heat, Harm source, const std::string& label,
                              CombatResult& result) {
  const auto magazine = parts_.gunnery.stowage.magazines.find(store);
  if (magazine == parts_.gunnery.stowage.magazines.end() || magazine->second.empty()) return;
  const int rounds = int(magazine->second.size());
  const double fullness = clamp(rounds / FULL, 0, 1), power = clamp(payload(store) / FULL, 0, 1);
  const double risk =
      clamp(hurt * (0.66 + 0.55 * heat) * (0.36 + 0.64 * fullness) * (0.72 + 0.48 * power), 0, 1);
  if (HARMS[source].sets_off_ammo &&
      (risk > CERTAIN_BLAST || (risk > LEAST_BLAST && parts_.random.real() < BLAST_CHANCE * risk)))
    return detonate(store, label, result, source);
  if (source != Harm::FIRE && source != Harm::CHAIN) {
    const bool gone = parts_.condition.module_efficiency(store) == 0;
    const int lost = lose_rounds(store, gone ? rounds : int(std::ceil(rounds * hurt * SPOILT)));
    if (lost > 0) result.events.push_back(label + "损失 " + std::to_string(lost) + " 发");
  }
  if (magazine->second.empty()) return;
  if ((heat > HOT && risk > CERTAIN_FIRE) || (risk > LEAST_FIRE && parts_.random.real() < FIRE_CHANCE * risk))
    ignite(store, label, result, false, source);
}

void DamageControl::detonate(int store, const std::string& label, CombatResult& result, Harm cause) {
  const Magazine& magazine = parts_.gunnery.stowage.magazines.at(store);
  if (magazine.empty()) return;
  const double power = payload(store);
  const int rounds = lose_rounds(store, int(magazine.size()));
  parts_.condition.set_health(module_key(store), 0);
  if (fires.erase(store)) parts_.events.fire_changed.emit(store, false);

  const HitZone* zone = damage.module_zone(store);
  const Vec3 point = zone && zone->anchor ? zone->anchor->world_position() : parts_.solid.world_position();
  const int host = zone ? std::max(0, zone->host) : 0;
  const AmmoBlast blast{point, power >= CATASTROPHE, store, host};
  result.explosions.push_back(blast);
  if (blast.catastrophic && !result.catastrophe) result.catastrophe = blast;
  result.ammo_blast = true;
  result.events.push_back(Text::format("%s殉爆 · %d 发 · %s", label, rounds, HARMS[cause].name));

  const double radius = BLAST_REACH + std::min(BLAST_GROWTH, BLAST_GROWS * rounds);
  for (const auto& [other, place, weight] : damage.nearby(*this, point, host, radius, module_key(store))) {
    const double loss = weight * std::min(1.0, 0.25 + 0.066 * rounds);
    damage_part(*other, loss, Harm::CHAIN, place, result, 0.46);
    if (other->crew) shock_crew(*other, loss, result);
  }
  if (blast.catastrophic) ignite(store, label, result, true, Harm::CHAIN);
}

}  // namespace tess
