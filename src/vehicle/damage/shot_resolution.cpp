// A round's walk: layer by layer, part by part, until it is spent, bounces or leaves.

#include "vehicle/body/armor_shell.hpp"
#include "vehicle/damage/compartments.hpp"
#include "vehicle/damage/walk.hpp"
#include "vehicle/outside/era.hpp"

namespace tess {

using Arms::TerminalFamily;

namespace {

// ---- A round on its way

constexpr double SPENT = 1;                             // mm of penetration that are as good as none
constexpr double JET_FADES = 0.42, DART_FADES = 0.048;  // of its penetration, 1/m; the dart's inside only
constexpr double BLAST_THROUGH = 0.55;                  // what a screen leaves of a high-explosive shell
constexpr double FUSE_STARTS = 8;                       // mm of armour, and at least …
constexpr double FUSE_SHARE = 0.13;                     // … of what the shell can penetrate
constexpr double SHORTEST_FUSE = 0.47, LONGEST_FUSE = 1.16;  // m behind the plate, by what is left of it
constexpr double BEHIND_PLATE = 0.014;                       // m: where splinters and bursts begin

// ---- What it does to parts and people in its way

constexpr double HEAVY = 20;                              // mm: what is smaller throws no splinters
constexpr double HEAVY_KILLS = 44, LIGHT_KILLS = 56;      // damage that destroys a part of usual durability
constexpr double SPENT_HEAVY = 0.18, SPENT_LIGHT = 0.12;  // share that a round does which has all but stopped
constexpr double USUAL_SPAN = 0.43;                       // m that a part's cover stands for
constexpr double DART_COVER = 0.76, JET_COVER = 1.19;     // times what a part takes of an ordinary round
constexpr double PERSON_LOSES = 0.53;                     // at least, by a heavy round
constexpr double CERTAIN_DEATH = 26;                      // mm that it can still penetrate
constexpr double SHELL_BUMPS = 0.14;  // health lost to a high-explosive shell before it bursts

// ---- What it does to what is fitted outside

// Of a round's damage: which destroys the part, and the shares that count when it bounces off or stops.
struct Stress {
  double kills, bounced, stopped;
};
constexpr Stress SKIRT{78, 0.16, 0.4}, COMPOSITE{110, 0.14, 0.4}, PLATE{78, 0.19, 0.37};
constexpr double COMPOSITE_LOSES = 0.65;             // at most, by one round
constexpr double OPTIC_KILLS = 48, ROOF_KILLS = 65;  // damage of a round that goes through
constexpr double GRAZE = 0.08, ROOF_GRAZE = 0.045;   // health lost to one that doesn't

struct Meeting {
  double distance = 0;
  const PathLayer* layer = nullptr;
  const PartCrossing* part = nullptr;

  const Vec3& point() const { return layer ? layer->point : part->point; }
  const Vec3& normal() const { return layer ? layer->normal : part->normal; }
};

// In the order in which the round meets them; of near ties, armour first.
std::vector<Meeting> meetings(const ShotTrace& trace, const std::vector<PartCrossing>& inside) {
  std::vector<Meeting> all;
  for (const PartCrossing& part : trace.outside) all.push_back({part.distance, nullptr, &part});
  for (const PathLayer& layer : trace.armor)
    if (!layer.opening) all.push_back({layer.distance, &layer, nullptr});
  for (const PartCrossing& part : inside) all.push_back({part.distance, nullptr, &part});
  std::ranges::stable_sort(all, {}, &Meeting::distance);
  for (std::size_t layer = 1; layer < all.size(); ++layer) {
    for (std::size_t i = layer; i > 0 && all[i].layer && all[i - 1].part; --i) {
      if (!about_equal(all[i - 1].distance, all[i].distance)) break;
      std::swap(all[i - 1], all[i]);
    }
  }
  return all;
}

Outcome outcome_of(const Impact& impact) {
  if (impact.ricochet) return Outcome::RICOCHET;
  if (impact.pass_through && impact.exit && impact.internal) return Outcome::OVERPENETRATION;
  if (impact.penetrated) return Outcome::PENETRATED;
  if (impact.outer_penetrated) return Outcome::PARTIAL;
  return impact.layers.empty() ? Outcome::EXPOSED : Outcome::BLOCKED;
}

}  // namespace

// How far the round has come, and what lies before it.
struct DamageModel::Course {
  struct Spall {
    Vec3 point;
    int host;
    double force, incoming;
  };

