#include "battle/crews/ai_fire_control.hpp"

#include <algorithm>
#include <cmath>

#include "ballistics/projectile.hpp"
#include "engine/core/kind_table.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr double SELECTION_SECONDS = 0.56;
constexpr double GUN_REACH = 232, AUTO_REACH = 142, MACHINE_GUN_REACH = 82;  // m
constexpr const char* NO_WEAPON = "无可用武器、乘员或弹药";

// It takes a gunner some seconds to get the measure of a new target, so his first rounds may miss.
constexpr double SETTLING_SECONDS = 10;
constexpr double NEW_TARGET = 8;  // times the error that he has later
constexpr double MISLED = 0.35;   // share of the lead

// Of a vehicle, about twice as long as wide, across a line that has `right` to its right.
double half_outline(double width, const Vec3& heading, const Vec3& right) {
  return width * (0.5 + 0.5 * std::abs(dot(heading, right)));
}

using enum RoundKind;
constexpr std::array COMPACT{HE, APHE, AP, APCBC, AP_TRACER, HESH, APDS, HEAT, APFSDS, APCR};
constexpr std::array FLANK{APHE, APCBC, HESH, APFSDS, AP, APDS, HEAT, AP_TRACER, APCR, HE};
constexpr std::array USUAL{APFSDS, HEAT, APDS, APCBC, AP, APHE, APCR, AP_TRACER, HESH, HE};
constexpr std::array NEVER_CHOSEN{SMOKE, MG, MG_AP, MG_TRACER};
static_assert(every_kind<RoundKind>([](RoundKind kind) {
                const auto in = [&](const auto& list) { return std::ranges::count(list, kind) == 1; };
                return in(NEVER_CHOSEN) || (in(COMPACT) && in(FLANK) && in(USUAL));
              }),
              "a kind of round that gunners don't know");

// Degrees to the right and up in a frame that looks along −z.
Vec2 bearing(const Transform& frame, const Vec3& way) {
  const Vec3 local = glm::transpose(orthonormalized(frame.basis)) * way;
  return {degrees(std::atan2(local.x, -local.z)), degrees(std::atan2(local.y, std::hypot(local.x, local.z)))};
}

bool lane_ready(const Gunnery& guns, const FeedLane& lane) {
  return guns.lane_health(lane) > 0 && guns.loaded_count(lane) > 0 && !lane.hot && lane.reload <= 0 &&
         lane.timer <= 0;
}

int useful_rounds(const WeaponState& weapon) {
  int count = 0;
  for (const auto& [kind, rounds] : weapon.stock.kinds()) count += kind == SMOKE ? 0 : rounds;
  return count;
}

}  // namespace

void AiFireControl::begin_target(const Vec2& bias) {
  aim_bias_ = bias;
  wobble_ = Vec2(0.0);
  failures = deflections = 0;
  next_selection = next_solution_ = 0;
  settled_since_ = -1;
}

void AiFireControl::invalidate() {
  solution_.reset();
  solved_target_ = -1;
  quality = flight = 0;
  heading_problem = pitch_problem = can_line_up = allowed = false;
  blocked = {};
  settled_since_ = -1;
}

void AiFireControl::record_outcome(bool hit, bool penetrated) {
  if (hit) {
    failures = 0;
    deflections = penetrated ? 0 : std::min(4, deflections + 1);
    if (fired_.enemy) fired_.enemy->note_hit(fired_.place, fired_.kind, penetrated);
  } else {
    failures = std::min(4, failures + 1);
    aim_bias_ *= 0.6;
  }
  next_solution_ = 0;
}

// ---- Every step

void AiFireControl::assess(Vehicle& tank, const Contact* contact, const Temperament& crew, bool opening,
                           const Sight& sight) {
  allowed = false;
  const bool live = contact && sight.now - contact->time <= Perception::SIGHT_LIFE;
  if (sight.now >= next_selection) {
    next_selection = sight.now + SELECTION_SECONDS;
    select_weapon(tank, live ? contact : nullptr);
  }
  if (!live) {
    if (solution_ || solved_target_ >= 0) invalidate();
    reason = contact ? "目标已失去视线" : "未发现目标";
    return;
  }
  if (sight.now >= next_solution_ || contact->combat_id != solved_target_) {
    next_solution_ = sight.now + 0.23 + 0.08 * crew.reaction + solve_stagger;
    solve(tank, *contact, crew, opening, sight);
  }
  if (solution_) tank.aim_target = *solution_;
}

