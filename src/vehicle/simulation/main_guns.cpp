// Guns that are loaded round by round, by hand or by an autoloader.

#include "vehicle/compiler/design.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/simulation/gunnery.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/gun_clearance.hpp"

namespace tess {

namespace {

constexpr double ROCKING = 14;         // m: the lever by which a shot tilts the hull
constexpr double CRAMPED_KICK = 1.17;  // times the usual one, when the barrel can't come back
constexpr double JAMS = 0.44;          // health of a breech that may jam …
constexpr double JAM_CHANCE = 1.65, JAM_SECONDS = 0.85;    // … the more often the worse it is; s lost
constexpr double WORN_SPREAD = 0.06, HURT_SPREAD = 0.022;  // scatter that a bad barrel and a hurt gunner add
constexpr int LOW_STOCK = 2;                               // rounds of a kind at which the crew says so

std::string printed(const char* format, double number) {
  char text[48];
  std::snprintf(text, sizeof text, format, number);
  return text;
}

// What is heard of a shot's cycle, and when, s after it.
struct Cue {
  std::string_view name;
  double time;
};

}  // namespace

// ---- Loading

double Gunnery::loading_duration(const WeaponState& weapon) const {
  const double breech = parts_.condition.efficiency(weapon.breech_key);
  if (weapon.autoloader >= 0) {
    // The floor of 0.2 avoids a division by zero and limits the slowdown to five times: 6 s at a
    // loader of 0.5 and a breech of 0.8 become 6 / 0.4 = 15 s.
    return weapon.stats->ready_reload /
           std::max(0.2, parts_.condition.module_efficiency(weapon.autoloader) * breech);
  }
  return Design::loading_time(*weapon.stats, weapon.load_kind, {weapon.gunner, weapon.loader},
                              {.condition = breech, .coordination = coordination(), .supply = weapon.supply});
}

// Progress is the share of the work still to do, so it starts at 1 and ends at 0.
void Gunnery::begin_reload(WeaponState& weapon, RoundKind kind) {
  weapon.load_kind = kind;
  weapon.load_progress = 1;
  weapon.cooldown = loading_duration(weapon);
}

void Gunnery::tick_main_gun(WeaponState& weapon, double seconds) {
  const bool automatic = weapon.autoloader >= 0;
  const double breech = parts_.condition.efficiency(weapon.breech_key);
  if (weapon.load_progress > 0) {
    // The duration is worked out anew in each step, and only the share is kept. With half the work
    // left, 8 s leave 4 s; if a wound then makes it 12 s, 6 s are left.
    const double duration = loading_duration(weapon), share = seconds / duration;
    // An autoloader stands still without power or with a dead breech. By hand, either the gunner
    // or the loader is enough to go on.
    const bool advances = automatic
                              ? autoloader_fault(weapon).empty() && breech > 0
                              : weapon.gunner > Condition::UNMANNED || weapon.loader > Condition::UNMANNED;
    if (advances) {
      // The tiny margin keeps a rounding remainder from costing one more step.
      weapon.load_progress = weapon.load_progress <= share + 1e-9 ? 0 : weapon.load_progress - share;
      if (weapon.load_progress == 0) {
        const CrewCue done{
            .event = "reload_done", .gun = weapon.id, .ammo = weapon.load_kind, .automatic = automatic};
        if (!automatic) {
          // Loading by hand also runs its course when the last round is gone, but then nobody
          // reports a loaded gun.
          if (breech > 0 && weapon.stock.count(weapon.load_kind) > 0)
            parts_.events.crew_voice_event.emit(done);
        } else if (stage_round(weapon)) {
          parts_.events.weapon_mechanical.emit(weapon.id, "load_round");
          parts_.events.weapon_mechanical.emit(weapon.id, "breech_close");
          if (weapon.load_kind == weapon.kind) parts_.events.crew_voice_event.emit(done);
        }
      }
    }
    weapon.cooldown = weapon.load_progress * duration;
    // Stretches the barrel's cycle to end with the loading, even when the crew slows down. The
    // step is added because move_barrel() has yet to advance `elapsed` by it.
    if (!automatic) weapon.cycle = weapon.elapsed + seconds + weapon.cooldown;
  } else {
    // With no loading under way, what remains is a plain delay in seconds, such as that of a jam.
    weapon.cooldown = std::max(0.0, weapon.cooldown - seconds);
  }
  move_barrel(weapon, seconds);
}

void Gunnery::move_barrel(WeaponState& weapon, double seconds) {
  // A cycle of 0 means that the barrel is at rest.
  if (weapon.cycle <= 0) return;
  const double before = weapon.elapsed;
  weapon.elapsed += seconds;
  tell_cycle(weapon, before);
  const WeaponProfile& stats = *weapon.stats;
  Arms::CyclePose pose =
      Arms::cycle_pose({stats.kick_hold, stats.recovery, stats.return_curve, weapon.shot_stroke},
                       weapon.elapsed, weapon.cycle);
  // A short loading must not cut off the barrel's return, so the longer of the two counts. The
  // default pose is still handed on once below, so the barrel doesn't stop a little short of home.
  if (weapon.elapsed >= std::max(weapon.cycle, stats.recovery)) {
    weapon.cycle = 0;
    pose = {};
  }
  if (WeaponStation* station = parts_.model.weapon(weapon.id)) station->animate(pose.travel, pose.breech);
}

// A cue is heard in the step that passes its time. For a cycle of 8 s with 1 s of recovery, the
// barrel returns at 0.76 s, the case falls at 1.17 s, the round goes in at 4.24 s and the breech
// closes at 7.36 s.
void Gunnery::tell_cycle(const WeaponState& weapon, double before) const {
  const double recovery = weapon.stats->recovery, end = std::max(weapon.cycle, recovery);
  const double load = std::max(0.28, 0.53 * weapon.cycle);
  const Cue cues[] = {{"breech_open", 0.115},
                      {"return", 0.76 * recovery},
                      {"shell_case", std::min(std::max(0.49, recovery + 0.17), end - 0.025)},
                      {"load_round", load},
                      {"breech_close", std::max(load + 0.1, 0.92 * weapon.cycle)}};
  // This relies on the order of the list: the two cues of loading stand last, and tick_main_gun()
  // sends them for an autoloader once the round is staged.
  const std::size_t count = weapon.autoloader >= 0 ? 3 : 5;  // an autoloader tells of its own work
  for (const Cue& cue : std::span(cues).first(count))
    if (before < cue.time && weapon.elapsed >= cue.time)
      parts_.events.weapon_mechanical.emit(weapon.id, cue.name);
}

// ---- Shots of a copy

void Gunnery::show_shot(int gun, std::optional<int> side) {
  WeaponState* weapon = state(gun);
  if (!weapon) return;
  if (side) {
    for (FeedLane& lane : weapon->lanes) {
      if (lane.side != *side) continue;
      lane.stroke = free_stroke(*weapon);
      lane.cycle = weapon->stats->recovery;
    }
  } else if (!weapon->automatic()) {
    begin_cycle(*weapon, loading_duration(*weapon));
  }
}

void Gunnery::move_barrels(double seconds) {
  for (WeaponState& weapon : states) {
    if (!weapon.automatic()) move_barrel(weapon, seconds);
    for (FeedLane& lane : weapon.lanes) move_lane(weapon, lane, seconds);
  }
}

void Gunnery::begin_cycle(WeaponState& weapon, double loading) {
  // An autoloader's cycle covers just the recoil, as its loading runs on apart from it; a recovery
  // of 0.3 s gives 0.65 s, one of 1 s gives 1.2 s. By hand the cycle lasts as long as the loading.
  weapon.cycle = weapon.autoloader >= 0 ? std::max(0.65, weapon.stats->recovery + 0.2) : loading;
  weapon.elapsed = 0;
  // Kept for the whole cycle, since the gun may be turned to where it has more or less room before
  // the barrel is back.
  weapon.shot_stroke = free_stroke(weapon);
}

// ---- Firing

bool Gunnery::fire(int gun) {
  last_fire_fault.clear();
  WeaponState* weapon = state(gun == 0 ? active_gun : gun);
  if (!weapon) return false;
  last_fire_fault = gun_failure(weapon->id);
  if (weapon->automatic()) return last_fire_fault.empty() && fire_lanes(*weapon);
  // A gun that is still loading refuses without a text of its own.
  if (!last_fire_fault.empty() || weapon->cooldown > 0) return false;

  const auto tell = [&](std::string_view event, std::optional<RoundKind> kind) {
    parts_.events.crew_voice_event.emit({.event = event, .gun = weapon->id, .ammo = kind});
  };
  const RoundKind kind = weapon->kind;
  if (weapon->stock.count(kind) == 0) {
    last_fire_fault = "当前弹种已耗尽";
    tell("ammo_empty", kind);
    return false;
  }
  const bool automatic = weapon->autoloader >= 0;
  // An autoloader fires only what lies in its own cells. If the kind is on board elsewhere and a
  // cell is free, the trigger starts the resupply instead; the cooldown then keeps further pulls
  // from starting it over.
  if (automatic && !loader_holds(*weapon, kind)) {
    last_fire_fault = reload_status(*weapon);
    if (autoloader_fault(*weapon).empty() && free_cell(*weapon) >= 0) {
      begin_reload(*weapon, kind);
      last_fire_fault = "正在从备用弹位补给";
    }
    return false;
  }
  const double breech = parts_.condition.efficiency(weapon->breech_key);
  // A breech at 0.24 jams with a chance of (0.44 − 0.24) × 1.65 = 0.33. The jam comes before the
  // round is drawn, so it costs time but no ammunition. A breech at 0.44 or better takes no random
  // number.
  if (breech < JAMS && parts_.random.real() < (JAMS - breech) * JAM_CHANCE) {
    weapon->cooldown = JAM_SECONDS;
    last_fire_fault = "炮闩卡滞";
    tell("weapon_fault", {});
    return false;
  }
  // Has to come before the reload: it notes how well the rack can be reached, which the loading
  // time by hand depends on, and leaves in stock only what remains.
  if (!draw_round(*weapon, kind)) return false;

  const WeaponProfile& stats = *weapon->stats;
  const Round round = Arms::round_profile(stats, kind, weapon->high_arc);
  if (!automatic || weapon->stock.count(kind) > 0) begin_reload(*weapon, kind);
  // Follows the reload because it takes the new cooldown as the length of a hand-loaded gun's
  // cycle, and precedes the next check because it sets the stroke of this shot.
  begin_cycle(*weapon, weapon->cooldown);
  const bool cramped = weapon->shot_stroke < stats.nominal_stroke - 0.01;
  if (const Node3D* muzzle = muzzle_for(weapon->id)) {
    emit_round(*weapon, round, *muzzle, parts_.condition.efficiency(weapon->barrel_key),
               cramped ? CRAMPED_KICK : 1);
    // Rounds fly slowly here, and so kick gently; that the hull rocks on its springs is to be seen
    // all the same. It is not pushed any farther by this.
    const Vec3 kick = muzzle->world().basis[2] * (round.impulse * stats.recoil_transfer);
    const Vec3 lever = parts_.body.world().basis[1] * (ROCKING / 2);
    // Two opposite impulses, 7 m above and 7 m below, cancel as a push but add up to a turn of 14
    // m times the kick.
    parts_.body.apply_impulse(kick, lever);
    parts_.body.apply_impulse(-kick, -lever);
  }
  if (!automatic) tell("reload_start", weapon->load_kind);
  // Equality, not "at most", so that the crew says it as the stock falls from 3 to 2 and not again
  // at 1.
  if (weapon->stock.count(kind) == LOW_STOCK) tell("ammo_low", kind);
  return true;
}

// How far the barrel can come back where it points now.
double Gunnery::free_stroke(const WeaponState& weapon) const {
  if (!weapon.stats->clearance) return weapon.stats->nominal_stroke;
  const GunFrame* group = parts_.frames.gun(weapon.id);
  // The elevation is that of the drive's owner, as several guns may move in one group. A gun
  // without a frame of its own counts as pointing straight ahead in yaw.
  const double pitch = pitch_groups.at(weapon.stats->pitch_owner).angle;
  return GunClearance::recoil_at(*weapon.stats->clearance,
                                 {pitch, group ? group->outer.yaw->angles().yaw : 0},
                                 weapon.stats->nominal_stroke);
}

double Gunnery::spread(const WeaponState& weapon, double barrel) const {
  // Measured against the gunner's own start, so a weak but unhurt one adds nothing; the floor
  // avoids dividing by zero. A barrel at 0.5 adds 0.03, a gunner at half his start 0.011.
  const double crew = clamp(weapon.gunner / std::max(0.05, weapon.initial_gunner), 0, 1);
  return weapon.stats->spread + WORN_SPREAD * (1 - barrel) + HURT_SPREAD * (1 - crew);
}

double Gunnery::spread(int gun) const {
  const WeaponState* weapon = state(gun);
  if (!weapon) return 0;
  // For a gun with lanes, the barrel of the first one stands for all.
  const PartKey& barrel = weapon->lanes.empty() ? weapon->barrel_key : weapon->lanes[0].barrel_key;
  return spread(*weapon, parts_.condition.efficiency(barrel));
}

void Gunnery::emit_round(const WeaponState& weapon, const Round& round, const Node3D& muzzle, double barrel,
                         double recoil) {
  const Transform& pose = muzzle.world();
  Vec3 heading = -normalized(pose.basis[2]);
  if (const double scatter = spread(weapon, barrel); scatter > 0.0001) {
    // The square root spreads the hits evenly over the disc; without it they would crowd in the
    // middle. The radius holds at unit distance, hence the offset is added to a unit vector and
    // normalized again.
    const double angle = TAU * parts_.random.real(), radius = scatter * std::sqrt(parts_.random.real());
    heading = normalized(heading + pose.basis[0] * (radius * std::cos(angle)) +
                         pose.basis[1] * (radius * std::sin(angle)));
  }
  parts_.events.fired.emit({.start = pose.origin,
                            .velocity = heading * round.speed + parts_.body.linear_velocity(),
                            .shooter = &parts_.body,
                            .round = round,
                            .gun = weapon.id});
  // Pushes against the scattered direction and at the muzzle, so a shot off the centre also turns
  // the hull.
  parts_.body.apply_impulse(-heading * (round.impulse * weapon.stats->recoil_transfer * recoil),
                            pose.origin - parts_.body.world().origin);
}

// ---- Taking rounds from where they lie

bool Gunnery::draw_round(WeaponState& weapon, RoundKind kind) {
  if (weapon.stock.count(kind) == 0) return false;
  const std::span<const int> all = stowage.stores(weapon.id);
  const std::span<const int> loader(&weapon.autoloader, 1);
  for (const int module : weapon.autoloader >= 0 ? loader : all) {
    const Magazine& rounds = stowage.magazines[module];
    const auto found = std::ranges::find(rounds, kind, &StowedRound::kind);
    if (found == rounds.end()) continue;
    if (weapon.autoloader < 0)
      weapon.supply = Design::rack_handling(parts_.frames.context(), weapon.gun, module);
    stowage.remove(module, int(found - rounds.begin()));
    weapon.stock.add(kind, -1);
    --ammo;
    show_store(module);
    return true;
  }
  return false;
}

// ---- Autoloaders

bool Gunnery::autoloader_failed(const WeaponState& weapon) const {
  // Mere damage is no failure; it only makes loading_duration() longer.
  return parts_.condition.module_efficiency(weapon.autoloader) == 0 || module_gone(weapon.autoloader);
}

std::string Gunnery::autoloader_fault(const WeaponState& weapon) const {
  if (autoloader_failed(weapon)) return "自动装弹机失效";
  return parts_.carrier.electrical_online() ? "" : "自动装填暂停 · 断电";
}

bool Gunnery::loader_holds(const WeaponState& weapon, RoundKind kind) const {
  const auto rounds = stowage.magazines.find(weapon.autoloader);
  return rounds != stowage.magazines.end() &&
         std::ranges::find(rounds->second, kind, &StowedRound::kind) != rounds->second.end();
}

// A cell is free when no stored round bears its number. −1: all are taken, or the loader has none.
int Gunnery::free_cell(const WeaponState& weapon) const {
  const auto rounds = stowage.magazines.find(weapon.autoloader);
  for (const StowedRound& slot : weapon.loader_slots)
    if (rounds == stowage.magazines.end() ||
        std::ranges::find(rounds->second, slot.cell, &StowedRound::cell) == rounds->second.end())
      return slot.cell;
  return -1;
}

// Brings a round of the kind that was loaded from a rack into the loader, if it has none.
bool Gunnery::stage_round(WeaponState& weapon) {
  const RoundKind kind = weapon.load_kind;
  if (loader_holds(weapon, kind)) return true;
  const int cell = free_cell(weapon);
  if (weapon.stock.count(kind) == 0 || cell < 0) return false;
  for (const int module : stowage.stores(weapon.id)) {
    if (module == weapon.autoloader || parts_.condition.module_efficiency(module) == 0 || module_gone(module))
      continue;
    Magazine& rounds = stowage.magazines[module];
    const auto found = std::ranges::find(rounds, kind, &StowedRound::kind);
    if (found == rounds.end()) continue;
    // The copy of the slot brings the cell's number and place along; only the kind is new.
    StowedRound staged = *std::ranges::find(weapon.loader_slots, cell, &StowedRound::cell);
    staged.kind = kind;
    // Shifts the mass before the erase, which makes `found` invalid.
    parts_.spent.shift(stowage.round_mass(module, kind), stowage.place(module, found->at),
                       stowage.place(weapon.autoloader, staged.at));
    rounds.erase(found);
    stowage.magazines[weapon.autoloader].push_back(staged);
    show_store(module);
    show_store(weapon.autoloader);
    return true;
  }
  return false;
}

std::string Gunnery::reload_status(const WeaponState& weapon) const {
  const bool by_hand = weapon.autoloader < 0;
  // The order matters: a running cooldown hides all the other reasons, and fire() shows this text
  // when the loader lacks the round.
  if (weapon.cooldown > 0) return printed(by_hand ? "装填 %.1f s" : "自动装填 %.1f s", weapon.cooldown);
  if (weapon.stock.count(weapon.kind) == 0) return "弹药耗尽";
  if (by_hand) return "就绪";
  if (loader_holds(weapon, weapon.kind)) return "自动装填就绪";
  if (free_cell(weapon) < 0) return "待发弹位已满";
  const std::string fault = autoloader_fault(weapon);
  return fault.empty() ? "等待备用弹补给" : fault;
}

// ---- What comes next

Node3D* Gunnery::muzzle_for(int gun) const {
  // Here 0 means the gun in the bow, not the active one as in fire().
  if (gun == 0) return parts_.model.modules.bow_muzzle.get();
  const WeaponState* weapon = state(gun);
  const WeaponStation* station = parts_.model.weapon(gun);
  if (!weapon || !station) return nullptr;
  if (weapon->lanes.size() < 2) return station->muzzle.get();
  int side = weapon->mode == WeaponState::RIGHT_ONLY    ? 1
             : weapon->mode == WeaponState::ALTERNATING ? weapon->next_side
                                                        : 0;
  const bool either = weapon->mode == WeaponState::TOGETHER || weapon->mode == WeaponState::ALTERNATING;
  // Where both barrels may fire, a dead one gives way to the other. A mode for one side keeps to
  // its barrel even if that is dead.
  if (either && lane_health(weapon->lanes[side]) == 0) side = 1 - side;
  return station->lanes[side].muzzle.get();
}

std::optional<Gunnery::Expected> Gunnery::sight_round(int gun) const {
  const WeaponState* weapon = state(gun);
  const Node3D* muzzle = muzzle_for(gun);
  if (!weapon || !muzzle) return {};
  RoundKind kind = weapon->kind;
  const WeaponStation* station = parts_.model.weapon(gun);
  for (const int side : firing_order(*weapon)) {
    const FeedLane& lane = weapon->lanes[side];
    if (lane_health(lane) == 0 || loaded_count(lane) == 0) continue;
    kind = next_round(*weapon, lane);
    if (station->lanes[side].muzzle) muzzle = station->lanes[side].muzzle.get();
    // Stops at the first lane that could fire at once. If none is ready, the last one with rounds
    // and a working barrel stays chosen; if there is none of these either, the weapon's own kind
    // and muzzle do.
    if (!lane.hot && lane.reload <= 0 && lane.timer <= 0) break;
  }
  const Round round = Arms::round_profile(*weapon->stats, kind, weapon->high_arc);
  const Transform& pose = muzzle->world();
  // Takes the same speed and hull motion as emit_round(), but no scatter.
  return Expected{pose.origin, -normalized(pose.basis[2]) * round.speed + parts_.body.linear_velocity(),
                  round};
}

bool Gunnery::select_ammo(RoundKind kind) {
  WeaponState* weapon = state(active_gun);
  if (!weapon || weapon->machine_gun() || !parts_.carrier.operation_fault().empty() ||
      weapon->stock.count(kind) < 1)
    return false;
  // Choosing the same kind again succeeds without costing a reload.
  if (weapon->kind == kind) return true;
  if (weapon->automatic()) {
    if (std::ranges::find(Auto::AMMO, kind) == Auto::AMMO.end()) return false;
    // The lanes are emptied while the old kind is still set and begin to reload after the change.
    for (FeedLane& lane : weapon->lanes) unload(*weapon, lane, false);
  }
  weapon->kind = kind;
  // A hand-loaded gun starts no new loading here: its next shot simply takes the new kind.
  if (weapon->autoloader >= 0) begin_reload(*weapon, kind);
  for (FeedLane& lane : weapon->lanes) start_lane_reload(*weapon, lane);
  parts_.events.crew_voice_event.emit({.event = "ammo_changed", .gun = active_gun, .ammo = kind});
  return true;
}

}  // namespace tess