  const Vec3 origin;
  const std::vector<Meeting> meetings;
  const Compartments rooms;
  const Meeting* contact;  // the last that it had
  bool stopped = false;
  double last, clear;  // m: where it met something last; up to where it has nothing before it
  double fuse = INF;   // m: where a running fuse ends
  bool fuse_running = false;
  double blast = INF;   // m: where it goes off
  int blast_host = -1;  // in whose room
  std::vector<Spall> spalls;
  std::set<PartKey> struck;            // people, each hurt once
  std::map<PartKey, PartDamage> worn;  // composite modules, by the largest loss

  void burst_at(double at) {
    blast = at;
    blast_host = rooms.host_at(at);
  }
};

CombatResult DamageModel::resolve(Victim& vehicle, const Round& shell, const Vec3& origin,
                                  const Vec3& direction, double speed, const ShotTrace& trace, double carry) {
  Round round = shell;
  const RoundKind warhead = ERA::incoming_kind(shell);
  if (!Arms::kinetic(warhead)) round.kind = warhead;

  const std::vector<PartCrossing> inside =
      trace.inside ? *trace.inside : cross_inside(vehicle, origin, direction, trace.armor, trace.reach);
  std::vector<Meeting> events = meetings(trace, inside);

  CombatResult result{.type = CombatResult::Type::IMPACT};
  Impact& impact = result.impact.emplace();
  Walk walk{
      vehicle, round, Arms::terminal_family(round.kind), Arms::impact_traits(round.kind), direction, speed,
      result,  impact};
  impact.kind = round.kind;
  impact.family = walk.family;
  impact.speed = speed;
  impact.caliber = round.caliber;
  impact.direction = direction;
  impact.initial = impact.remaining = Arms::impact_budget(round, speed) * carry;
  if (events.empty()) return result;

  const Meeting& first = events[0];
  result.point = first.point();
  impact.normal = first.normal();
  walk.add_to_path(result.point);
  if (walk.family == TerminalFamily::SMOKE) {
    impact.outcome = Outcome::SMOKE;
    return result;
  }
  if (walk.family == TerminalFamily::SCAB) {
    squash(walk, first.layer, first.part);
    return result;
  }

  Course course{.origin = origin,
                .meetings = std::move(events),
                .rooms = compartments(trace.armor, trace.reach),
                .contact = &first,  // it stays where it is
                .last = first.distance,
                .clear = first.distance,
                .fuse = shell.fuse_left.value_or(INF),
                .fuse_running = shell.fuse_left.has_value()};
  follow(walk, course);
  const bool through = !course.stopped && impact.exit && impact.remaining > SPENT;
  for (const Course::Spall& spall : course.spalls)
    throw_spall(walk, spall.point, spall.host, spall.force, spall.incoming, through);
  go_off(walk, course, trace.reach);

  impact.remaining = std::max(0.0, impact.remaining);
  impact.pass_through = !course.stopped && impact.remaining > SPENT && walk.family != TerminalFamily::BURST &&
                        walk.family != TerminalFamily::JET;
  if (impact.pass_through) leave(walk, course, trace);
  impact.outcome = outcome_of(impact);
  for (const auto& [module, damage] : course.worn)
    if (const HitZone* zone = fitting_zone(module))
      vehicle.damage_part(*zone, damage.loss, Harm::COMPOSITE_STRUCK, damage.point, result);
  return result;
}

// From one thing to the next, until something stops it.
void DamageModel::follow(Walk& walk, Course& course) {
  Impact& impact = walk.impact;
  for (const Meeting& event : course.meetings) {
    if (course.fuse < event.distance) {
      course.last = course.fuse;
      course.burst_at(course.fuse);
      course.stopped = true;
      return;
    }
    const double gap = std::max(0.0, event.distance - course.last);
    if (walk.family == TerminalFamily::JET) impact.remaining *= std::exp(-JET_FADES * gap);
    if (walk.family == TerminalFamily::DART && impact.internal)
      impact.remaining *= std::exp(-DART_FADES * gap);
    course.last = event.distance;
    course.contact = &event;
    walk.add_to_path(event.point());
    course.stopped =
        event.part ? ends_in_part(walk, course, *event.part) : ends_in_armor(walk, course, *event.layer);
    if (course.stopped) return;
  }
}

// Its charge, if it has one, and wherever it was set off.
void DamageModel::go_off(Walk& walk, Course& course, double reach) {
  const bool fused = walk.family == TerminalFamily::FUSED;
  if (fused && course.fuse_running && course.blast == INF) {
    const double burst = course.stopped ? course.last : course.fuse;
    if (burst <= reach) {
      course.burst_at(burst);
      course.stopped = true;
    } else {
      walk.impact.fuse = Fuse::EXITED;
    }
  }
  const auto explode_at = [&](const Meeting& met) {
    explode(walk, met.point() + met.normal() * BEFORE_SURFACE, met.normal(), -1, EffectKind::OUTSIDE);
  };
  if (course.blast < INF && (fused || course.blast_host >= 0))
    burst(walk, course);
  else if (walk.family == TerminalFamily::BURST)
    explode_at(*course.contact);
  else if (walk.family == TerminalFamily::JET)
    explode_at(course.meetings[0]);
}

bool DamageModel::ends_in_part(Walk& walk, Course& course, const PartCrossing& part) {
  Impact& impact = walk.impact;
  const HitZone& zone = *part.zone;
  if (!walk.vehicle.damage_zone_present(zone) || (zone.crew && course.struck.contains(zone.key)))
    return false;
  impact.internal |= part.inside;
  if (walk.family == TerminalFamily::BURST) {
    walk.vehicle.damage_part(zone, SHELL_BUMPS, Harm::SHELL_BURST, part.point, walk.result);
    course.burst_at(part.distance);
    impact.remaining = 0;
    return true;
  }
  if (zone.crew) course.struck.insert(zone.key);
  const double cover = strike_part(walk, part);
  const double crossed = cover > 0 ? clamp(impact.remaining / cover, 0, 1) : 1;
  impact.remaining = std::max(0.0, impact.remaining - cover);
  if (impact.remaining <= SPENT) {
    course.last += part.span * crossed;
    walk.add_to_path(course.origin + walk.direction * course.last);
    return true;
  }
  course.clear = std::max(course.clear, part.distance + part.span);
  return false;
}

bool DamageModel::ends_in_armor(Walk& walk, Course& course, const PathLayer& layer) {
  if (layer.tile) return strike_tile(walk, layer);
  Impact& impact = walk.impact;
  const LayerHit hit = strike_layer(walk, layer, course.worn);
  if (!hit.step.penetrated) {
    impact.ricochet = hit.step.ricochet;
    if (impact.ricochet)
      impact.bounce = Impact::Bounce{hit.point, mirror(walk.direction, hit.normal), hit.normal};
    return true;
  }

  impact.outer_penetrated = true;
  if (hit.path_mm) course.clear = std::max(course.clear, hit.exit_distance);
  if (walk.family == TerminalFamily::FUSED && !course.fuse_running &&
      hit.step.effective > std::max(FUSE_STARTS, FUSE_SHARE * impact.initial)) {
    course.fuse_running = true;
    course.fuse =
        std::max(hit.distance, hit.exit_distance) +
        lerp(SHORTEST_FUSE, LONGEST_FUSE, clamp(impact.remaining / std::max(1.0, impact.initial), 0, 1));
    impact.fuse = Fuse::ARMED;
  }
  if (hit.structure && hit.entering)
    enter_room(walk, course, hit);
  else if (hit.structure)
    impact.exit = Impact::Place{hit.point, hit.surface_normal};
  else if (!hit.path_mm && walk.family == TerminalFamily::BURST)
    impact.remaining *= BLAST_THROUGH;
  return impact.remaining <= SPENT;
}

// What armour takes of the round, and the round of it.
LayerHit DamageModel::strike_layer(Walk& walk, const PathLayer& layer, std::map<PartKey, PartDamage>& worn) {
  const Round& round = walk.round;
  Impact& impact = walk.impact;
  LayerHit hit{layer};
  hit.incoming = impact.remaining;
  const double cosine = dot(walk.direction, hit.normal);
  hit.step = Arms::armor_step(round, hit, cosine, hit.incoming, walk.vehicle.damage_rng().real());
  hit.scar = walk.family;
  hit.exit = hit.structure && !hit.entering && impact.internal;
  hit.incidence_deg = degrees(std::acos(clamp(std::abs(cosine), 0, 1)));
  const bool again = hit.path_mm && hit.fitting && worn.contains(*hit.fitting);
  armor_.mark(hit, {.caliber = round.caliber,
                    .heading = walk.direction,
                    .penetrated = hit.step.penetrated,
                    .ricochet = hit.step.ricochet,
                    .scar = hit.scar,
                    .exit = hit.exit,
                    .shown = !again});
  impact.remaining = hit.step.remaining;
  impact.layers.push_back(hit);
  if (const HitZone* optic = hit.optic >= 0 ? optical_zone(hit.optic) : nullptr;
      optic && !hit.step.ricochet) {
    const double loss = hit.step.penetrated ? clamp(round.damage / OPTIC_KILLS, GRAZE, 1) : GRAZE;
    walk.vehicle.damage_part(*optic, loss, Harm::OPTIC_STRUCK, hit.point, walk.result);
  }
  if (hit.optic < 0) damage_fitting(walk, hit, worn);
  return hit;
}

void DamageModel::enter_room(Walk& walk, Course& course, const LayerHit& hit) {
  Impact& impact = walk.impact;
  impact.penetrated = impact.internal = true;
  const double behind = (hit.exit_distance > 0 ? hit.exit_distance : hit.distance) + BEHIND_PLATE;
  if (walk.family == TerminalFamily::JET && !impact.jet)
    impact.jet = Impact::Place{hit.point, walk.direction};
  if (walk.family == TerminalFamily::BURST) {
    course.blast = behind;
    course.blast_host = hit.host;
    impact.remaining = 0;
  } else if (course.spalls.size() < 2 && walk.round.caliber >= HEAVY) {
    course.spalls.push_back({course.origin + walk.direction * behind, hit.host,
                             clamp(impact.remaining / std::max(impact.initial, 1.0), 0, 1), hit.incoming});
  }
}

void DamageModel::burst(Walk& walk, const Course& course) {
  Impact& impact = walk.impact;
  const Vec3 at = course.origin + walk.direction * course.blast;
  const bool fused = walk.family == TerminalFamily::FUSED, outside = course.blast_host < 0;
  walk.add_to_path(at);
  if (fused && !outside) {
    impact.fuse = Fuse::BURST;
    push_on(walk, at, course.blast_host, impact.remaining / std::max(impact.initial, 1.0));
  } else if (fused) {
    impact.fuse = Fuse::BURST_OUTSIDE;
    impact.detonated = true;
    walk.result.events.emplace_back("引信在舱外起爆");
  }
  impact.remaining = 0;
  explode(walk, at, walk.direction, course.blast_host,
          outside ? EffectKind::OUTSIDE
          : fused ? EffectKind::CASE
                  : EffectKind::HE_CASE);
}

// It flies on from behind the last thing that it can have met.
void DamageModel::leave(Walk& walk, const Course& course, const ShotTrace& trace) {
  Impact& impact = walk.impact;
  double end = std::max(course.clear, course.last);
  for (const PathLayer& layer : trace.armor) {
    if (!layer.structure || layer.entering || !layer.opening || layer.distance <= end) continue;
    end = layer.distance;
    impact.open_exit = true;
    impact.exit = Impact::Place{layer.point, layer.surface_normal};
  }
  if (walk.family == TerminalFamily::FUSED && course.fuse_running)
    impact.fuse_left = std::max(0.0, course.fuse - end);
  walk.add_to_path(course.origin + walk.direction * end);
}

// The part takes its share; answers what crossing it costs.
double DamageModel::strike_part(Walk& walk, const PartCrossing& part) {
  const Round& round = walk.round;
  const Impact& impact = walk.impact;
  const double energy = clamp(impact.remaining / std::max(1.0, impact.initial), 0, 1);
  const bool heavy = round.caliber >= HEAVY;
  const double scale = heavy ? lerp(SPENT_HEAVY, 1, std::sqrt(energy)) / HEAVY_KILLS
                             : lerp(SPENT_LIGHT, 1, energy) / LIGHT_KILLS;
  double loss = round.damage * walk.traits.body * scale / part.zone->durability;
  double cover = part.zone->cover * clamp(part.span / USUAL_SPAN, 0.18, 1.24);
  Harm source = Harm::SHELL;
  if (walk.family == TerminalFamily::DART) {
    cover *= DART_COVER;
    source = Harm::DART;
  } else if (walk.family == TerminalFamily::JET) {
    cover *= JET_COVER;
    source = Harm::JET;
  }
  if (part.zone->crew && heavy)
    loss = std::max(loss, lerp(PERSON_LOSES, 1, smoothstep(SPENT, CERTAIN_DEATH, impact.remaining)));
  walk.vehicle.damage_part(*part.zone, loss, source, part.point, walk.result, walk.traits.heat * energy);
  return cover;
}

void DamageModel::damage_fitting(Walk& walk, const LayerHit& hit, std::map<PartKey, PartDamage>& worn) {
  const HitZone* zone = hit.fitting ? fitting_zone(*hit.fitting) : nullptr;
  if (!zone) return;
  const double damage = walk.round.damage;
  const auto loss_by = [&](const Stress& stress, double durability, double strain = 1) {
    const double share =
        hit.step.penetrated ? 1 : strain * (hit.step.ricochet ? stress.bounced : stress.stopped);
    return damage * share / (stress.kills * durability);
  };
  const auto apply = [&](double loss, Harm source) {
    walk.vehicle.damage_part(*zone, loss, source, hit.point, walk.result);
  };
  if (hit.long_skirt) {
    const double strained = smoothstep(0.65, 1, hit.incoming / std::max(1.0, hit.step.effective));
    const double loss = clamp(loss_by(SKIRT, zone->durability, strained), 0, 1);
    if (loss > 0.0001) apply(loss, Harm::SKIRT_STRUCK);
  } else if (hit.path_mm) {
    const double loss = clamp(loss_by(COMPOSITE, std::max(0.01, hit.durability)), 0.01, COMPOSITE_LOSES);
    PartDamage& most = worn[*hit.fitting];
    if (loss > most.loss) most = {loss, hit.point};
  } else if (zone->key.kind == PartKind::EXTERNAL_ARMOR) {
    apply(clamp(loss_by(PLATE, zone->durability), 0.015, 1), Harm::PLATE_STRUCK);
  } else if (hit.step.penetrated) {
    apply(clamp(damage / ROOF_KILLS, GRAZE, 1), Harm::ROOF_STRUCK);
  } else if (!hit.step.ricochet) {
    apply(ROOF_GRAZE, Harm::ROOF_STRUCK);
  }
}

}  // namespace tess
