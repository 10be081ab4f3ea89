// Autocannons and machine guns: barrels with a feed each. And the machine gun in the bow.

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/simulation/gunnery.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/gun_clearance.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr double COOL = 0.48;                            // heat at which an overheated barrel fires again
constexpr double WORN_SLOWER = 0.75, WORN_HOTTER = 0.3;  // by how much, with parts that have all but failed
constexpr double ALONE = 0.37;                           // how fast a feed is filled without a loader
constexpr double BOW_INTERVAL = 0.15;                    // s between shots of the gun in the bow
constexpr double BOW_UNSKILLED = 0.49;                   // its pace with a gunner who can hardly serve it
constexpr int BOW_TRACERS = 3;                           // one in so many
constexpr double BARELY = 0.0001;

}  // namespace

const Round Gunnery::BOW_ROUND{.kind = RoundKind::MG,
                               .caliber = 9,
                               .speed = 96,
                               .drag = 0.16,
                               .pen = 37,
                               .damage = 5,
                               .machine_gun = true,
                               .color = hex_color("fff1ac")};

// ---- Lanes

std::vector<int> Gunnery::firing_order(const WeaponState& weapon) const {
  if (weapon.lanes.empty()) return {};
  if (weapon.lanes.size() == 1) return {0};
  switch (weapon.mode) {
    case WeaponState::ALTERNATING:
      return {weapon.next_side, 1 - weapon.next_side};
    case WeaponState::LEFT_ONLY:
      return {0};
    case WeaponState::RIGHT_ONLY:
      return {1};
    default:
      return {0, 1};
  }
}

double Gunnery::lane_health(const FeedLane& lane) const {
  if (lane.capacity == 0) return 0;
  const Condition& condition = parts_.condition;
  return std::min({condition.efficiency(lane.barrel_key), condition.efficiency(lane.breech_key),
                   condition.efficiency(lane.feed_key),
                   condition.efficiency(lane.mount_key.value_or(lane.feed_key))});
}

int Gunnery::loaded_count(const FeedLane& lane) const {
  return lane.count + int(lane.loaded.size());  // one of them is always 0
}

RoundKind Gunnery::next_round(const WeaponState& weapon, const FeedLane& lane) const {
  if (!weapon.machine_gun()) return lane.loaded.empty() ? weapon.kind : lane.loaded.back().round.kind;
  const int plain = lane.count - lane.tracers;
  if (lane.tracers > 0 && (plain == 0 || lane.tracers >= lane.count * lane.tracer_share - BARELY))
    return RoundKind::MG_TRACER;
  if (lane.ap > 0 && (lane.ap == plain || lane.ap >= plain * lane.ap_share - BARELY)) return RoundKind::MG_AP;
  return RoundKind::MG;
}

void Gunnery::move_lane(const WeaponState& weapon, FeedLane& lane, double seconds) {
  if (lane.cycle <= 0) return;
  lane.cycle = std::max(0.0, lane.cycle - seconds);
  const double recovery = weapon.stats->recovery, phase = recovery > 0 ? lane.cycle / recovery : 0;
  if (WeaponStation* station = parts_.model.weapon(weapon.id))
    station->animate_lane(lane.side, lane.stroke * phase * phase, std::sin(phase * PI));
}

void Gunnery::tick_lanes(WeaponState& weapon, double seconds) {
  const WeaponProfile& stats = *weapon.stats;
  weapon.burst_wait = std::max(0.0, weapon.burst_wait - seconds);
  weapon.cooldown = weapon.cycle = 0;
  for (FeedLane& lane : weapon.lanes) {
    lane.timer = std::max(-seconds, lane.timer - seconds);
    lane.heat = std::max(0.0, lane.heat - seconds * stats.cooling);
    if (lane.heat <= COOL) lane.hot = false;
    move_lane(weapon, lane, seconds);
    if (lane.reload > 0 && weapon.gunner > Condition::UNMANNED && lane_health(lane) > 0) {
      lane.reload = std::max(0.0, lane.reload - seconds);
      if (lane.reload == 0) {
        refill(weapon, lane);
        if (weapon.machine_gun()) {
          parts_.events.weapon_mechanical.emit(weapon.id, "load_round");
        } else if (!lane.loaded.empty()) {
          parts_.events.crew_voice_event.emit(
              {.event = "reload_done", .gun = weapon.id, .ammo = next_round(weapon, lane)});
        }
      }
    }
    weapon.cooldown = weapon.cycle = std::max(weapon.cooldown, lane.reload);
  }
}

