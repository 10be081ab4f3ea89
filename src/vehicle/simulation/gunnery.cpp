#include "vehicle/simulation/gunnery.hpp"

#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr double ALONE = 0.91, LED = 0.09;  // how well gunners and drivers work; and what a commander adds
constexpr double LID_OPEN = 0.72;           // of the way, for a gun that fires out of a hatch

}  // namespace

// ---- Rounds by kind

int RoundStock::count(RoundKind kind) const {
  for (const auto& [known, count] : kinds_)
    if (known == kind) return count;
  return 0;
}

int RoundStock::total() const {
  int sum = 0;
  for (const auto& [kind, count] : kinds_) sum += count;
  return sum;
}

void RoundStock::add(RoundKind kind, int count) {
  for (auto& [known, left] : kinds_) {
    if (known == kind) {
      left = std::max(0, left + count);
      return;
    }
  }
  kinds_.emplace_back(kind, std::max(0, count));
}

std::optional<RoundKind> RoundStock::first() const {
  for (const auto& [kind, count] : kinds_)
    if (count > 0) return kind;
  if (kinds_.empty()) return {};
  return kinds_[0].first;
}

// ---- Setting up

Gunnery::Gunnery(const Parts& parts)
    : ammo(parts.report.ammo), stowage(parts.frames.context(), parts.report, parts.spent), parts_(parts) {
  setup();
}

void Gunnery::setup() {
  const Dict& design = parts_.frames.design();
  const Dict controls = design.dict(Design::CONTROL_FIELD);
  const Design::ControlSpeed speed = Design::control_speed(design);
  drive_scale_ = Vec2(speed.traverse, speed.elevation) / 100.0;
  link = WeaponLink(controls["mode"].whole(0, 0, 2));
  for (const Value& gun : controls.array("guns")) linked.push_back(int(gun.whole()));
  for (const TurretFrame& turret : parts_.frames.turrets()) turret_angles[turret.id] = 0;

  for (const Dict& part : records(design, "modules")) {
    const Module& module =
        modules_.emplace_back(module_kind(part), host_of(part), WeaponLayout::powered(part));
    if (module.kind != ModuleKind::HULL_MG) continue;
    bow_ammo += int(part.real("capacity"));
    if (bow_index < 0) bow_index = int(modules_.size()) - 1;
  }
  for (const Dict& gun : records(design, "guns")) add_weapon(gun);
  for (const auto& [module, rounds] : stowage.magazines) {
    WeaponState* weapon = state(stowage.gun_of(module));
    if (!weapon) continue;
    for (const StowedRound& round : rounds) weapon->stock.add(round.kind, 1);
  }
  for (WeaponState& weapon : states) {
    weapon.kind = weapon.load_kind = weapon.stock.first().value_or(RoundKind::AP);
    if (weapon.autoloader < 0) continue;
    const Dict loader = design.array("modules").dict(weapon.autoloader);
    weapon.loader_slots = Ammo::loader_slots(module_kind(loader), weapon.gun.real("size"));
    const Magazine& ready = stowage.magazines[weapon.autoloader];
    if (!ready.empty())
      weapon.kind = weapon.load_kind = ready[0].kind;
    else if (weapon.stock.count(weapon.kind) > 0)
      begin_reload(weapon, weapon.kind);
  }
}