// ---- Which weapon, and what it fires

int AiFireControl::best_gun(const Vehicle& tank, const Contact* target) const {
  int best = NONE;
  double most = -INF;
  for (const WeaponState& gun : tank.gunnery.states) {
    const int rounds = useful_rounds(gun);
    if (gun.machine_gun() || rounds == 0 || !tank.gunnery.gun_failure(gun.id).empty()) continue;
    double score = 0.22 * gun.gun.real("size") + std::min(13.0, 0.65 * rounds) + (gun.id == weapon ? 12 : 0);
    if (target) {
      if (gun.automatic()) score += target->distance < 62 && target->width < 3.1 ? 20 : -10;
      if (target->distance > 95) score += 0.065 * gun.stats->speed;
    }
    score -= std::min(15.0, 2 * gun.cooldown);
    if (score <= most) continue;
    most = score;
    best = gun.id;
  }
  return best;
}

void AiFireControl::select_weapon(Vehicle& tank, const Contact* target) {
  int next = best_gun(tank, target);
  tank.gunnery.active_gun = std::max(0, next);
  if (next > 0) {
    if (target) select_ammo(tank, *target);
  } else {
    next = tank.gunnery.usable_machine_gun();
    if (next == BOW_GUN && !tank.gunnery.bow_fault().empty()) next = NONE;
    if (next == NONE && target && target->distance < MACHINE_GUN_REACH) open_cupola(tank);
  }
  if (next == weapon) return;
  weapon = next;
  futile = harmless = false;
  invalidate();
  next_solution_ = 0;
}

// The gunner of a cupola stands in its hatch.
void AiFireControl::open_cupola(Vehicle& tank) const {
  for (const int gun : tank.gunnery.machine_guns) {
    if (tank.gunnery.gun_failure(gun) != "请打开对应指挥塔舱门") continue;
    const int cupola = int(WeaponLayout::gun(tank.design(), gun).dict("mg").whole("cupola_id"));
    const auto station = tank.model.roof.hatches.find(cupola);
    if (station == tank.model.roof.hatches.end()) return;
    const auto* cover = station->second.art.cover(0);
    if (cover && !cover->opened) tank.hatches.command(cupola, 0, true);
    return;
  }
}

void AiFireControl::select_ammo(Vehicle& tank, const Contact& target) {
  const WeaponState* gun = tank.gunnery.current_weapon();
  if (!gun || (gun->cooldown > 0.3 && gun->kind != SMOKE && gun->stock.count(gun->kind) > 0)) return;
  const Vec3 way = normalized(tank.world_position() - target.center);
  const bool side = std::abs(dot(target.heading, way)) < 0.5, bounces = deflections >= 2;
  const auto& order = target.width < 2.55 && !bounces           ? COMPACT
                      : side && target.width < 3.12 && !bounces ? FLANK
                                                                : USUAL;
  const Experience& enemy = experience(tank, target);
  auto trusted = order;  // the last one stays the last resort
  std::ranges::stable_sort(trusted.begin(), trusted.end() - 1, {},
                           [&](RoundKind kind) { return enemy.doubts(kind); });
  for (const RoundKind kind : trusted) {
    if (tank.gunnery.select_ammo(kind)) return;
  }
}

Experience& AiFireControl::experience(const Vehicle& tank, const Contact& target) {
  const double facing = dot(target.heading, normalized(tank.world_position() - target.center));
  return known_[{target.combat_id, facing > 0.5 ? 1 : facing < -0.5 ? -1 : 0}];
}

bool AiFireControl::uses_machine_gun(const Vehicle& tank) const {
  const WeaponState* gun = tank.gunnery.state(weapon);
  return !gun || gun->machine_gun();  // the one in the bow has no state
}

