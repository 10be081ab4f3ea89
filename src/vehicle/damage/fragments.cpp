// Splinters: short straight rays that spend their energy on what they meet.

#include "vehicle/body/armor_shell.hpp"
#include "vehicle/damage/walk.hpp"

namespace tess {

using Arms::TerminalFamily;

namespace {

// Counted in impact.fragment_samples over all bursts of a round. Aimed rays that hit add to it,
// but only the spiral in throw_fragments stops at it.
constexpr int MOST_SAMPLES = 38;  // of one round
constexpr double FADED = 0.038;   // energy that does nothing any more
constexpr double AIMED = 0.65;    // of the strength, for splinters that fly straight at a part
constexpr double FAR = 0.38;      // of their force at the end of their reach
constexpr double STUNS = 0.2;     // force that stuns people too
constexpr double USUAL_SPEED = 176, USUAL_MASS = 7;  // m/s and kg of a round that throws the usual number
constexpr double GOLDEN_ANGLE = 2.399963;

int usual_samples(EffectKind kind) {
  switch (kind) {
    case EffectKind::JET_SPALL:
      return 5;
    case EffectKind::SCAB:
      return 12;
    case EffectKind::CASE:
      return 9;
    case EffectKind::OUTSIDE:
      return 6;
    default:
      return 8;
  }
}

}  // namespace

// Works out how densely splinters fly, then hands over to throw_fragments. A round at USUAL_SPEED
// and USUAL_MASS that arrives with its full pen has a motion of 1, which is past 0.76 and gives
// the full smoothstep. The max(1.0, …) keeps a penetration of 0 from being divided by.
void DamageModel::throw_spall(Walk& walk, const Vec3& point, int host, double force, double incoming,
                              bool through) {
  const Impact& impact = walk.impact;
  const Round& round = walk.round;
  const bool jet = walk.family == TerminalFamily::JET;
  const double retained = clamp(incoming / std::max(1.0, impact.initial), 0, 1);
  const double contact = clamp(incoming / std::max(1.0, round.pen), 0, 1.3);
  const double pace = walk.speed / USUAL_SPEED, mass = std::pow(round.flight_mass / USUAL_MASS, 0.42);
  const double motion = pace * pace * mass * contact;
  double density = smoothstep(0.055, 0.76, motion) * lerp(0.41, 1, retained);
  if (!jet) {
    // A round that hardly feels the plate leaves little behind.
    const double unscreened = pace * pace * mass * clamp(impact.initial / std::max(1.0, round.pen), 0, 1.3);
    // Twice the usual speed makes pace² 4. With the usual mass and an initial equal to pen, that
    // is past 3.7 and leaves 0.23 of the density.
    density *= lerp(1, 0.23, smoothstep(1.5, 3.7, unscreened));
    if (through)
      density *= lerp(1, 0.44, smoothstep(0.63, 0.94, impact.remaining / std::max(1.0, impact.initial)));
  }
  // A copy, so that scaling by caliber leaves walk.traits as it was. Caliber 75 keeps the
  // strength; 150 would give 1.74 but is held at 1.42.
  Arms::ImpactTraits::Spall spall = walk.traits.spall;
  spall.strength *= clamp(std::pow(round.caliber / 75, 0.8), 0.32, 1.42);
  throw_fragments(walk, {.kind = walk.family == TerminalFamily::DART ? EffectKind::DART_SPALL
                                 : jet                               ? EffectKind::JET_SPALL
                                                                     : EffectKind::SPALL,
                         .point = point,
                         .axis = walk.direction,
                         .host = host,
                         .spall = spall,
                         .power = force,
                         .heat = walk.traits.heat,
                         .source = Harm::SPLINTERS,
                         .checks = walk.family == TerminalFamily::FUSED || jet ? 3 : 7,
                         .density = density});
}

// Casts aimed rays first and then a spiral, both on the same list of near zones and under the same
// query limit.
void DamageModel::throw_fragments(Walk& walk, const Fragments& from) {
  Impact& impact = walk.impact;
  const double reach = from.spall.reach * lerp(0.62, 1, from.power);
  const double strength = from.spall.strength * lerp(0.35, 1, from.power);
  // With 8 usual samples and a density of 0.5 this is 8 × 0.6 = 4.8, so 5.
  const int samples = std::max(1, int(std::round(usual_samples(from.kind) * lerp(0.2, 1, from.density))));
  impact.origins.push_back({from.kind, from.point, from.axis, strength, from.density, samples});
  std::vector<Candidate> near = candidates(walk, from.point, from.host, reach);
  const int checks = std::min(from.checks, samples);
  // screen_queries runs on through the whole round, so a burst may add up to checks to it, but not
  // beyond MOST_QUERIES.
  const int limit = std::min(MOST_QUERIES, impact.screen_queries + checks);
  // The tangent of the cone's half angle; below 0 the splinters fly in all directions.
  const double cone = from.spall.spread;

  // Some fly straight at what is near.
  std::set<const HitZone*> aimed;
  const int begun = impact.screen_queries;
  for (std::size_t i = 0; i < near.size(); ++i) {
    // Aimed rays stop at half of the checks, rounded up, and leave the rest to the spiral: of 7
    // they take 4.
    if ((impact.screen_queries - begun) * 2 >= checks || impact.screen_queries >= limit) break;
    const HitZone& zone = *near[i].zone;
    if (aimed.contains(&zone)) continue;
    Vec3 target = near[i].center;
    // The aim is the point of the box closest to the axis at the target's depth, moved 23% toward
    // the centre. So a long part can be hit although its centre lies outside the cone.
    if (cone >= 0 && !zone.crew) {
      const double depth = std::max(0.0, dot(near[i].center - from.point, from.axis));
      const Vec3 within = zone.bounds.clamped(near[i].inside * (from.point + from.axis * depth));
      target = lerp(zone.anchor->world() * within, near[i].center, 0.23);
    }
    const Vec3 heading = normalized(target - from.point);
    // 1 / √(1 + cone²) is the cosine of the half angle: a spread of 1 gives 0.707, or 45°.
    if (heading == Vec3(0.0) || (cone >= 0 && dot(heading, from.axis) < 1 / std::sqrt(1 + cone * cone)))
      continue;
    aimed.insert(&zone);
    cast_ray(walk, from, near, heading, reach, AIMED * strength, limit, false);
  }

  // The others fill the cone in a spiral.
  const Vec3 sideways = normalized(cross(from.axis, std::abs(from.axis.y) < 0.96 ? UP : RIGHT));
  // Together with sideways this spans the plane across the axis. RIGHT replaces UP for a nearly
  // vertical axis, where the cross product would shrink to almost nothing.
  const Vec3 across = cross(sideways, from.axis);
  for (int i = 0; i < samples && impact.fragment_samples < MOST_SAMPLES; ++i) {
    // √u spreads the rays evenly over the cone's section. Without a cone, the two factors keep the
    // length at 1: the first of 4 samples has u = 0.125, so 0.75 along the axis and 0.66 across
    // it.
    const double u = (i + 0.5) / samples, angle = GOLDEN_ANGLE * i;
    const Vec3 radial = sideways * std::cos(angle) + across * std::sin(angle);
    const Vec3 heading = cone >= 0 ? normalized(from.axis + radial * (cone * std::sqrt(u)))
                                   : from.axis * (1 - 2 * u) + radial * std::sqrt(4 * u * (1 - u));
    const double share = remainder(0.67 + 0.618034 * i, 1);
    cast_ray(walk, from, near, heading, reach, strength * lerp(0.36, 0.96, share), limit, true);
  }
}

std::vector<DamageModel::Candidate> DamageModel::candidates(const Walk& walk, const Vec3& point, int host,
                                                            double reach) const {
  std::vector<Candidate> found;
  const auto look = [&](const HitZone& zone) {
    // A host below 0 means a burst in the open, which can reach zones of any host.
    const bool belongs = host < 0 || zone.host == host || (host == 0 && zone.ring) || zone.carrier == host;
    if (!belongs || !walk.vehicle.damage_zone_present(zone) || walk.vehicle.part_health(zone.key) <= 0)
      return;
    const Transform& frame = zone.anchor->world();
    const Transform inside = frame.inverse();
    // Squared distance to the nearest point of the box, 0 inside it, hence the comparison with the
    // squared reach.
    const double gap = length_squared(frame * zone.bounds.clamped(inside * point) - point);
    if (gap < reach * reach) found.push_back({&zone, inside, frame * zone.bounds.center(), gap});
  };
  for (const HitZone* zone : internal_) look(*zone);
  for (const HitZone* zone : exposed_) look(*zone);
  if (host < 0)
    for (const auto& [index, zone] : optics_) look(*zone);
  // Nearest first, because the few aimed rays go to the head of the list.
  std::ranges::stable_sort(found, {}, &Candidate::gap);
  return found;
}

void DamageModel::cast_ray(Walk& walk, const Fragments& from, std::vector<Candidate>& near,
                           const Vec3& heading, double reach, double power, int limit, bool record_miss) {
  Impact& impact = walk.impact;
  struct Contact {
    const HitZone* zone;
    double distance;
  };
  std::vector<Contact> contacts;
  // Past the limit no contact is sought, and the ray is handled as a miss.
  if (impact.screen_queries < limit) {
    for (const Candidate& candidate : near) {
      const Span span = crossing(*candidate.zone, candidate.inside, from.point, heading, reach);
      if (span) contacts.push_back({candidate.zone, span.near});
    }
  }
  // A miss costs no armour query. Aimed rays drop it; spiral rays still count and record a short
  // stub.
  if (contacts.empty()) {
    if (!record_miss) return;
    ++impact.fragment_samples;
    impact.rays.push_back({.from = from.point,
                           .to = from.point + heading * std::min(0.3, reach),
                           .kind = from.kind,
                           .strength = power,
                           .direction_only = true});
    return;
  }
  ++impact.fragment_samples;
  std::ranges::stable_sort(contacts, {}, &Contact::distance);
  const double far = contacts.back().distance;
  // The extra 6 mm keep the last contact in front of the boundary when no armour is in the way, as
  // the loop stops at distance >= boundary.
  const double boundary = screen(walk, from.point, heading, far + 0.006);
  double energy = power, end = boundary;
  int hits = 0;
  std::set<PartKey> struck;
  for (const Contact& contact : contacts) {
    if (contact.distance >= boundary || energy < FADED) break;
    const HitZone& zone = *contact.zone;
    const double health = walk.vehicle.part_health(zone.key);
    // Health is read again, since an earlier ray of this burst may have finished the part.
    // Sections that share a key are hurt once per ray.
    if (struck.contains(zone.key) || !walk.vehicle.damage_zone_present(zone) || health <= 0) continue;
    struck.insert(zone.key);
    // At half the reach the factor is 0.69, so an energy of 0.5 strikes with 0.345.
    const double weight = energy * lerp(1, FAR, contact.distance / reach);
    walk.vehicle.damage_part(zone, weight / zone.durability, from.source,
                             from.point + heading * contact.distance, walk.result, from.heat * weight);
    if (zone.crew && weight >= STUNS) walk.vehicle.shock_crew(zone, 0.68 * weight, walk.result);
    impact.internal |= zone.host >= 0;
    ++hits;
    const bool fitting =
        zone.key.kind == PartKind::INTERIOR_BULKHEAD || zone.key.kind == PartKind::INTERIOR_LINER;
    // Liners and bulkheads screen less as they wear, by their health before this hit: energy 0.5,
    // screening 0.4 and health 0.5 leave 0.4.
    energy *= 1 - zone.screening * (fitting ? health : 1);
    if (energy < FADED) end = contact.distance;
  }
  impact.rays.push_back({.from = from.point,
                         .to = from.point + heading * end,
                         .kind = from.kind,
                         .strength = power,
                         .hits = hits,
                         .blocked = boundary <= far});
}

// How far a splinter can fly before armour stops it.
double DamageModel::screen(Walk& walk, const Vec3& point, const Vec3& heading, double reach) const {
  ++walk.impact.screen_queries;
  // Openings let a splinter pass. The first solid layer decides, so the path has to list its
  // layers from near to far.
  for (const PathLayer& layer : armor_.path(point, heading, reach, true))
    if (!layer.opening) return layer.distance;
  return reach;
}

}  // namespace tess