void Gunnery::add_weapon(const Dict& gun) {
  WeaponState weapon;
  weapon.id = int(gun.whole("id"));
  weapon.gun = gun;
  weapon.group = int(gun.whole("group"));
  weapon.cupola = int(gun.dict("mg").whole("cupola_id"));
  weapon.stats = &parts_.report.weapons.at(weapon.id);
  weapon.barrel_key = {PartKind::BARREL, weapon.id};
  weapon.breech_key = {PartKind::BREECH, weapon.id};
  weapon.autoloader = weapon.stats->autoloader;
  if (weapon.machine_gun()) {
    const MG::Stock stock = MG::stock(gun);
    weapon.stock.offer(RoundKind::MG, stock.ball);
    weapon.stock.offer(RoundKind::MG_AP, stock.piercing);
    weapon.stock.offer(RoundKind::MG_TRACER, stock.tracer);
    const bool preferred = gun.dict("mg").flag("preferred", gun.flag("primary"));
    machine_guns.insert(preferred ? machine_guns.begin() : machine_guns.end(), weapon.id);
  } else {
    if (active_gun == 0 || gun.flag("primary")) active_gun = weapon.id;
    for (const RoundKind kind : Arms::ammo_types(gun)) weapon.stock.offer(kind);
  }
  const std::vector<int>& feeds = weapon.stats->feed_capacities;
  if (weapon.stats->kind == WeaponKind::AUTOCANNON && feeds.size() > 1)
    weapon.mode = WeaponState::Mode(gun.dict("auto")["mode"].whole(0, 0, 3));
  for (int side = 0; side < int(feeds.size()); ++side) {
    FeedLane lane{.side = side,
                  .barrel_key = {PartKind::BARREL, weapon.id, side},
                  .breech_key = {PartKind::BREECH, weapon.id, side},
                  .feed_key = {PartKind::FEED, weapon.id, side},
                  .capacity = feeds[side]};
    if (weapon.machine_gun() &&
        (MG::mount(gun) == MG::BALL || WeaponLayout::cupola_mount(parts_.frames.context(), gun)))
      lane.mount_key = {PartKind::MG_MOUNT, weapon.id, 0};
    weapon.lanes.push_back(std::move(lane));
  }
  PitchGroup& group = pitch_groups[weapon.stats->pitch_owner];
  group.ids.push_back(weapon.id);
  group.low = std::max(group.low, weapon.stats->depression);
  group.high = std::min(group.high, weapon.stats->elevation);
  states.push_back(std::move(weapon));
}

void Gunnery::fill_lanes() {
  for (WeaponState& weapon : states) {
    weapon.initial_gunner = weapon.gunner;
    for (FeedLane& lane : weapon.lanes) refill(weapon, lane);
  }
}

// ---- Who is who

const WeaponState* Gunnery::state(int gun) const {
  const auto found = std::ranges::find(states, gun, &WeaponState::id);
  return found == states.end() ? nullptr : &*found;
}
WeaponState* Gunnery::state(int gun) {
  return const_cast<WeaponState*>(std::as_const(*this).state(gun));
}

void Gunnery::refresh_crew(std::span<const CrewMember> roster, const Staffing::Health& health) {
  for (WeaponState& weapon : states) {
    const Staffing::GunRates rates = Staffing::weapon_efficiency(roster, health, weapon.id);
    weapon.gunner = rates.gunner;
    weapon.loader = rates.loader;
  }
}

double Gunnery::coordination() const {
  return ALONE + LED * parts_.condition.rates[int(Duty::COMMANDER)];
}

int Gunnery::sight_weapon() const {
  return active_gun != 0 ? active_gun : usable_machine_gun();
}

bool Gunnery::high_arc(int gun) const {
  const WeaponState* weapon = state(gun);
  return weapon && weapon->high_arc;
}

void Gunnery::set_high_arc(int gun, bool enabled) {
  WeaponState* weapon = state(gun);
  if (weapon && !weapon->automatic() && weapon->stats->family == GunFamily::HOWITZER)
    weapon->high_arc = enabled;
}

bool Gunnery::module_gone(int module) const {
  const TurretFrame* turret = parts_.frames.turret(modules_[module].host);
  return turret && turret->thrown;
}

int Gunnery::lose_rounds(int store, int count) {
  const auto magazine = stowage.magazines.find(store);
  if (magazine == stowage.magazines.end()) return 0;
  const int lost = std::min(count, int(magazine->second.size()));
  WeaponState* weapon = state(stowage.gun_of(store));
  for (int i = 0; i < lost; ++i) {
    const RoundKind kind = stowage.remove(store, int(magazine->second.size()) - 1);
    if (weapon) weapon->stock.add(kind, -1);
  }
  ammo = std::max(0, ammo - lost);
  if (lost > 0) show_store(store);
  return lost;
}