bool Gunnery::fire_lanes(WeaponState& weapon) {
  if (weapon.burst_wait > 0) return false;
  const WeaponProfile& stats = *weapon.stats;
  WeaponStation* station = parts_.model.weapon(weapon.id);
  bool fired = false;
  for (const int side : firing_order(weapon)) {
    FeedLane& lane = weapon.lanes[side];
    const double health = lane_health(lane);
    if (health == 0 || lane.hot || lane.timer > 0 || lane.reload > 0) continue;
    if (loaded_count(lane) == 0) {
      start_lane_reload(weapon, lane);
      continue;
    }
    const RoundKind kind = next_round(weapon, lane);
    if (weapon.machine_gun()) {
      if (kind == RoundKind::MG_AP) --lane.ap;
      if (kind == RoundKind::MG_TRACER) --lane.tracers;
      --lane.count;
    } else {
      lane.loaded.pop_back();
    }
    if (station) station->show_feed(side, loaded_count(lane));
    spend(weapon, lane, kind);
    Round round = Arms::round_profile(stats, kind);
    round.auto_side = side;
    round.shot_index = lane.shots_fired++;

    lane.stroke = free_stroke(weapon);
    lane.cycle = stats.recovery;
    lane.timer += stats.interval * (1 + WORN_SLOWER - WORN_SLOWER * health);
    lane.heat += stats.heat_per_shot * (1 + WORN_HOTTER - WORN_HOTTER * health);
    lane.hot = lane.heat >= 1;
    if (station) {
      station->animate_lane(side, lane.stroke, 0.68);
      if (station->lanes[side].muzzle)
        emit_round(weapon, round, *station->lanes[side].muzzle, parts_.condition.efficiency(lane.barrel_key));
    }
    fired = true;
    if (loaded_count(lane) == 0) start_lane_reload(weapon, lane);
    if (weapon.lanes.size() > 1 && weapon.mode == WeaponState::ALTERNATING) {
      weapon.next_side = 1 - side;
      weapon.burst_wait += 0.5 * stats.interval;
      break;
    }
  }
  return fired;
}

void Gunnery::start_lane_reload(const WeaponState& weapon, FeedLane& lane) {
  int reserve = weapon.machine_gun() ? weapon.stock.total() : weapon.stock.count(weapon.kind);
  for (const FeedLane& other : weapon.lanes) reserve -= loaded_count(other);
  if (reserve <= 0 || lane_health(lane) == 0) return;
  lane.reload = weapon.stats->reload / clamp(ALONE + (1 - ALONE) * weapon.loader, ALONE, 1);
  if (weapon.machine_gun()) parts_.events.weapon_mechanical.emit(weapon.id, "breech_open");
}

