// Where a round's straight way meets a vehicle.

#include "vehicle/body/armor_shell.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/damage/compartments.hpp"
#include "vehicle/damage/damage_model.hpp"

namespace tess {

namespace {

// Starts from 0 to reach and cuts it, axis by axis, to what lies between two faces. Low 1, high 3,
// origin 0 and a heading component of 0.5 leave 2 to 6. A ray that starts within the box gets near
// = 0.
Span cross_box(const Box& box, const Vec3& origin, const Vec3& heading, double reach) {
  Span span{0, reach};
  for (int axis = 0; axis < 3; ++axis) {
    // Nearly parallel to these faces, the ray lies between them all the way or misses the box;
    // dividing by such a heading would blow up.
    if (std::abs(heading[axis]) < 0.00001) {
      if (origin[axis] < box.low[axis] || origin[axis] > box.high[axis]) return {};
      continue;
    }
    const double a = (box.low[axis] - origin[axis]) / heading[axis],
                 b = (box.high[axis] - origin[axis]) / heading[axis];
    span.near = std::max(span.near, std::min(a, b));
    span.far = std::min(span.far, std::max(a, b));
  }
  return span ? span : Span();
}

}  // namespace

// ---- The rooms that a ray passes

DamageModel::Compartments DamageModel::compartments(const std::vector<PathLayer>& armor, double reach) const {
  // Pairs entries with exits host by host, which needs each host's layers in the order of the ray.
  // Structural openings count too: a hatch bounds the room as a plate does.
  Compartments rooms;
  std::map<int, double> open;
  for (const PathLayer& layer : armor) {
    if (!layer.structure) continue;
    if (layer.entering) {
      open[layer.host] = layer.distance;
      continue;
    }
    const auto entry = open.find(layer.host);
    // An exit without an entry means that the ray began in the room, so the stretch starts at 0.
    rooms.spans[layer.host].push_back({entry == open.end() ? 0 : entry->second, layer.distance});
    if (entry != open.end()) open.erase(entry);
  }
  for (const auto& [host, from] : open) rooms.spans[host].push_back({from, reach});
  return rooms;
}

// Answers -1 outside all rooms. Any other host goes before host 0, which is merely remembered
// while the rest is looked at. Points within 3 mm of either end don't count as in the room.
int DamageModel::Compartments::host_at(double distance) const {
  int found = -1;
  for (const auto& [host, stretches] : spans) {
    for (const Span& stretch : stretches) {
      if (distance <= stretch.near + 0.003 || distance >= stretch.far - 0.003) continue;
      if (host != 0) return host;
      found = 0;
    }
  }
  return found;
}

// Keeps just the nearest overlap, so a part that reaches into two stretches of its room is met
// once, at the first.
Span DamageModel::Compartments::clip(const HitZone& zone, const Span& span) const {
  Span best;
  const auto look = [&](int host) {
    const auto stretches = spans.find(host);
    if (stretches == spans.end()) return;
    for (const Span& stretch : stretches->second) {
      const Span part{std::max(span.near, stretch.near + 0.002), std::min(span.far, stretch.far)};
      if (part && part.near < best.near) best = part;
    }
  };
  look(zone.host);
  if (zone.ring && zone.host != 0) look(0);
  return best;
}

// ---- Zones

Span DamageModel::crossing(const HitZone& zone, const Vec3& origin, const Vec3& direction,
                           double reach) const {
  return crossing(zone, zone.anchor->world().inverse(), origin, direction, reach);
}

Span DamageModel::crossing(const HitZone& zone, const Transform& inside, const Vec3& origin,
                           const Vec3& direction, double reach) {
  const Vec3 from = inside * origin, heading = inside.direction(direction);
  const Span box =
      cross_box(zone.slack > 0 ? zone.bounds.grown(zone.slack) : zone.bounds, from, heading, reach);
  if (!box || !zone.shape) return box;
  const Span exact = zone.shape(from, heading, box);
  return exact ? exact : Span();
}

std::vector<PartCrossing> DamageModel::cross_inside(const Victim& vehicle, const Vec3& origin,
                                                    const Vec3& direction,
                                                    const std::vector<PathLayer>& armor, double reach) const {
  const Compartments rooms = compartments(armor, reach);
  std::vector<PartCrossing> found;
  for (const HitZone* zone : internal_) {
    // Without rooms the ray passes no structural layer, and only people remain to be met.
    if ((rooms.spans.empty() && !zone->crew) || !vehicle.damage_zone_present(*zone)) continue;
    const Span whole = crossing(*zone, origin, direction, reach);
    if (!whole) continue;
    const Span clipped = rooms.clip(*zone, whole);
    // People can be met through a hatch; all else only in its room.
    if (!zone->crew && !clipped) continue;
    const Span span = zone->crew ? whole : clipped;
    // Tells whether a person is met in the room or before it. A body from 2.0 in a room from 1.5
    // is clipped to 2.0: inside. With the room from 2.1 it is clipped to 2.102, beyond 2.004: not
    // inside.
    const bool inside = zone->crew ? clipped && clipped.near <= whole.near + 0.004 : true;
    found.push_back(
        {zone, span.near, span.far - span.near, origin + direction * span.near, -direction, inside});
  }
  return found;
}

// ---- The whole way

Box DamageModel::world_bounds() const {
  return transformed(envelope_, body_.world()).grown(0.002);
}

std::optional<ShotTrace> DamageModel::trace(const Victim& vehicle, const Vec3& origin, const Vec3& direction,
                                            double step) const {
  const Transform inside = body_.world().rigid_inverse();
  // The diagonal is added so that an envelope entered within this step is crossed to its far side,
  // and reach covers the whole of it.
  const Span hull =
      cross_box(envelope_, inside * origin, inside.direction(direction), step + length(envelope_.size()));
  if (!hull || hull.near > step) return {};

  ShotTrace trace;
  trace.reach = hull.far + 0.015;
  trace.armor = armor_.path(origin, direction, trace.reach);
  trace.distance = INF;
  for (const PathLayer& layer : trace.armor) {
    if (layer.opening) continue;
    trace.distance = layer.distance;
    break;
  }
  for (const HitZone* zone : exposed_) {
    if (!vehicle.damage_zone_present(*zone)) continue;
    const Span span = crossing(*zone, origin, direction, trace.reach);
    if (!span) continue;
    trace.outside.push_back(
        {zone, span.near, span.far - span.near, origin + direction * span.near, -direction});
    trace.distance = std::min(trace.distance, span.near);
  }
  // If the ray first meets a solid plate that leads into a room, the search inside is put off:
  // resolve runs it when trace.inside is unset. Otherwise a part may come before any armour and
  // has to count for the distance.
  const PathLayer* first = trace.armor.empty() ? nullptr : &trace.armor[0];
  if (!first || first->opening || !first->entering || !first->structure) {
    trace.inside = cross_inside(vehicle, origin, direction, trace.armor, trace.reach);
    for (const PartCrossing& part : *trace.inside) trace.distance = std::min(trace.distance, part.distance);
  }
  if (trace.distance > step) return {};
  return trace;
}

}  // namespace tess