bool AiFireControl::nothing_helps(const Vehicle& tank, const Experience& enemy) const {
  if (uses_machine_gun(tank)) return enemy.useless(MG);
  return std::ranges::all_of(tank.gunnery.state(weapon)->stock.kinds(), [&](const auto& entry) {
    return entry.first == SMOKE || entry.second == 0 || enemy.useless(entry.first);
  });
}

// ---- Where to aim

// Where he has not been unlucky yet, as far as he sees it from here.
void AiFireControl::choose_place(Vehicle& tank, const Contact& target, const Vec3& muzzle,
                                 const Sight& sight) {
  const Vec3 right = normalized(cross(target.point - muzzle, UP));
  const double half = half_outline(target.width, target.heading, right);
  Experience& enemy = experience(tank, target);
  for (const std::size_t place : {enemy.place(), std::size_t(0)}) {
    const Vec2 aside = Experience::PLACES[place];
    laid_ = {&enemy, place, target.point + right * (aside.x * half) + UP * aside.y};
    blocked = sight.sensor.line_blocker(tank, muzzle, laid_.point, target.vehicle.get(), sight.smoke,
                                        sight.friends);
    if (blocked.empty()) return;
  }
}

std::optional<Gunnery::Expected> AiFireControl::sight_round(const Vehicle& tank, int weapon) {
  if (weapon != BOW_GUN) return tank.gunnery.sight_round(weapon);
  const Node3D* muzzle = tank.model.modules.bow_muzzle.get();
  if (!muzzle) return {};
  const Transform pose = muzzle->world();
  const Vec3 speed = -normalized(pose.basis[2]) * Gunnery::BOW_ROUND.speed;
  return Expected{pose.origin, speed + tank.linear_velocity(), Gunnery::BOW_ROUND};
}

AiFireControl::Envelope AiFireControl::envelope(const Vehicle& tank, const Round& round,
                                                const Contact& target, const Temperament& crew) const {
  const bool machine = weapon == BOW_GUN || round.machine_gun;
  const WeaponState* gun = tank.gunnery.state(weapon);
  const bool automatic = !machine && gun && gun->automatic();
  const bool blunt = round.kind == HE || round.kind == HESH;
  const double time = (machine     ? 0.76
                       : automatic ? 0.96
                                   : 1.22) *
                      lerp(0.84, 1.19, crew.skill) * clamp(target.width / 2.95, 0.74, 1.12) *
                      (blunt ? 0.94 : 1) * lerp(0.92, 1.05, clamp(round.caliber / 100, 0, 1));
  const double flown = round.drag <= 0.00001 ? round.speed * time
                                             : round.speed * (1 - std::exp(-round.drag * time)) / round.drag;
  return {std::min(flown, machine ? MACHINE_GUN_REACH : automatic ? AUTO_REACH : GUN_REACH), time};
}

