#include "battle/crews/ai_fire_control.hpp"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "ballistics/projectile.hpp"
#include "engine/core/kind_table.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

// How often he chooses a weapon, and where to aim, in s: slow ones less often
constexpr double SELECTION_SECONDS = 0.56, SOLUTION_SECONDS = 0.23, SOLUTION_REACTION = 0.08;

// Which gun: the one with the most points
constexpr double FOR_CALIBER = 0.22;                      // for each mm
constexpr double FOR_ROUND = 0.65, FOR_ROUNDS_MOST = 13;  // left
constexpr double FOR_SAME = 12;                           // that he uses already
constexpr double FOR_AUTO_SMALL = 20, FOR_AUTO = -10;     // an autocannon, against the first of these
constexpr double SMALL_NEAR = 62, SMALL_WIDTH = 3.1;      // m: near and narrow targets
constexpr double FOR_SPEED = 0.065, FAR = 95;             // for each m/s of its rounds, beyond so many m
constexpr double FOR_RELOADING = -2, FOR_RELOADING_MOST = -15;  // for each s

// Which round
constexpr double COMPACT_WIDTH = 2.55;  // m: narrower targets have thin armour
constexpr double FLANK_WIDTH = 3.12;    // m: narrower ones have thin sides
constexpr double SIDE = 0.5;            // cosine to his front: he shows his side
constexpr int CHANGES = 2;              // rounds that bounced: now for thick armour
constexpr double TOO_LATE = 0.3;        // s until it is loaded: another one takes longer

// How far he fires, in m, and how long a round may fly, in s
constexpr double GUN_REACH = 232, AUTO_REACH = 142, MACHINE_GUN_REACH = 82;
constexpr double GUN_FLIGHT = 1.22, AUTO_FLIGHT = 0.96, MACHINE_GUN_FLIGHT = 0.76;
constexpr double FLIGHT_BY_SKILL[]{0.84, 1.19};                         // times
constexpr double FLIGHT_WIDTH = 2.95, FLIGHT_BY_WIDTH[]{0.74, 1.12};    // m; of the target, times
constexpr double FLIGHT_BLUNT = 0.94, FLIGHT_BY_CALIBER[]{0.92, 1.05};  // times, the second up to 100 mm
constexpr double STARTING_REACH[]{58, 92};  // while they leave their start, by attack
constexpr double STEEPEST = 0.17;           // above the line of sight, a metre

// How far off he aims
constexpr double ERROR_A_METRE = 0.0066, ERROR_MOST = 1.4;  // m
constexpr double ERROR_BY_SKILL[]{1.18, 0.53};              // times
constexpr double ERROR_LASER = 0.68, ERROR_RANGED = 0.86;   // times, with a rangefinder
constexpr double ERROR_UPWARD = 0.55;                       // of that sideways
constexpr double ERROR_MOVING = 0.1;                        // times more for each m/s of his own
constexpr double ERROR_HASTE = 0.5;                         // times more under fire
constexpr double ERROR_BLIND = 1.5;                         // times more without a sight
constexpr double LEARNS = 0.6;                              // of the error after a miss
// It takes a gunner some seconds to get the measure of a new target, so his first rounds may miss.
constexpr double SETTLING_SECONDS = 10;
constexpr double NEW_TARGET = 8;  // times the error that he has later
constexpr double MISLED = 0.35;   // share of the lead

// What a shot is worth, 0 … 1
constexpr double BEST = 1.04, WORSE_FAR = 0.47;                 // close by; less at the farthest
constexpr double WORSE_MOVING = 0.22;                           // less at a target that does …
constexpr double FAST = 18;                                     // … so many m/s
constexpr double USUAL_WIDTH = 3, WORTH_BY_WIDTH[]{0.68, 1.2};  // m; of the target, times
constexpr double WORTH_BY_CLARITY[]{0.72, 1.0}, WORTH_BY_SKILL[]{0.82, 1.08};  // times
constexpr double WORSE_DRIVING = 0.045, WORSE_DRIVING_MOST = 0.38;             // less for each m/s of his own
constexpr double WORTH_NEAR = 0.35, WORTH_FAR = 0.45, NEAR = 36;               // that he fires for; m

constexpr double SLOW_SECONDS = 5;                 // to bring the gun round, from which on the driver helps
constexpr double LATE_SECONDS = 12;                // … or somebody mends what should turn it
constexpr double SEES_WALL = 2, FORGETS_WALL = 6;  // s that something is in the way of each shot; and then
constexpr double GIVEN_UP = 10;  // s without firing at an enemy whom nothing pierces: then he tries again