void Gunnery::show_store(int module) {
  parts_.model.modules.lay_rounds(module, stowage.magazines[module]);
}

// ---- One step

void Gunnery::operate(double seconds) {
  aim_motion = Vec2(0.0);
  bow_cooldown = std::max(0.0, bow_cooldown - seconds);
  if (!parts_.carrier.operation_fault().empty()) return;
  for (WeaponState& weapon : states)
    if (weapon.automatic())
      tick_lanes(weapon, seconds);
    else
      tick_main_gun(weapon, seconds);
  if (const std::optional<Vec3> target = parts_.carrier.aim()) aim_at(*target, seconds);
}

// ---- Why not

bool Gunnery::needs_hatch(const WeaponState& weapon) const {
  return weapon.cupola != 0 && parts_.condition.efficiency({PartKind::CUPOLA_BRACKET, weapon.cupola}) > 0 &&
         parts_.carrier.hatch_opening(weapon.cupola) < LID_OPEN;
}

std::string Gunnery::gun_failure(int gun) const {
  if (const std::string fault = parts_.carrier.operation_fault(); !fault.empty()) return fault;
  const WeaponState* weapon = state(gun);
  if (!weapon) return {};
  const Condition& condition = parts_.condition;
  if (needs_hatch(*weapon)) return "请打开对应指挥塔舱门";
  if (weapon->cupola != 0 && condition.efficiency({PartKind::CUPOLA_BRACKET, weapon->cupola}) == 0)
    return "机枪支架失效";
  if (weapon->automatic()) {
    if (weapon->gunner <= Condition::UNMANNED)
      return weapon->machine_gun() ? "对应岗位乘员无法操作" : "炮手无法操作";
    const auto works = [&](int lane) { return lane_health(weapon->lanes[lane]) > 0; };
    return std::ranges::any_of(firing_order(*weapon), works) ? "" : "自动武器的供弹或机件失效";
  }
  if (condition.efficiency(weapon->barrel_key) == 0) return "炮管失效";
  if (condition.efficiency(weapon->breech_key) == 0) return "炮闩失效";
  if (weapon->autoloader >= 0) {
    if (autoloader_failed(*weapon)) return "自动装弹机失效";
    if (weapon->load_progress > 0 && !parts_.carrier.electrical_online()) return "自动装填暂停 · 断电";
  }
  return weapon->gunner <= Condition::UNMANNED ? "炮手无法操作" : "";
}

// ---- Several guns on one trigger

bool Gunnery::set_link(int mode) {
  if (mode < 0 || mode > int(WeaponLink::FIRE) || linked.size() < 2) return false;
  link = WeaponLink(mode);
  return true;
}

int Gunnery::fire_linked(bool automatic_only) {
  const auto may = [&](int gun) {
    const WeaponState* weapon = state(gun);
    return weapon && (weapon->automatic() || !automatic_only);
  };
  if (!current_weapon()) return 0;
  const int active = active_gun;
  int fired = may(active) && fire(active);
  if (!player_controls || link != WeaponLink::FIRE || std::ranges::find(linked, active) == linked.end())
    return fired;
  const std::string fault = last_fire_fault;
  for (const int gun : linked)
    if (gun != active && may(gun)) fired += fire(gun);
  last_fire_fault = fired ? "" : fault;
  return fired;
}

int Gunnery::fire_group(bool automatic_only) {
  const WeaponState* active = current_weapon();
  if (!active || active->machine_gun()) return 0;
  const int group = active->group;
  if (group == 0) return (active->automatic() || !automatic_only) && fire(active_gun);
  int fired = 0;
  for (const WeaponState& weapon : states) {
    if (weapon.machine_gun() || weapon.group != group || (automatic_only && !weapon.automatic())) continue;
    fired += fire(weapon.id);
  }
  return fired;
}

}  // namespace tess