void AiFireControl::solve(Vehicle& tank, const Contact& target, const Temperament& crew, bool opening,
                          const Sight& sight) {
  solved_target_ = target.combat_id;
  solution_.reset();
  quality = reach = flight = 0;
  heading_problem = pitch_problem = can_line_up = false;
  blocked = {};
  const auto round = weapon == NONE ? std::nullopt : sight_round(tank, weapon);
  if (!round) {
    reason = NO_WEAPON;
    return;
  }
  const Vec3 way = target.point - round->origin;
  const double gap = length(way);
  const Envelope limit = envelope(tank, round->round, target, crew);
  reach = limit.reach;
  check_limits(tank, way);
  solution_ = target.point;
  if (opening && gap > lerp(58, 92, crew.attack)) {
    reason = "驶离出生区，保留远距离弹药";
    return;
  }
  if (gap > reach) {
    reason = "超过当前弹种有效射程";
    return;
  }
  choose_place(tank, target, round->origin, sight);
  if (!blocked.empty()) {
    reason = blocked;
    return;
  }
  futile = nothing_helps(tank, *laid_.enemy);
  harmless = futile && uses_machine_gun(tank);

  const double unsure = unfamiliar(target, sight.now);
  const Vec3 ahead = normalized(laid_.point - round->origin);
  const Vec3 aimed = misjudged(tank, target, round->origin, crew, unsure, sight);
  auto launch = Projectile::aim_solution(aimed, round->round, tank.linear_velocity());
  if (launch && dot(target.velocity, target.velocity) > 0.5) {
    const Vec3 led = aimed + target.velocity * (launch->time * (1 + MISLED * unsure * aim_bias_.x));
    if (const auto second = Projectile::aim_solution(led, round->round, tank.linear_velocity()))
      launch = second;
  }
  const Vec3 direction = launch ? normalized(launch->velocity) : ahead;
  if (!launch || launch->time > limit.time || direction.y > ahead.y + 0.17) {
    reason = "飞行时间或仰角超出直射条件";
    return;
  }
  check_limits(tank, direction * gap);
  solution_ = round->origin + direction * std::max(9.0, gap);
  if (heading_problem || pitch_problem) {
    can_line_up = heading_problem && !pitch_problem;
    reason = heading_problem ? "需要转动车体" : "目标超出可用高低射界";
    return;
  }
  const double motion = clamp(length(target.velocity) / 18, 0, 1);
  quality = clamp((1.04 - 0.47 * std::pow(launch->time / limit.time, 1.3) - 0.22 * motion) *
                      clamp(target.width / 3, 0.68, 1.2) * lerp(0.72, 1.0, target.clarity) *
                      lerp(0.82, 1.08, crew.skill),
                  0, 1);
  flight = launch->time;
  reason = "寻找合适的射击机会";
}

// 1 for a target that he has just found, and 0 once he has the measure of it. That lasts while it
// hides for a moment.
double AiFireControl::unfamiliar(const Contact& target, double now) {
  constexpr double MEMORY = 6;  // s
  if (target.combat_id != measured_.enemy || now - measured_.last > MEMORY)
    measured_ = {target.combat_id, target.first_seen, now};
  measured_.last = now;
  return std::exp((measured_.since - now) / SETTLING_SECONDS);
}

// Where the target seems to be, from the muzzle.
Vec3 AiFireControl::misjudged(Vehicle& tank, const Contact& target, const Vec3& muzzle,
                              const Temperament& crew, double unsure, const Sight& sight) {
  const Vec3 way = laid_.point - muzzle;
  const double gap = length(way);
  double measured = gap, gain = 1;
  if (!uses_machine_gun(tank)) {
    const auto ranger = tank.optics.rangefinder(weapon, laid_.point);
    if (ranger && ranger->axis &&
        sight.sensor
            .line_blocker(tank, ranger->axis->world_position(), laid_.point, target.vehicle.get(),
                          sight.smoke, sight.friends)
            .empty()) {
      const double precision = ranger->stats.precision / std::max(0.4, ranger->health);
      measured = std::max(1.0, std::round(gap / precision) * precision);
      gain = ranger->laser ? 0.68 : 0.86;
    }
  }
  const double steady = std::min(1.4, 0.0066 * gap) * lerp(1.18, 0.53, crew.skill) * gain;
  // That is how well he does at rest and once he has the measure of his target.
  const double haste = 1 + 0.1 * std::abs(tank.speed_kph) / 3.6 + (sight.under_fire ? 0.5 : 0) +
                       (sees_through_sight(tank) ? 0 : 1.5);
  const Vec2 error = steady * (aim_bias_ * (haste + NEW_TARGET * unsure) + wobble_ * haste);
  error_ = std::max(std::abs(error.x), steady);
  const Vec3 ahead = way / std::max(gap, 1e-6), right = normalized(cross(ahead, UP));
  return ahead * measured + right * error.x + UP * (error.y * 0.55);
}

// A gun without any sight has open ones, which don't break.
bool AiFireControl::sees_through_sight(const Vehicle& tank) const {
  const auto sights = tank.optics.sights(weapon);
  return sights.empty() || std::ranges::any_of(sights, [&](const Optics::Sight& sight) {
           return tank.optics.sight_fault(sight).empty();
         });
}