void Gunnery::refill(WeaponState& weapon, FeedLane& lane) {
  if (weapon.machine_gun()) {
    const int total = weapon.stock.total(), plain = weapon.stock.count(RoundKind::MG);
    const int piercing = weapon.stock.count(RoundKind::MG_AP),
              tracer = weapon.stock.count(RoundKind::MG_TRACER);
    const auto share = [&](int kind) {
      return int(std::round(double(lane.count) * kind / std::max(1, total)));
    };
    lane.count = std::min(lane.capacity, total);
    lane.tracers = share(tracer);
    const int unmarked = lane.count - lane.tracers;
    lane.ap = std::clamp(share(piercing), std::max(0, unmarked - plain), std::min(unmarked, piercing));
    lane.tracer_share = double(lane.tracers) / std::max(1, lane.count);
    lane.ap_share = double(lane.ap) / std::max(1, unmarked);
  } else {
    const Vec3 feed = feed_point(weapon, lane);
    for (const int module : stowage.stores(weapon.id)) {
      if (parts_.condition.module_efficiency(module) == 0) continue;
      Magazine& rounds = stowage.magazines[module];
      bool taken = false;
      for (int i = int(rounds.size()) - 1; i >= 0 && int(lane.loaded.size()) < lane.capacity; --i) {
        if (rounds[i].kind != weapon.kind) continue;
        parts_.spent.shift(stowage.round_mass(module, weapon.kind), stowage.place(module, rounds[i].at),
                           feed);
        lane.loaded.push_back({rounds[i], module});
        rounds.erase(rounds.begin() + i);
        taken = true;
      }
      if (taken) show_store(module);
    }
  }
  if (WeaponStation* station = parts_.model.weapon(weapon.id))
    station->show_feed(lane.side, loaded_count(lane));
}

double Gunnery::lane_round_mass(const WeaponState& weapon, RoundKind kind) const {
  return weapon.machine_gun() ? MG::round_mass(weapon.gun) : Ammo::mass(weapon.gun.real("size"), kind);
}

void Gunnery::spend(WeaponState& weapon, const FeedLane& lane, RoundKind kind, int rounds) {
  weapon.stock.add(kind, -rounds);
  ammo = std::max(0, ammo - rounds);
  parts_.spent.lose(lane_round_mass(weapon, kind) * rounds, feed_point(weapon, lane));
}

void Gunnery::unload(WeaponState& weapon, FeedLane& lane, bool discard) {
  if (weapon.machine_gun()) {
    if (discard) {
      spend(weapon, lane, RoundKind::MG, lane.count - lane.ap - lane.tracers);
      spend(weapon, lane, RoundKind::MG_AP, lane.ap);
      spend(weapon, lane, RoundKind::MG_TRACER, lane.tracers);
    }
    lane.count = lane.ap = lane.tracers = 0;
  }
  const Vec3 feed = feed_point(weapon, lane);
  std::set<int> changed;
  for (const FeedLane::Loaded& loaded : std::exchange(lane.loaded, {})) {
    const RoundKind kind = loaded.round.kind;
    if (discard || parts_.condition.module_efficiency(loaded.source) == 0) {
      spend(weapon, lane, kind);
      continue;
    }
    parts_.spent.shift(stowage.round_mass(loaded.source, kind), feed,
                       stowage.place(loaded.source, loaded.round.at));
    stowage.magazines[loaded.source].push_back(loaded.round);
    changed.insert(loaded.source);
  }
  for (const int module : changed) show_store(module);
  if (WeaponStation* station = parts_.model.weapon(weapon.id)) station->show_feed(lane.side, 0);
}

void Gunnery::discard_lane(int gun, int side) {
  WeaponState* weapon = state(gun);
  if (weapon && side >= 0 && side < int(weapon->lanes.size())) unload(*weapon, weapon->lanes[side], true);
}

Vec3 Gunnery::feed_point(const WeaponState& weapon, const FeedLane& lane) const {
  const WeaponStation* station = parts_.model.weapon(weapon.id);
  if (station && lane.side < int(station->lanes.size()) && station->lanes[lane.side].feed)
    return station->lanes[lane.side].feed->relative_to(parts_.frames).origin;
  return WeaponLayout::gun_pose(parts_.frames.context(), weapon.gun) *
         Auto::feed_pose(weapon.gun, lane.side).origin;
}

bool Gunnery::reload_autocannon() {
  WeaponState* weapon = state(active_gun);
  if (!weapon || !parts_.carrier.operation_fault().empty()) return false;
  bool begun = false;
  for (const int side : firing_order(*weapon)) {
    FeedLane& lane = weapon->lanes[side];
    if (loaded_count(lane) >= lane.capacity || lane.reload > 0) continue;
    start_lane_reload(*weapon, lane);
    begun |= lane.reload > 0;
  }
  return begun;
}

