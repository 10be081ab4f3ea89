#include "battle/crews/tactics.hpp"

#include <algorithm>
#include <cmath>

#include "battle/crews/ai_fire_control.hpp"
#include "battle/crews/drivetrain.hpp"
#include "battle/crews/level.hpp"
#include "engine/core/kind_table.hpp"
#include "ground/surfaces.hpp"

namespace tess {

// clang-format off
const std::array<Temperament, Formation::PROFILES> Tactics::PROFILES = std::to_array<Temperament>({
    // name     pace  react. attack reach burst skill caution guard roam support
    {"激进型", 0.97, 0.37, 0.94, 314, 0.78, 0.65, 0.27, 0.41, 0.71, 0.39},
    {"谨慎型", 0.72, 0.74, 0.39, 328, 0.48, 0.55, 0.95, 0.63, 0.45, 0.64},
    {"防守型", 0.78, 0.58, 0.47, 325, 0.55, 0.67, 0.72, 0.96, 0.28, 0.60},
    {"游走型", 1.00, 0.46, 0.67, 302, 0.54, 0.59, 0.52, 0.32, 0.98, 0.51},
    {"支援型", 0.83, 0.66, 0.46, 348, 0.64, 0.69, 0.68, 0.56, 0.57, 0.96},
    {"均衡型", 0.87, 0.53, 0.64, 320, 0.59, 0.61, 0.60, 0.60, 0.62, 0.63}});
// clang-format on

namespace {

// How long, in s
constexpr double PRESSURE_SECONDS = 4.2;     // a vehicle counts as under fire
constexpr double COMMITMENT_SECONDS = 1.15;  // a crew counts as fighting its target
constexpr double ORDER_SECONDS = 1.05;       // between two looks at who does what
constexpr double STANDS = 12;                // an order does at least

// Around the objective, in m
constexpr double PATROL_REACHED = 10;                   // then on to the next point
constexpr double URGENT_TICKETS = 240;                  // with fewer a side throws itself on the objective
constexpr double NEEDS_HELP = 38;                       // who is under fire there, or so far outside
constexpr double SAME_PLACE = 9;                        // not a new place for every step that somebody takes
constexpr double BORDER = 4;                            // of the map
constexpr double HOME_SIDE = 7, HOME_SIDE_SHARE = 0.4;  // from the middle homewards, or of the radius
constexpr double LEADS_ASIDE = -4, SECOND_ASIDE = 6;    // who takes it, and a second one
constexpr double COVER_WAY = 0.48, COVER_ASIDE = 10;    // share of the way from home
constexpr double MATE_NEAR = 95, BEHIND_MATE = 13, BESIDE_MATE = 12;  // who covers stays with a friend
constexpr double FLANK_OUTSIDE = 9, FLANK_HOMEWARD = 5;               // of the objective's border
constexpr double FLANK_VIA = 0.29, FLANK_VIA_ASIDE = 26;              // share of the way from home

// Who contests the objective with somebody whom nobody sees goes to and fro on it.
constexpr double UNSEEN = 8;           // s
constexpr double ACROSS_SHARE = -0.6;  // of the radius, from the middle homewards
// Who holds it and is left alone there looks for those who hide.
constexpr double LEFT_ALONE = 8;                         // s
constexpr double LOOKED_NEAR = 18, LOOKED_SECONDS = 3;   // m; s since somebody was seen there
constexpr double WAITED_NEAR = 27, WAITED_SECONDS = 20;  // beside it, without a view of it
constexpr double EYE = 1.8;                              // m above the ground: what it looks over
// Where nobody was seen they look in turn: so far along the way from the objective to where enemies gather,
// and so many m aside.
constexpr double SEARCH_SECONDS = 40;
constexpr Vec2 SEARCHED[]{{1, -25}, {1, 25}, {0.3, 70}, {0.3, -70}};

// Who does what: of those who are left, the one with the most points
constexpr double FOR_DRIVE = 26, FOR_ENGINE = 14;  // when they are whole
constexpr double FOR_METRE = -0.14;                // from the objective
constexpr double FOR_HELPLESS = -65, FOR_FIRE = -34;
constexpr double FOR_STANDING_THERE = 30;  // on the objective, to take or hold it
constexpr double FOR_NO_ROUNDS = 150;      // to hold it while the others look for an enemy
// Who has just turned towards one place would need as long to turn towards another.
constexpr double FOR_SAME_ROLE = 10, FOR_NEW_ORDER = 45;
constexpr double FOR_HULL_GUN = 30;  // to cover the others
constexpr double FOR_KPH_CAPTURE = 0.19, FOR_KPH_FLANK = 0.22, MOST_KPH = 60;
constexpr double FOR_ATTACK = 28, FOR_GUARD = 29, FOR_SUPPORT = 34, FOR_ROAM = 38;  // by temperament

bool fights(const EncounterPlan::Member& member) {
  return member.vehicle && !member.vehicle->wrecked();
}

bool helpless(const Vehicle& vehicle) {
  return vehicle.operation_locked() || !vehicle.optics.driver_sees() || !vehicle.plant.can_start();
}

// Nothing but vehicles stands between the two.
bool open(const Vec3& from, const Vec3& to) {
  RayHit hit;
  return !World::current().cast({.from = from + UP * EYE, .to = to + UP * EYE, .mask = Layers::SHOT}, hit);
}

// A point may lie in a house: who has long stood about on his way to it won't get any nearer.
bool finished(const Tactics::Assignment& patrol, const Vehicle& tank, double time) {
  constexpr double WAITS = 20, STANDS_STILL = 2;  // s; km/h
  return flat_distance(tank.world_position(), patrol.at) < PATROL_REACHED ||
         (time - patrol.since > WAITS && std::abs(tank.speed_kph) < STANDS_STILL);
}

}  // namespace

std::string_view Tactics::name(Role role) {
  constexpr PerKind<Role, std::string_view> NAMES({"占领", "防守", "支援", "侧翼", "巡逻"});
  return NAMES[role];
}

bool Tactics::lies_in_wait(const Vehicle& vehicle) {
  return vehicle.report.traverses.empty();
}

// ---- Reports

void Tactics::share(int team, const Contacts& seen, int observer) {
  Side& side = sides_[team];
  for (const auto& [number, contact] : seen) {
    const auto known = side.contacts.find(number);
    if (known != side.contacts.end() && known->second.time > contact.time) continue;
    side.contacts[number] = contact;
    side.traces[number] = {contact.center, contact.time};
    side.observers[number] = observer;
    next_expiry_ = std::min(next_expiry_, contact.time + CONTACT_LIFE);
  }
}

void Tactics::prune(double now) {
  if (now <= next_expiry_) return;
  next_expiry_ = INF;
  for (Side& side : sides_) {
    std::erase_if(side.contacts, [&](const auto& entry) { return entry.second.time + CONTACT_LIFE < now; });
    for (const auto& [number, contact] : side.contacts)
      next_expiry_ = std::min(next_expiry_, contact.time + CONTACT_LIFE);
  }
}

void Tactics::report_pressure(int team, int number, double now) {
  sides_[team].pressured[number] = now + PRESSURE_SECONDS;
}

void Tactics::commit_target(const Member& member, int target, double now) {
  engagements_[member.number] = {target, member.team, now + COMMITMENT_SECONDS};
}

int Tactics::other_engagements(const Member& member, int target, double now) const {
  return int(std::ranges::count_if(engagements_, [&](const auto& entry) {
    const auto& [number, engagement] = entry;
    return number != member.number && engagement.team == member.team && engagement.target == target &&
           engagement.until > now;
  }));
}

void Tactics::forget(int number) {
  for (Side& side : sides_) {
    side.contacts.erase(number);
    side.traces.erase(number);
    side.pressured.erase(number);
  }
  engagements_.erase(number);
  assignments_.erase(number);
  std::erase_if(engagements_, [&](const auto& entry) { return entry.second.target == number; });
}

// ---- Orders

const Tactics::Assignment* Tactics::assignment(int number) const {
  const auto found = assignments_.find(number);
  return found == assignments_.end() ? nullptr : &found->second;
}

void Tactics::update(std::vector<Member>& members, const Battlefield& map, const EncounterRules& rules,
                     bool force) {
  if (!force && rules.elapsed < next_order) return;
  next_order = rules.elapsed + ORDER_SECONDS;
  if (rules.kind.free_for_all) return patrol(members, map, rules.elapsed);
  for (const int team : {0, 1}) lead(team, members, map, rules);
}

void Tactics::patrol(std::vector<Member>& members, const Battlefield& map, double time) {
  for (const Member& member : members) {
    if (member.player || !fights(member)) continue;
    const auto known = assignments_.find(member.number);
    const Assignment* last = known == assignments_.end() ? nullptr : &known->second;
    if (last && !finished(*last, *member.vehicle, time)) continue;
    const int step = last ? last->step + 1 : 0;
    Vec3 at = map.patrol_point(member.team, step);
    if (const std::optional<Vec3> noise = heard(member, members, time)) {
      const Vec3 there = map.on_ground(map.bounds.grown(-BORDER).clamped({noise->x, noise->z}));
      if (!last || there != last->at) at = there;  // or he has looked there, and it came from elsewhere
    }
    assignments_[member.number] = {.role = Role::PATROL, .at = at, .since = time, .step = step};
  }
}

// Who has seen nobody for long listens: about where does the nearest engine run? The nearer it is, the
// better he hears where. In the end he also finds those who stand about in silence.
std::optional<Vec3> Tactics::heard(const Member& member, const std::vector<Member>& members,
                                   double time) const {
  constexpr double ALONE = 25, LONG = 75;                   // s
  constexpr double COARSE = 30, FINE = 8, PER_METRE = 0.3;  // m
  double last = 0;
  for (const auto& [enemy, trace] : sides_[member.team].traces) last = std::max(last, trace.time);
  if (time - last < ALONE) return {};
  std::optional<Vec3> nearest;
  double least = INF;
  for (const Member& enemy : members) {
    if (enemy.team == member.team || !fights(enemy)) continue;
    if (!enemy.vehicle->plant.running && time - last < LONG) continue;
    const Vec3 there = enemy.vehicle->world_position();
    const double gap = flat_distance(there, member.vehicle->world_position());
    if (gap >= least) continue;
    least = gap;
    const double coarse = std::clamp(PER_METRE * gap, FINE, COARSE);
    nearest = coarse * glm::round(there / coarse);
  }
  return nearest;
}

struct Tactics::Ground {
  const Battlefield& map;
  Vec3 center, support;     // of the objective; where the side gathers
  Vec3 direction, lateral;  // home, and across
  double radius = 0;
  std::optional<Vec3> mate;                     // who needs help, else the player
  std::optional<std::array<Vec3, 2>> hideouts;  // where two look for enemies who don't come
  double homeward = 0;                          // m from the middle, where its own stand
  bool urgent = false;