void AiFireControl::check_limits(const Vehicle& tank, const Vec3& way) {
  heading_problem = pitch_problem = false;
  if (weapon == BOW_GUN) {
    const Vec2 turn = bearing(tank.model.modules.bow_muzzle->world(), way);
    heading_problem = std::abs(turn.x) > degrees(0.055);
    pitch_problem = std::abs(turn.y) > degrees(0.04);
    return;
  }
  const GunFrame* frame = tank.body.gun(weapon);
  if (frame && frame->coax_id) frame = tank.body.gun(frame->coax_id);
  const WeaponState* owner = frame ? tank.gunnery.state(frame->id) : nullptr;
  if (!owner) return;

  const auto mount = tank.report.traverses.find(frame->host);
  const bool powered =
      !owner->machine_gun() && mount != tank.report.traverses.end() &&
      tank.gunnery.aim_rate(mount->second.drive, mount->second.hand_speed, mount->second.speed) > 0.05;
  const Vec2& arc = owner->stats->yaw_arc;
  const double round = -bearing(frame->outer.mount->world(), way).x;  // arcs count to the left
  heading_problem = !powered && (round < arc.x - 1 || round > arc.y + 1);

  const auto group = tank.gunnery.pitch_groups.find(owner->stats->pitch_owner);
  if (group == tank.gunnery.pitch_groups.end()) return;
  const double up = bearing(frame->outer.yaw->world(), way).y;
  const int drive = owner->stats->drive;
  const bool stuck = drive >= 0 && tank.condition.module_efficiency(drive) == 0;
  pitch_problem = up < group->second.low - 0.8 || up > group->second.high + 0.8 ||
                  (stuck && std::abs(up - group->second.angle) > 0.9);
}

// ---- The trigger

bool AiFireControl::refuse(std::string_view why, bool settled) {
  if (!why.empty()) reason = why;
  if (!settled) settled_since_ = -1;
  return false;
}

std::string AiFireControl::not_ready(const Vehicle& tank) const {
  const Gunnery& guns = tank.gunnery;
  if (weapon == BOW_GUN) {
    if (std::string fault = guns.bow_fault(); !fault.empty()) return fault;
    return guns.bow_cooldown > 0 ? "车体机枪装填中" : "";
  }
  if (std::string fault = guns.gun_failure(weapon); !fault.empty()) return fault;
  const WeaponState& gun = *guns.state(weapon);
  const bool empty =
      gun.machine_gun() ? gun.stock.total() == 0 : gun.kind == SMOKE || gun.stock.count(gun.kind) == 0;
  if (empty) return "未选中可用弹药";
  if (!gun.automatic()) return gun.cooldown > 0 ? "火炮装填中" : "";
  if (gun.burst_wait > 0) return "等待供弹机构";
  const auto lanes = guns.firing_order(gun);
  const bool ready =
      std::ranges::any_of(lanes, [&](int side) { return lane_ready(guns, gun.lanes[std::size_t(side)]); });
  return ready ? "" : "装填、供弹或冷却中";
}

std::string_view AiFireControl::obstruction(Vehicle& tank, const Contact& target, const Expected& round,
                                            const Vec3& muzzle, const Sight& sight) const {
  Perception& sensor = sight.sensor;
  const Vehicle* enemy = target.vehicle.get();
  constexpr double FORESEEN = 0.85;  // of the flight; he can't know that it will end too low
  std::string_view found = sensor.line_blocker(tank, muzzle, laid_.point, enemy, sight.smoke, sight.friends);
  if (found.empty() && endangers_friends(tank, muzzle, sight.friends)) found = "友军挡住弹道";
  const auto flies = [&](const Vec3& from) {
    return sensor.flight_blocker(tank, from, round.velocity, round.round, FORESEEN * flight, enemy,
                                 sight.friends);
  };
  if (found.empty()) found = flies(round.origin);
  const WeaponState* gun = tank.gunnery.state(weapon);
  if (!found.empty() || !gun || gun->lanes.size() != 2 || gun->mode != WeaponState::TOGETHER) return found;
  WeaponStation* station = tank.model.weapon(weapon);
  for (const int side : tank.gunnery.firing_order(*gun)) {
    const Node3D* other = station ? station->lanes[std::size_t(side)].muzzle.get() : nullptr;
    if (!other || !lane_ready(tank.gunnery, gun->lanes[std::size_t(side)]) ||
        distance(other->world_position(), round.origin) < 0.01)
      continue;
    if (found = flies(other->world_position()); !found.empty()) return found;
  }
  return found;
}

