#include "battle/crews/positions.hpp"

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "ground/surfaces.hpp"

namespace tess {

Positions::Positions() {
  ray_.mask = Layers::SHOT;  // vehicles give no cover: they drive away
}

bool Positions::hidden(const Vec3& from, const Vec3& to) {
  ray_.from = from;
  ray_.to = to;
  return World::current().cast(ray_, hit_);
}

bool Positions::sheltered(const Battlefield& map, Vehicle& vehicle, const Vec3& threat) {
  if (!known(threat)) return true;
  ray_.except = {&vehicle};
  const Vec3 at = vehicle.world_position();
  return hidden(map.on_ground({at.x, at.z}) + UP * 0.95, threat);
}

std::optional<Positions::Spot> Positions::pick(const Battlefield& map, const OpenGround& ground,
                                               Vehicle& vehicle, const Wish& wish) {
  constexpr double STEEPEST = 0.86, STEP = 1.75;  // m
  constexpr double TIGHT = 60;                    // only where there is no other place
  ray_.except = {&vehicle};
  const Vec3 here = vehicle.world_position();
  const Vec3 away = known(wish.threat) ? level(here - wish.threat) : level(vehicle.world().basis[2]);
  const Vec3 across = normalized(cross(UP, away)) * wish.lane;
  const double turn = std::max(2 * wish.span.x, 8.0);
  const Rect domain = map.bounds.grown(-std::max(4.0, wish.span.x));
  std::optional<Spot> best;
  for (const Vec3& offset : {Vec3(0.0), across * turn, -across * turn, away * turn, (away + across) * turn}) {
    const Vec3 wanted = wish.anchor + offset;
    Spot spot{.point = map.on_ground(domain.clamped({wanted.x, wanted.z}))};
    const Vec3 beyond = spot.point + away * STEP;
    const double slope = std::abs(map.elevation({beyond.x, beyond.z}) - spot.point.y);
    if (slope > STEEPEST || !ground.open(spot.point) || !room(map, vehicle, wish, spot.point)) continue;
    spot.score = rate(vehicle, wish, spot, slope, away);
    if (!ground.roomy(spot.point)) spot.score -= TIGHT;
    if (!best || spot.score > best->score) best = spot;
  }
  return best;
}

bool Positions::room(const Battlefield& map, Vehicle& vehicle, const Wish& wish, const Vec3& point) const {
  const Vec3 way = known(wish.threat) ? wish.threat - point : point - vehicle.world_position();
  const Basis turned = std::hypot(way.x, way.z) < 0.1 ? Basis(1.0) : facing(level(way));
  const Vec3 size(0.96 * wish.span.x, 0.88, 0.86 * wish.span.y);
  std::vector<Handle<Body>> except = map.soil;  // uneven ground is no obstacle
  except.emplace_back(&vehicle);
  return !World::current().in_box(size, {turned, point + UP * 0.92}, Layers::SUPPORT | Layers::VEHICLE,
                                  except);
}

double Positions::rate(Vehicle& vehicle, const Wish& wish, Spot& spot, double slope, const Vec3& away) {
  const Vec3 here = vehicle.world_position();
  double score =
      36 - 0.43 * distance(spot.point, wish.anchor) - 0.095 * distance(spot.point, here) - 9 * slope;
  if (known(wish.former) && distance(wish.former, spot.point) <= 8 && wish.purpose != Purpose::ORDER)
    score -= 13;
  if (wish.friends) {
    for (const auto& [number, mate] : *wish.friends) {
      if (distance(mate, here) > 1) score -= 2.8 * std::max(0.0, 12 - distance(mate, spot.point));
    }
  }
  if (!known(wish.threat)) return score;

  spot.covered = hidden(spot.point + UP * 0.76, wish.threat);
  const double gap = distance(spot.point, wish.threat);
  switch (wish.purpose) {
    case Purpose::WITHDRAWAL: {
      score += spot.covered ? 38 : -16;
      score += std::min(28.0, 0.59 * (gap - distance(here, wish.threat)));
      const Vec3 eye = spot.point + UP * 0.92;
      if (hidden(eye, eye + away * 9.0)) score -= 12;  // the way on is closed
      break;
    }
    case Purpose::ENGAGEMENT: {
      const bool peeks = spot.covered && !hidden(spot.point + UP * 1.58, wish.threat);
      score += wish.caution * (peeks ? 17 : spot.covered ? 8 : 0);
      score -= 0.44 * std::max(0.0, gap - 0.84 * wish.reach) + 0.65 * std::max(0.0, 25 - gap);
      break;
    }
    case Purpose::SEARCH:
      if (spot.covered) score += 8;
      break;
    case Purpose::ORDER:
      if (spot.covered) score += 6 * wish.caution;
      break;
  }
  return score;
}

}  // namespace tess