// The trigger
constexpr double GLIMPSE_NEAR = 42;                                     // m, where a first glimpse is enough
constexpr double TOLERANCE_WIDTHS = 0.37, TOLERANCES[]{0.0045, 0.034};  // of the target; rad
constexpr double STEADY_SECONDS[]{0.26, 0.09};                          // on the target, by skill
constexpr double PAUSE_SECONDS[]{0.21, 0.1};                            // between shots, by temperament

constexpr const char* NO_WEAPON = "无可用武器、乘员或弹药";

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

// So near that the muzzle reaches past it: no gun can be laid there.
bool beside_barrel(const Vehicle& tank, int weapon, const Vec3& muzzle, const Vec3& point) {
  const GunFrame* gun = tank.body.gun(weapon);
  if (!gun) return false;
  const Vec3 pivot = gun->outer.pitch->world_position();
  return distance(pivot, point) < distance(pivot, muzzle);
}

// Where people who can still fight sit in it.
std::map<std::size_t, Vec3> seats(const Vehicle& vehicle) {
  std::map<std::size_t, Vec3> places;
  for (const HitZone& zone : vehicle.damage.damage.zones)
    if (zone.crew && zone.host >= 0 && zone.anchor && vehicle.condition.able(zone.key.station))
      places[Experience::seat(zone.key.station)] = zone.anchor->world() * zone.bounds.center();
  return places;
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
  heading_problem = pitch_problem = turns_slowly = bears_late = can_line_up = allowed = false;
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
    aim_bias_ *= LEARNS;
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
    next_solution_ = sight.now + SOLUTION_SECONDS + SOLUTION_REACTION * crew.reaction + solve_stagger;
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
    double score = FOR_CALIBER * gun.gun.real("size") + std::min(FOR_ROUNDS_MOST, FOR_ROUND * rounds) +
                   (gun.id == weapon ? FOR_SAME : 0);
    if (target) {
      if (gun.automatic())
        score += target->distance < SMALL_NEAR && target->width < SMALL_WIDTH ? FOR_AUTO_SMALL : FOR_AUTO;
      if (target->distance > FAR) score += FOR_SPEED * gun.stats->speed;
    }
    score += std::max(FOR_RELOADING_MOST, FOR_RELOADING * gun.cooldown);
    if (score <= most) continue;
    most = score;
    best = gun.id;
  }
  return best;
}

bool AiFireControl::spent(const Vehicle& tank) {
  int guns = 0, rounds = 0;
  for (const WeaponState& weapon : tank.gunnery.states) {
    if (weapon.machine_gun()) continue;
    ++guns;
    rounds += useful_rounds(weapon);
  }
  return guns > 0 && rounds == 0;
}

bool AiFireControl::misses_gun(const Vehicle& tank) const {
  return uses_machine_gun(tank) && std::ranges::any_of(tank.gunnery.states, [](const WeaponState& gun) {
           return !gun.machine_gun() && useful_rounds(gun) > 0;
         });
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
    const WeaponState& weapon = *tank.gunnery.state(gun);
    if (!tank.gunnery.needs_hatch(weapon)) continue;
    const int cupola = weapon.cupola;
    const auto station = tank.model.roof.hatches.find(cupola);
    if (station == tank.model.roof.hatches.end()) return;
    const HatchArt::Station::Cover* cover = station->second.art.cover(0);
    if (cover && !cover->opened) tank.hatches.command(cupola, 0, true);
    return;
  }
}

void AiFireControl::select_ammo(Vehicle& tank, const Contact& target) {
  const WeaponState* gun = tank.gunnery.current_weapon();
  if (!gun || (gun->cooldown > TOO_LATE && gun->kind != SMOKE && gun->stock.count(gun->kind) > 0)) return;
  const Vec3 way = normalized(tank.world_position() - target.center);
  const bool side = std::abs(dot(target.heading, way)) < SIDE, bounces = deflections >= CHANGES;
  const auto& order = target.width < COMPACT_WIDTH && !bounces         ? COMPACT
                      : side && target.width < FLANK_WIDTH && !bounces ? FLANK
                                                                       : USUAL;
  const Experience& enemy = experience(tank, target);
  auto trusted = order;  // the last one stays the last resort
  std::ranges::stable_sort(trusted.begin(), trusted.end() - 1, {},
                           [&](RoundKind kind) { return enemy.doubts(kind); });
  for (const bool at_all : {false, true})  // what has only bounced, once there is nothing else
    for (const RoundKind kind : trusted)
      if ((at_all || !enemy.useless(kind)) && tank.gunnery.select_ammo(kind)) return;
}