// A friend so near the line, or behind the target, that a poor shot would strike him.
bool AiFireControl::endangers_friends(const Vehicle& tank, const Vec3& muzzle, const Friends& friends) const {
  constexpr double BEYOND = 30, MARGIN = 0.3, BARREL = 8;  // m
  const Vec3 way = laid_.point - muzzle, ahead = normalized(way), right = normalized(cross(ahead, UP));
  const double gap = length(way);
  const double scatter = error_ / gap + tank.gunnery.spread(weapon);  // m per m
  return std::ranges::any_of(friends, [&](const Handle<Vehicle>& mate) {
    if (!mate || mate.get() == &tank) return false;
    const Vec3 there = mate->world_position() - muzzle;
    const double along = dot(there, ahead), aside = std::abs(dot(there, right));
    const double half = half_outline(Perception::width(*mate), mate->world().basis[2], right);
    if (along > 0 && along < gap + BEYOND && aside < half + MARGIN + scatter * along) return true;
    // Its barrel reaches farther than its hull, and is no body that a line of sight would meet.
    return length(there) < gap + BARREL && aside < BARREL && mate->damage.trace_round(muzzle, ahead, gap);
  });
}

bool AiFireControl::fire_when_ready(Vehicle& tank, const Contact& target, const Temperament& crew,
                                    double react_at, bool can_engage, const Sight& sight) {
  allowed = false;
  if (weapon == NONE) return refuse({});
  if (sight.now < react_at || (target.samples < 2 && target.distance > 42))
    return refuse("正在确认目标", true);
  if (flight <= 0 || !blocked.empty()) return refuse({});
  if (!can_engage) return refuse("当前优先机动或作业");
  const double own_speed = std::abs(tank.speed_kph) / 3.6;
  if (quality - clamp(0.045 * own_speed, 0, 0.38) < (target.distance < 36 ? 0.35 : 0.45))
    return refuse("瞄准机会不足，等待减速或换位");
  if (const std::string wait = not_ready(tank); !wait.empty()) return refuse(wait, true);

  const auto round = sight_round(tank, weapon);
  if (!round || !solution_) return refuse({});
  const WeaponState* gun = tank.gunnery.state(weapon);
  Vec3 muzzle = round->origin, direction = normalized(round->velocity - tank.linear_velocity());
  if (gun && !gun->automatic()) {
    const Node3D& marker = *tank.gunnery.muzzle_for(weapon);
    muzzle = marker.world_position();
    direction = -normalized(marker.world().basis[2]);
  }
  const double tolerance =
      clamp(0.37 * target.width / std::max(10.0, distance(muzzle, target.point)), 0.0045, 0.034);
  const double off = std::acos(clamp(dot(direction, normalized(*solution_ - muzzle)), -1, 1));
  if (off > tolerance) return refuse("炮口尚未对准");
  if (settled_since_ < 0) settled_since_ = sight.now;
  if (sight.now - settled_since_ < lerp(0.26, 0.09, crew.skill) || sight.now < next_attempt_)
    return refuse("正在完成瞄准", true);
  if (const std::string_view found = obstruction(tank, target, *round, muzzle, sight); !found.empty()) {
    blocked = found;
    return refuse(found);
  }

  next_attempt_ = sight.now + lerp(0.21, 0.1, crew.burst);
  allowed = weapon == BOW_GUN ? tank.gunnery.fire_bow() : tank.gunnery.fire(weapon);
  if (allowed) {
    fired_ = laid_;
    fired_.kind = round->round.machine_gun || weapon == BOW_GUN ? MG : round->round.kind;
  }
  const std::string& fault = tank.gunnery.last_fire_fault;
  reason = allowed ? "直射条件满足" : fault.empty() ? "武器未就绪" : fault;
  return allowed;
}

}  // namespace tess