  Vec3 grounded(const Vec3& point) const {
    return map.on_ground(map.bounds.grown(-BORDER).clamped({point.x, point.z}));
  }
};

void Tactics::lead(int team, std::vector<Member>& members, const Battlefield& map,
                   const EncounterRules& rules) {
  Side& side = sides_[team];
  side.bodies.clear();
  side.positions.clear();
  const Vec3 center = map.objective->world_position();
  const double radius = map.objective_radius();
  std::vector<const Member*> group;
  std::optional<Vec3> player, pressed;
  for (const Member& member : members) {
    if (member.team != team || !fights(member)) continue;
    const Vec3 at = member.vehicle->world_position();
    side.bodies.push_back(member.vehicle);
    side.positions[member.number] = at;
    if (member.player)
      player = at;
    else
      group.push_back(&member);
    const auto pressure = side.pressured.find(member.number);
    if (pressure != side.pressured.end() && pressure->second > rules.elapsed &&
        flat_distance(at, center) < radius + NEEDS_HELP)
      pressed = at;
  }

  const Vec3 direction = level(map.spawn_pose(team, 0).origin - center);
  Ground ground{.map = map,
                .center = center,
                .support = map.support_point(team),
                .direction = direction,
                .lateral = cross(UP, direction),
                .radius = radius,
                .mate = pressed ? pressed : player,
                .homeward = std::min(HOME_SIDE, HOME_SIDE_SHARE * radius),
                .urgent = rules.contested || rules.draining == team || rules.tickets[team] < URGENT_TICKETS};
  for (const auto& [number, enemy] : side.contacts)
    if (flat_distance(enemy.center, center) < radius + NEEDS_HELP)
      side.disturbed = std::max(side.disturbed, enemy.time);
  const double quiet = rules.elapsed - side.disturbed;
  if (rules.contested && quiet > UNSEEN && std::fmod(rules.elapsed, 2 * STANDS) < STANDS)
    ground.homeward = ACROSS_SHARE * radius;
  const bool holds = rules.owner == team || !rules.kind.has_objective();  // or there is nothing to hold
  // Whoever they look for may show himself: then they go on to him, until the objective needs them.
  side.searches = holds && !ground.urgent && (side.searches || quiet > LEFT_ALONE);
  if (side.searches) ground.hideouts = hideouts(team, ground, rules.elapsed);
  const auto drives = [](const auto& mate) { return !helpless(*mate); };
  const bool one_drives = std::ranges::count_if(side.bodies, drives) == 1;
  const bool alone = one_drives && !AiFireControl::spent(**std::ranges::find_if(side.bodies, drives));
  const Role main = rules.owner == team ? Role::DEFEND : Role::CAPTURE;
  bool led = false;
  std::array roles{main, Role::COVER, Role::FLANK};
  if (ground.urgent)
    roles = {main, main, Role::FLANK};
  else if (player && flat_distance(*player, center) < radius)  // he holds it himself
    roles = {Role::COVER, Role::FLANK, main};
  else if (ground.hideouts && (alone || !rules.kind.has_objective()))  // nobody takes it meanwhile
    roles[0] = Role::FLANK;
  for (int order = 0; order < 3 && !group.empty(); ++order) {
    const Role role = roles[order];
    const auto best = std::ranges::max_element(
        group, {}, [&](const Member* member) { return priority(*member, role, ground, rules.elapsed); });
    const Member& member = **best;
    group.erase(best);
    Assignment next = place(member, role, order, ground);
    next.urgent = ground.urgent && role == main;
    next.leads = role == main && !led;
    led |= next.leads;
    const auto before = assignments_.find(member.number);
    next.since = rules.elapsed;
    if (before != assignments_.end() && before->second.role == role &&
        before->second.vehicle == next.vehicle &&
        (distance(before->second.at, next.at) <= SAME_PLACE ||
         rules.elapsed - before->second.since < STANDS)) {
      next.at = before->second.at;
      next.since = before->second.since;
    }
    assignments_[member.number] = next;
  }
}

// Where an enemy was last seen and nobody has looked since; else all over their side.
std::array<Vec3, 2> Tactics::hideouts(int team, const Ground& ground, double time) {
  Side& side = sides_[team];
  const auto seeks = [&](int member) {
    const Assignment* order = assignment(member);
    return order && (order->role == Role::COVER || order->role == Role::FLANK);
  };
  for (auto& [enemy, trace] : side.traces)
    for (const auto& [member, mate] : side.positions)
      if (seeks(member) && flat_distance(mate, trace.place) < WAITED_NEAR)
        trace.reached = std::min(trace.reached, time);
  std::erase_if(side.traces, [&](const auto& entry) {
    const Trace& trace = entry.second;
    return time - trace.time > LOOKED_SECONDS &&
           (time - trace.reached > WAITED_SECONDS ||
            std::ranges::any_of(side.positions, [&](const auto& mate) {
              return flat_distance(mate.second, trace.place) < LOOKED_NEAR && open(mate.second, trace.place);
            }));
  });
  const auto last = std::ranges::max_element(side.traces, {}, [](auto& entry) { return entry.second.time; });
  if (last != side.traces.end())
    return {last->second.place, last->second.place + ground.lateral * BESIDE_MATE};
  const Vec3 theirs = ground.map.support_point(1 - team);
  const auto place = [&](std::size_t turn) {
    const Vec2& there = SEARCHED[turn % std::size(SEARCHED)];
    return glm::mix(ground.center, theirs, there.x) + ground.lateral * there.y;
  };
  const auto turn = std::size_t(time / SEARCH_SECONDS);
  return {place(turn), place(turn + 2)};
}

Tactics::Assignment Tactics::place(const Member& member, Role role, int order, const Ground& ground) const {
  const double lane = member.spawn % 2 == 0 ? -1 : 1;
  Assignment next{.role = role, .vehicle = member.combat_id, .objective_radius = ground.radius};
  if (ground.hideouts && (role == Role::COVER || role == Role::FLANK)) {
    next.at = (*ground.hideouts)[role == Role::FLANK && order > 0];  // who goes alone goes to the very place
  } else if (role == Role::COVER) {
    next.at = glm::mix(ground.support, ground.center, COVER_WAY) + ground.lateral * (lane * COVER_ASIDE);
    if (ground.mate && flat_distance(*ground.mate, ground.center) <= MATE_NEAR)
      next.at = *ground.mate + ground.direction * BEHIND_MATE + ground.lateral * (lane * BESIDE_MATE);
  } else if (role == Role::FLANK) {
    next.at = ground.center + ground.lateral * (lane * (ground.radius + FLANK_OUTSIDE)) +
              ground.direction * FLANK_HOMEWARD;
    next.waypoint = ground.grounded(glm::mix(ground.support, ground.center, FLANK_VIA) +
                                    ground.lateral * (lane * FLANK_VIA_ASIDE));
  } else {
    next.at = ground.center + ground.direction * ground.homeward +
              ground.lateral * (order == 1 ? SECOND_ASIDE : LEADS_ASIDE);
  }
  next.at = ground.grounded(next.at);
  return next;
}

double Tactics::priority(const Member& member, Role role, const Ground& ground, double time) const {
  const Vehicle& vehicle = *member.vehicle;
  const Temperament& crew = PROFILES[member.profile];
  double value = FOR_DRIVE * std::min(Drivetrain::side(vehicle, 0), Drivetrain::side(vehicle, 1)) +
                 FOR_ENGINE * vehicle.plant.condition +
                 FOR_METRE * distance(vehicle.world_position(), ground.center);
  if (helpless(vehicle)) value += FOR_HELPLESS;
  if (!vehicle.damage.fires.empty()) value += FOR_FIRE;
  const auto now = assignments_.find(member.number);
  if (now != assignments_.end() && now->second.role == role)
    value += now->second.vehicle == member.combat_id && time - now->second.since < STANDS ? FOR_NEW_ORDER
                                                                                          : FOR_SAME_ROLE;
  const bool there = flat_distance(vehicle.world_position(), ground.center) < ground.radius;
  if (there && (role == Role::CAPTURE || role == Role::DEFEND)) value += FOR_STANDING_THERE;
  if (ground.hideouts && role == Role::DEFEND && AiFireControl::spent(vehicle)) value += FOR_NO_ROUNDS;
  const double speed = std::min(MOST_KPH, vehicle.report.estimated_kph);
  switch (role) {
    case Role::CAPTURE:
      return value + FOR_ATTACK * crew.attack + FOR_KPH_CAPTURE * speed;
    case Role::DEFEND:
      return value + FOR_GUARD * crew.guard;
    case Role::COVER:
      return value + FOR_SUPPORT * crew.support + (lies_in_wait(vehicle) ? FOR_HULL_GUN : 0);
    default:
      return value + FOR_ROAM * crew.roam + FOR_KPH_FLANK * speed;
  }
}

}  // namespace tess