Experience& AiFireControl::experience(const Vehicle& tank, const Contact& target) {
  const double facing = dot(target.heading, normalized(tank.world_position() - target.center));
  return known_[{target.combat_id, facing > SIDE ? 1 : facing < -SIDE ? -1 : 0}];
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
  std::map<std::size_t, Vec3> places;
  if (!uses_machine_gun(tank)) places = seats(*target.vehicle);
  const auto people = std::views::keys(places);
  Experience& enemy = experience(tank, target);
  const std::size_t wanted = enemy.place({people.begin(), people.end()});
  for (std::size_t place = 0; place < Experience::PLACES.size(); ++place) {
    const Vec2& aside = Experience::PLACES[place];
    places[place] = target.point + right * (aside.x * half) + UP * aside.y;
  }
  for (const std::size_t place : {wanted, std::size_t(0)}) {
    laid_ = {&enemy, place, places[place]};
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
  const double time = (machine     ? MACHINE_GUN_FLIGHT
                       : automatic ? AUTO_FLIGHT
                                   : GUN_FLIGHT) *
                      lerp(FLIGHT_BY_SKILL[0], FLIGHT_BY_SKILL[1], crew.skill) *
                      clamp(target.width / FLIGHT_WIDTH, FLIGHT_BY_WIDTH[0], FLIGHT_BY_WIDTH[1]) *
                      (blunt ? FLIGHT_BLUNT : 1) *
                      lerp(FLIGHT_BY_CALIBER[0], FLIGHT_BY_CALIBER[1], clamp(round.caliber / 100, 0, 1));
  const double flown = round.drag <= 0.00001 ? round.speed * time
                                             : round.speed * (1 - std::exp(-round.drag * time)) / round.drag;
  return {std::min(flown, machine ? MACHINE_GUN_REACH : automatic ? AUTO_REACH : GUN_REACH), time};
}

void AiFireControl::solve(Vehicle& tank, const Contact& target, const Temperament& crew, bool opening,
                          const Sight& sight) {
  solved_target_ = target.combat_id;
  solution_.reset();
  quality = reach = flight = 0;
  heading_problem = pitch_problem = turns_slowly = bears_late = can_line_up = false;
  blocked = {};
  const std::optional<Gunnery::Expected> round = weapon == NONE ? std::nullopt : sight_round(tank, weapon);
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
  if (opening && gap > lerp(STARTING_REACH[0], STARTING_REACH[1], crew.attack)) {
    reason = "驶离出生区，保留远距离弹药";
    return;
  }
  if (gap > reach) {
    harmless = uses_machine_gun(tank) && std::ranges::any_of(tank.gunnery.states, [](const WeaponState& gun) {
                 return !gun.machine_gun();  // that he could mend
               });
    reason = "超过当前弹种有效射程";
    return;
  }
  if (beside_barrel(tank, weapon, round->origin, target.point)) {
    pitch_problem = true;
    reason = "目标紧贴车体，炮口已越过目标";
    return;
  }
  choose_place(tank, target, round->origin, sight);
  if (!blocked.empty()) {
    reason = blocked;
    return;
  }
  futile = nothing_helps(tank, *laid_.enemy);
  if (!futile) hopeful_at_ = sight.now;
  if (futile && !uses_machine_gun(tank) && sight.now - hopeful_at_ > GIVEN_UP) {
    laid_.enemy->forget_bounces();
    futile = false;
  }
  harmless = futile && uses_machine_gun(tank);

  const double unsure = unfamiliar(target, sight.now);
  const Vec3 ahead = normalized(laid_.point - round->origin);
  const Vec3 aimed = misjudged(tank, target, round->origin, crew, unsure, sight);
  if (endangers_friends(tank, round->origin, sight.friends)) {
    reason = blocked = "友军挡住弹道";
    return;
  }
  std::optional<Projectile::Solution> launch =
      Projectile::aim_solution(aimed, round->round, tank.linear_velocity());
  if (launch && dot(target.velocity, target.velocity) > 0.5) {
    const Vec3 led = aimed + target.velocity * (launch->time * (1 + MISLED * unsure * aim_bias_.x));
    if (const std::optional<Projectile::Solution> second =
            Projectile::aim_solution(led, round->round, tank.linear_velocity()))
      launch = second;
  }
  const Vec3 direction = launch ? normalized(launch->velocity) : ahead;
  if (!launch || launch->time > limit.time || direction.y > ahead.y + STEEPEST) {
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
  const double motion = clamp(length(target.velocity) / FAST, 0, 1);
  quality = clamp((BEST - WORSE_FAR * std::pow(launch->time / limit.time, 1.3) - WORSE_MOVING * motion) *
                      clamp(target.width / USUAL_WIDTH, WORTH_BY_WIDTH[0], WORTH_BY_WIDTH[1]) *
                      lerp(WORTH_BY_CLARITY[0], WORTH_BY_CLARITY[1], target.clarity) *
                      lerp(WORTH_BY_SKILL[0], WORTH_BY_SKILL[1], crew.skill),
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
    const std::optional<Optics::Ranger> ranger = tank.optics.rangefinder(weapon, laid_.point);
    if (ranger && ranger->axis &&
        sight.sensor
            .line_blocker(tank, ranger->axis->world_position(), laid_.point, target.vehicle.get(),
                          sight.smoke, sight.friends)
            .empty()) {
      const double precision = ranger->stats.precision / std::max(0.4, ranger->health);
      measured = std::max(1.0, std::round(gap / precision) * precision);
      gain = ranger->laser ? ERROR_LASER : ERROR_RANGED;
    }
  }
  const double steady = std::min(ERROR_MOST, ERROR_A_METRE * gap) *
                        lerp(ERROR_BY_SKILL[0], ERROR_BY_SKILL[1], crew.skill) * gain;
  // That is how well he does at rest and once he has the measure of his target.
  const double haste = 1 + ERROR_MOVING * std::abs(tank.speed_kph) / 3.6 +
                       (sight.under_fire ? ERROR_HASTE : 0) + (sees_through_sight(tank) ? 0 : ERROR_BLIND);
  const Vec2 error = steady * (aim_bias_ * (haste + NEW_TARGET * unsure) + wobble_ * haste);
  error_ = std::max(std::abs(error.x), steady);
  const Vec3 ahead = way / std::max(gap, 1e-6), right = normalized(cross(ahead, UP));
  return ahead * measured + right * error.x + UP * (error.y * ERROR_UPWARD);
}

// A gun without any sight has open ones, which don't break.
bool AiFireControl::sees_through_sight(const Vehicle& tank) const {
  const std::vector<Optics::Sight> sights = tank.optics.sights(weapon);
  return sights.empty() || std::ranges::any_of(sights, [&](const Optics::Sight& sight) {
           return tank.optics.sight_fault(sight).empty();
         });
}

AiFireControl::Bearing AiFireControl::bearing_of(const Vehicle& tank, const Vec3& way) const {
  Bearing gun{.frame = tank.body.gun(weapon)};
  if (gun.frame && gun.frame->coax_id) gun.frame = tank.body.gun(gun.frame->coax_id);
  gun.owner = gun.frame ? tank.gunnery.state(gun.frame->id) : nullptr;
  if (!gun.owner) return gun;
  constexpr double STUCK = 0.05;  // °/s
  const auto mount = tank.report.traverses.find(gun.frame->host);
  if (!gun.owner->machine_gun() && mount != tank.report.traverses.end())
    gun.rate = tank.gunnery.aim_rate(mount->second.drive, mount->second.hand_speed, mount->second.speed);
  if (gun.rate <= STUCK) gun.rate = 0;
  const Vec2& arc = gun.owner->stats->yaw_arc;
  gun.round = -bearing(gun.frame->outer.mount->world(), way).x;  // arcs count to the left
  gun.beyond = gun.rate == 0 && (gun.round < arc.x - 1 || gun.round > arc.y + 1);
  return gun;
}

bool AiFireControl::needs_hull(const Vehicle& tank, const Vec3& way) const {
  return bearing_of(tank, way).beyond;
}

void AiFireControl::check_limits(const Vehicle& tank, const Vec3& way) {
  heading_problem = pitch_problem = turns_slowly = bears_late = false;
  if (weapon == BOW_GUN) {
    const Vec2 turn = bearing(tank.model.modules.bow_muzzle->world(), way);
    heading_problem = std::abs(turn.x) > degrees(0.055);
    pitch_problem = std::abs(turn.y) > degrees(0.04);
    return;
  }
  const Bearing gun = bearing_of(tank, way);
  if (!gun.owner) return;
  heading_problem = gun.beyond;
  turns_slowly = gun.rate > 0 && std::abs(gun.round) > SLOW_SECONDS * gun.rate;
  bears_late = gun.rate > 0 && std::abs(gun.round) > LATE_SECONDS * gun.rate;

  const auto group = tank.gunnery.pitch_groups.find(gun.owner->stats->pitch_owner);
  if (group == tank.gunnery.pitch_groups.end()) return;
  const double up = bearing(gun.frame->outer.yaw->world(), way).y;
  const WeaponProfile& drive = tank.report.weapons.at(gun.owner->stats->pitch_owner);
  const bool stuck = tank.gunnery.aim_rate(drive.drive, drive.hand_elevate_rate, drive.elevate_rate) <= 0;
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
  const std::vector<int> lanes = guns.firing_order(gun);
  const bool ready = std::ranges::any_of(lanes, [&](int side) { return lane_ready(guns, gun.lanes[side]); });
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
    const Node3D* other = station ? station->lanes[side].muzzle.get() : nullptr;
    if (!other || !lane_ready(tank.gunnery, gun->lanes[side]) ||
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

// Aimed from where he stands the shot seems free again and again, until the gun points there.
bool AiFireControl::balked(double now) const {
  return now - balked_at_ < FORGETS_WALL && balked_at_ - balked_since_ > SEES_WALL;
}

bool AiFireControl::worth_firing(const Contact& target, double own_speed) const {
  return quality - clamp(WORSE_DRIVING * own_speed, 0, WORSE_DRIVING_MOST) >=
         (target.distance < NEAR ? WORTH_NEAR : WORTH_FAR);
}

bool AiFireControl::fire_when_ready(Vehicle& tank, const Contact& target, const Temperament& crew,
                                    double react_at, bool can_engage, const Sight& sight) {
  allowed = false;
  if (weapon == NONE) return refuse({});
  if (sight.now < react_at || (target.samples < 2 && target.distance > GLIMPSE_NEAR))
    return refuse("正在确认目标", true);
  if (flight <= 0 || !blocked.empty()) return refuse({});
  if (!can_engage) return refuse("当前优先机动或作业");
  if (!worth_firing(target, std::abs(tank.speed_kph) / 3.6)) return refuse("瞄准机会不足，等待减速或换位");
  if (const std::string wait = not_ready(tank); !wait.empty()) return refuse(wait, true);

  const std::optional<Gunnery::Expected> round = sight_round(tank, weapon);
  if (!round || !solution_) return refuse({});
  const WeaponState* gun = tank.gunnery.state(weapon);
  Vec3 muzzle = round->origin, direction = normalized(round->velocity - tank.linear_velocity());
  if (gun && !gun->automatic()) {
    const Node3D& marker = *tank.gunnery.muzzle_for(weapon);
    muzzle = marker.world_position();
    direction = -normalized(marker.world().basis[2]);
  }
  const double tolerance =
      clamp(TOLERANCE_WIDTHS * target.width / std::max(10.0, distance(muzzle, target.point)), TOLERANCES[0],
            TOLERANCES[1]);
  // Guns turn about their pivots: a barrel beside its own never points exactly at what is near.
  const GunFrame* frame = tank.body.gun(weapon);
  const Vec3 pivot = frame && target.distance < NEAR ? frame->outer.pitch->world_position() : muzzle;
  const double straight = std::max(dot(direction, normalized(*solution_ - muzzle)),
                                   dot(direction, normalized(*solution_ - pivot)));
  if (std::acos(clamp(straight, -1, 1)) > tolerance) return refuse("炮口尚未对准");
  if (settled_since_ < 0) settled_since_ = sight.now;
  if (sight.now - settled_since_ < lerp(STEADY_SECONDS[0], STEADY_SECONDS[1], crew.skill) ||
      sight.now < next_attempt_)
    return refuse("正在完成瞄准", true);
  if (const std::string_view found = obstruction(tank, target, *round, muzzle, sight); !found.empty()) {
    blocked = found;
    if (sight.now - balked_at_ > FORGETS_WALL) balked_since_ = sight.now;
    balked_at_ = sight.now;
    return refuse(found);
  }

  next_attempt_ = sight.now + lerp(PAUSE_SECONDS[0], PAUSE_SECONDS[1], crew.burst);
  allowed = weapon == BOW_GUN ? tank.gunnery.fire_bow() : tank.gunnery.fire(weapon);
  if (allowed) {
    balked_at_ = -INF;
    fired_ = laid_;
    fired_.kind = round->round.machine_gun || weapon == BOW_GUN ? MG : round->round.kind;
  }
  const std::string& fault = tank.gunnery.last_fire_fault;
  reason = allowed ? "直射条件满足" : fault.empty() ? "武器未就绪" : fault;
  return allowed;
}

}  // namespace tess