std::string Gunnery::autocannon_status(const WeaponState& weapon) const {
  std::string all;
  for (const FeedLane& lane : weapon.lanes) {
    if (!all.empty()) all += " · ";
    if (weapon.lanes.size() > 1) all += lane.side == 0 ? "左 " : "右 ";
    char text[48];
    if (lane_health(lane) == 0) {
      all += "损坏";
    } else if (lane.hot) {
      all += "过热";
    } else if (lane.reload > 0) {
      std::snprintf(text, sizeof text, "供弹 %.1fs", lane.reload);
      all += text;
    } else {
      all += std::to_string(loaded_count(lane)) + "/" + std::to_string(lane.capacity);
    }
  }
  return all;
}

// ---- Machine guns

bool Gunnery::can_fire_machine_gun(int gun) const {
  return state(gun)->stock.total() > 0 && gun_failure(gun).empty();
}

int Gunnery::usable_machine_gun() const {
  const std::optional<Vec3> target = parts_.carrier.aim();
  int first = 0;
  for (const int gun : machine_guns) {
    if (!can_fire_machine_gun(gun)) continue;
    if (!target || points_at(gun, *target)) return gun;
    if (first == 0) first = gun;
  }
  return first;
}

Gunnery::MachineGunReadout Gunnery::machine_gun_readout() const {
  int gun = usable_machine_gun();
  if (gun == 0 && bow_index >= 0) {
    const std::string fault = bow_fault();
    if (fault.empty() || machine_guns.empty()) return {.count = bow_ammo, .total = bow_ammo, .status = fault};
  }
  if (gun == 0 && !machine_guns.empty()) gun = machine_guns[0];
  if (gun == 0) return {.status = "未安装机枪"};
  const WeaponState& weapon = *state(gun);
  MachineGunReadout readout{.total = weapon.stock.total(), .status = gun_failure(gun)};
  if (!weapon.lanes.empty()) {
    const FeedLane& lane = weapon.lanes[0];
    readout.count = lane.count;
    readout.reload = lane.reload;
    readout.hot = lane.hot;
  }
  if (readout.status.empty())
    readout.status = readout.total == 0 ? "机枪弹已耗尽" : autocannon_status(weapon);
  return readout;
}

bool Gunnery::fire_machine_gun() {
  if (const int gun = usable_machine_gun(); gun != 0) return fire(gun);
  if (bow_index >= 0 && bow_fault().empty()) {
    last_fire_fault.clear();
    return fire_bow();
  }
  last_fire_fault = machine_gun_readout().status;
  return false;
}

std::string Gunnery::bow_fault() const {
  if (const std::string fault = parts_.carrier.operation_fault(); !fault.empty()) return fault;
  if (bow_ammo <= 0) return "机枪弹已耗尽";
  if (parts_.condition.rates[int(Duty::HULL_GUNNER)] <= Condition::UNMANNED) return "车体机枪手无人可用";
  return parts_.condition.module_efficiency(bow_index) == 0 ? "机枪安装座失效" : "";
}

bool Gunnery::fire_bow() {
  const Node3D* muzzle = parts_.model.modules.bow_muzzle.get();
  if (!muzzle || bow_cooldown > 0 || !bow_fault().empty()) return false;
  --bow_ammo;
  bow_cooldown =
      BOW_INTERVAL / ((BOW_UNSKILLED + (1 - BOW_UNSKILLED) * parts_.condition.rates[int(Duty::HULL_GUNNER)]) *
                      parts_.condition.module_efficiency(bow_index));
  Round round = BOW_ROUND;
  round.tracer = bow_ammo % BOW_TRACERS == 0;
  round.shot_index = bow_ammo;
  const Transform& pose = muzzle->world();
  parts_.events.fired.emit(
      {.start = pose.origin,
       .velocity = -normalized(pose.basis[2]) * round.speed + parts_.body.linear_velocity(),
       .shooter = &parts_.body,
       .round = round});
  return true;
}

}  // namespace tess
