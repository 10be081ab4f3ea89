/*
 * Carries a hit from the trace to its consequences. receive_round() has the damage model resolve
 * the round with this object as the victim; damage_part() and shock_crew() are the calls that
 * change health and stun, and they note what happened in the shared CombatResult. suffer() then
 * adds what the kind of part brings with it, such as leaks, fire, lost rounds or fallen panels.
 * finish() comes last, because it judges the crew and the wreck by the state the others have left.
 * Crew health and stun live in the condition, where the rest of the vehicle reads them.
 */
#include "vehicle/simulation/damage_control.hpp"

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/part_display.hpp"

namespace tess {

namespace {

constexpr double TIRE_FAILS = 0.34;  // health

// ---- Fuel and fire. Heat counts by the share of the part's health that is lost with it.

constexpr double TANK_LEAKS = 0.86;  // health
// At health 0.5 a tank loses (1 − 0.5) · 1.45 = 0.725 L/s.
constexpr double LEAK = 1.45;        // L/s out of a tank that is all holes
struct Flammable {
  double certain, least, chance;  // heat that lights it for sure; the heat itself and its chance otherwise
};
constexpr Flammable FUEL{0.29, 0.1, 0.62}, ENGINE{0.4, 0.22, 0.32};

// ---- People

constexpr double STUNS = 0.16, KNOCKS_OUT = 0.65;          // pressure
constexpr double SHORTEST_STUN = 0.72, STUN_RANGE = 1.83;  // s; and as much more by the hardest
constexpr int LEAST_CREW = 2;                              // that can fight on

}  // namespace

DamageControl::DamageControl(const Parts& parts, const int& combat_id)
    : damage(parts.frames, parts.armor, parts.model), parts_(parts), combat_id_(combat_id) {}

// ---- Rounds

std::optional<ShotTrace> DamageControl::trace_round(const Vec3& origin, const Vec3& direction,
                                                    double step) const {
  return damage.trace(*this, origin, direction, step);
}

std::optional<CombatResult> DamageControl::receive_round(const Round& round, const Vec3& origin,
                                                         const Vec3& direction, double speed,
                                                         const ShotTrace* contact, double carry, int attacker,
                                                         std::optional<WeaponKind> weapon) {
  // Declared out here because contact may point into it until the round is resolved.
  std::optional<ShotTrace> found;
  if (!contact) {
    found = trace_round(origin, direction, 35);
    if (!found) return {};
    contact = &*found;
  }
  CombatResult result = damage.resolve(*this, round, origin, direction, speed, *contact, carry);
  // Attacker and weapon have to be entered before finish(), which sends the result out.
  result.impact->attacker_id = attacker;
  result.impact->weapon_kind = weapon;
  finish(result);
  // Asked last, so the words take in a wreck that finish() has just declared.
  result.status = parts_.status();
  return result;
}

// ---- Parts

bool DamageControl::damage_zone_present(const HitZone& zone) const {
  if (!zone.anchor) return false;
  // Once a turret has been thrown, zones whose anchors no longer hang below the vehicle's frames
  // cannot be hit.
  if (std::ranges::any_of(parts_.frames.turrets(), &TurretFrame::thrown) &&
      !zone.anchor->is_below(parts_.frames))
    return false;
  if (zone.crew) return parts_.change.occupants.contains(zone.key.station);
  // A stowed round is a target only while its magazine still holds something.
  if (zone.module == ModuleKind::ROUND) {
    const auto store = parts_.gunnery.stowage.magazines.find(zone.key.station);
    return store != parts_.gunnery.stowage.magazines.end() && !store->second.empty();
  }
  return true;
}

void DamageControl::damage_part(const HitZone& zone, double loss, Harm source, const Vec3& point,
                                CombatResult& result, double heat) {
  Condition& condition = parts_.condition;
  // A loss above 1 counts as 1, and a part already at 0 leaves no entry in the result.
  const double before = condition.health(zone.key), share = clamp(loss, 0, 1);
  if (before <= 0 || !(share > 0)) return;
  // An index and not a reference: the consequences below may add hits of their own, and a growing
  // list could leave a reference dangling. Entering the hit now also puts it ahead of whatever
  // follows from it.
  const std::size_t place = result.hits.size();
  result.hits.push_back({.key = zone.key,
                         .label = zone.label,
                         .source = source,
                         .kind = zone.kind(),
                         .point = point,
                         .before = before,
                         .after = before});
  if (zone.crew) {
    const int seat = zone.key.station;
    // The words are taken on both sides of the injury, because they depend on stun as well as on
    // health.
    result.hits[place].crew_before = crew_condition(seat);
    injure_crew(seat, share * 100);
    result.hits[place].crew_after = crew_condition(seat);
    result.crew_changed = true;
  } else {
    condition.set_health(zone.key, std::max(0.0, before - share));
    show_damage(zone.key, point);
    suffer(zone, share, source, result, heat);
  }
  const double left = condition.health(zone.key);  // what burns or goes up loses more
  result.hits[place].after = left;
  if (!zone.crew) tell_failure(zone, before, left, point, result);
  part_hurt.emit(zone, share, result);
}

void DamageControl::tell_failure(const HitZone& zone, double before, double left, const Vec3& point,
                                 CombatResult& result) {
  const double fails = zone.key.kind == PartKind::TIRE ? TIRE_FAILS : Condition::PART_FAILS;
  // Tells of the crossing alone: a tire going from 0.5 to 0.3 passes 0.34 and is reported, while a
  // later hit from 0.3 to 0.1 is not.
  if (before <= fails || left > fails) return;
  parts_.events.mechanical_failure.emit(zone.kind(), point);
  if (zone.key.kind == PartKind::TIRE) result.events.push_back(zone.label + "爆胎");
  if (zone.module == ModuleKind::POWER_MODULE) result.events.push_back(zone.label + "失效，备用电量减少");
  if (is_autoloader(zone.module)) result.events.push_back(zone.label + "失效，自动装填停止");
}

// What follows for the vehicle, by the kind of part.
void DamageControl::suffer(const HitZone& zone, double hurt, Harm source, CombatResult& result, double heat) {
  const int module = zone.key.station;
  const double health = parts_.condition.health(zone.key);
  const auto burns = [&](const Flammable& part) {
    // For an engine with heat 0.8 and a share of 0.3 the product is 0.24: not above 0.4, so it
    // burns with a chance of 0.24 · 0.32, about 8 %. The random number is drawn only when the heat
    // exceeds the least, so changing the order of these tests changes the sequence for whatever
    // else uses the generator.
    return heat * hurt > part.certain ||
           (heat > part.least && parts_.random.real() < heat * hurt * part.chance);
  };
  if (zone.module == ModuleKind::FUEL) {
    const auto cell = parts_.plant.fuel_cells.find(module);
    // An empty tank, or one still at 0.86 or better, neither leaks nor catches fire here.
    if (cell == parts_.plant.fuel_cells.end() || cell->second.liters <= 0 || health >= TANK_LEAKS) return;
    if (cell->second.leak == 0) result.events.push_back(zone.label + "泄漏");
    // A leak can only grow here; restore_module() is what closes it.
    cell->second.leak = std::max(cell->second.leak, (1 - health) * LEAK);
    if (burns(FUEL)) ignite(module, zone.label, result, false, source);
  } else if (zone.module == ModuleKind::ENGINE) {
    if (burns(ENGINE)) ignite(module, zone.label, result, false, source);
  } else if (is_ammunition(zone.module)) {
    hurt_ammo(module, hurt, heat, source, zone.label, result);
  } else if (zone.key.kind == PartKind::FEED) {
    // The feed may be damaged without loss; its lane is thrown out once the efficiency reads 0, at
    // health 0.05 or less.
    if (parts_.condition.efficiency(zone.key) > 0) return;
    parts_.gunnery.discard_lane(module, zone.lane);
    parts_.events.ammunition_damaged.emit();
  } else if (zone.key.kind == PartKind::EXTERNAL_ARMOR) {
    drop_panel(zone, result);
  }
}

// It hangs on until nothing of it is left; then the vehicle is lighter.
void DamageControl::drop_panel(const HitZone& zone, CombatResult& result) {
  const std::optional<ExternalArmor::Loss> loss =
      parts_.model.add_on.set_panel_health(zone.key, parts_.condition.health(zone.key));
  if (!loss) return;
  // The loss is booked as spent mass, and lighter is emitted further down, after the traverse has
  // been brought up to date.
  parts_.spent.lose(loss->mass, loss->center);
  // A panel whose host has no traverse profile changes the mass alone.
  if (const auto turret = parts_.report.traverses.find(loss->host); turret != parts_.report.traverses.end()) {
    TraverseProfile& traverse = turret->second;
    traverse.mass = std::max(0.0, traverse.mass - loss->mass);
    const double before = traverse.inertia;
    traverse.inertia = std::max(0.0, before - loss->inertia);
    constexpr double DRIVE = 2050;  // kg·m² of the gear itself
    // Speed grows with the root of the inertia ratio: from 6000 to 5000 kg·m² it is √(8050 /
    // 7050), about 1.07 times as fast. The drive's own inertia keeps the divisor above zero.
    const double quicker = std::sqrt((DRIVE + before) / (DRIVE + traverse.inertia));
    traverse.speed *= quicker;
    traverse.hand_speed *= quicker;
  }
  lighter.emit();
  result.events.push_back(zone.label + "脱落");
}

void DamageControl::show_damage(const PartKey& key, const std::optional<Vec3>& point) {
  show_part_damage(parts_.model, parts_.armor, parts_.electrics, parts_.condition, key, point);
}

void DamageControl::restore_module(const PartKey& key) {
  // Lifts 0.3 to 0.8 but leaves 0.9 alone, so a repair cannot make a part worse.
  parts_.condition.set_health(key, std::max(parts_.condition.health(key), REPAIR_LIMIT));
  if (key.kind == PartKind::MODULE) {
    const auto cell = parts_.plant.fuel_cells.find(key.station);
    // Needed because suffer() never lowers a leak. A tank patched to 0.8 is still below
    // TANK_LEAKS, so the next damage opens it again if it holds fuel.
    if (cell != parts_.plant.fuel_cells.end()) cell->second.leak = 0;
  }
  show_damage(key, {});
}

// ---- People

void DamageControl::injure_crew(int seat, double points) {
  const auto member = parts_.condition.crew.find(seat);
  // The dead are passed over, and so is an index that is no seat; neither raises the signal.
  if (member == parts_.condition.crew.end() || member->second <= 0) return;
  const bool was_able = parts_.condition.able(seat);
  member->second = std::max(0.0, member->second - points);
  // Whoever falls unconscious needs no stun any more; left in place, it would run out later and
  // set off a needless crew_changed. This method does not emit crew_changed itself: damage_part()
  // sets the flag in the result and finish() emits it.
  if (was_able && !parts_.condition.able(seat)) parts_.condition.stun.erase(seat);
  parts_.events.crew_hurt.emit(seat, member->second);
}

void DamageControl::shock_crew(const HitZone& zone, double pressure, CombatResult& result) {
  const int seat = zone.key.station;
  if (pressure < STUNS || !parts_.condition.able(seat)) return;
  const auto [stun, fresh] = parts_.condition.stun.try_emplace(seat, 0);
  // Pressure 0.16 stuns for 0.72 s, 0.405 for about 1.64 s, and 0.65 or more for 2.55 s. A second
  // shock does not add up; the longer time stands.
  stun->second = std::max(stun->second, SHORTEST_STUN + STUN_RANGE * smoothstep(STUNS, KNOCKS_OUT, pressure));
  // Somebody already stunned is kept down longer without a second report.
  if (!fresh) return;
  result.events.push_back(zone.label + "暂时失能");
  result.crew_changed = true;
}

void DamageControl::tick_stun(double seconds) {
  for (auto& [seat, left] : parts_.condition.stun) left -= seconds;
  // One signal is enough for all who recover in the same step.
  if (std::erase_if(parts_.condition.stun, [](const auto& stun) { return stun.second <= 0; }))
    crew_changed.emit();
}

std::string DamageControl::crew_condition(int seat) const {
  const auto member = parts_.condition.crew.find(seat);
  const double health = member == parts_.condition.crew.end() ? 0 : member->second;
  // The order runs from worst to best, and stun is asked before the wounds so that it shows on a
  // healthy member too. An unknown seat reads as dead.
  if (health <= 0) return "阵亡";
  if (health <= 20) return "失能";
  if (parts_.condition.stun.contains(seat)) return "震撼失能";
  if (health < 50) return "重伤";
  return health < 99.5 ? "轻伤" : "正常";
}

int DamageControl::effective_crew() const {
  int able = 0;
  const Array modules = parts_.frames.design().array("modules");
  for (const auto& [seat, health] : parts_.condition.crew) {
    const TurretFrame* turret = parts_.frames.turret(int(modules.dict(seat).whole("turret_id")));
    // Able members count unless they sit in a thrown turret. Stun is left out, so a passing shock
    // does not bring the crew below LEAST_CREW.
    able += parts_.condition.able(seat) && !(turret && turret->thrown);
  }
  return able;
}

// ---- Conclusions

void DamageControl::finish(CombatResult& result) {
  if (result.crew_changed) crew_changed.emit();
  // Remembered before destroy() may run, so that destroyed is true just for the result that ended
  // the vehicle.
  const bool was_wrecked = wrecked;
  // The flag lets the ammunition go up once; later results that carry a catastrophe fall through
  // to the ordinary checks.
  if (result.catastrophe && !catastrophic) {
    catastrophic = true;
    // A copy, because the deferred call below runs when the result may be gone.
    const AmmoBlast blast = *result.catastrophe;
    if (!wrecked) {
      destroy(WreckReason::AMMUNITION, blast.point, blast.host);
    } else {
      // It was a wreck already and destroy() leaves a wreck as it is, so the clock, the scorching
      // and the turret are seen to here.
      wreck_time = 0;
      parts_.model.scorch(blast.point, 1);
      tess::call_later(&parts_.solid, [this, blast] { throw_turret(blast.point, blast.host); });
    }
  } else if (!wrecked) {
    // A structural failure is named as the reason even when too few of the crew are left as well.
    if (result.structural_failure)
      destroy(WreckReason::STRUCTURE, result.point);
    else if (effective_crew() < LEAST_CREW)
      destroy(WreckReason::CREW, result.point);
  }
  // Filled in after the conclusions and before combat_event, so listeners receive the final
  // verdict; the explosions are told ahead of it.
  result.target_id = combat_id_;
  result.wrecked = wrecked;
  result.destroyed = wrecked && !was_wrecked;
  result.reason = reason;
  for (const AmmoBlast& blast : result.explosions)
    parts_.events.ammo_explosion.emit(blast.point, blast.catastrophic);
  parts_.events.combat_event.emit(result);
}

}  // namespace tess
