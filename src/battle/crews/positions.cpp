#include "battle/crews/positions.hpp"

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "ground/surfaces.hpp"

namespace tess {

namespace {

// Where it can stand at all, in m
constexpr double TURN_ROOM = 8, TURN_WIDTHS = 2;  // between places that it compares; or widths of the vehicle
constexpr double BORDER = 4;                      // of the map, or its width
constexpr double STEEPEST = 0.86, STEP = 1.75;    // up or down on the next step
constexpr Vec3 ROOM(0.96, 0.88, 0.86);            // widths, m and lengths of the vehicle that must be free
constexpr double ROOM_LIFT = 0.92;                // above the ground, to its middle
constexpr double HULL = 0.76, TURRET = 1.58;      // above the ground, that cover may hide
constexpr double EYE = 0.92, SHELTER = 0.95;      // above the ground, to see the way on and the enemy

constexpr double DETOUR = 1.5, DETOUR_MORE = 8;  // times the straight way, and so many m, to get there

// The place with the most points wins
constexpr double FOR_METRE = -0.43, FOR_METRE_TO_GO = -0.095;  // from where it wants to be, from where it is
constexpr double FOR_SLOPE = -9;                               // for each m on the next step
constexpr double FOR_TIGHT = -60;                              // only where there is no other
constexpr double FOR_FORMER = -13, SAME = 8;                   // where it has just been, within so many m
constexpr double FOR_CROWD = -2.8, CROWD = 12;                 // for each m that a friend is nearer than that

// For who withdraws
constexpr double FOR_COVER = 38, FOR_OPEN = -16;
constexpr double FOR_DISTANCE = 0.59, FOR_DISTANCE_MOST = 28;  // for each m gained
constexpr double FOR_DEAD_END = -12, ONWARD = 9;               // when the way on is closed within so many m
// For who fights from there
constexpr double FOR_PEEKING = 17, FOR_HIDING = 8;  // by caution: over cover, or only behind it
constexpr double FOR_FAR = -0.44, FAR = 0.84;       // for each m beyond that share of its gun's reach
constexpr double FOR_NEAR = -0.65, NEAR = 25;       // for each m nearer than that
// For who searches or follows an order, the second by caution
constexpr double FOR_COVERED_SEARCH = 8, FOR_COVERED_ORDER = 6;

// Who changes places in a fight doesn't drive round a whole trench for it.
bool at_hand(const OpenGround& ground, const Vec3& here, const Vec3& there) {
  if (ground.straight(here, there)) return true;
  const std::vector<Vec3> way = ground.way(here, there);
  return !way.empty() && way_length(here, way) < DETOUR * flat_distance(here, there) + DETOUR_MORE;
}

}  // namespace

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
  return hidden(map.on_ground({at.x, at.z}) + UP * SHELTER, threat);
}

std::optional<Positions::Spot> Positions::pick(const Battlefield& map, const OpenGround& ground,
                                               Vehicle& vehicle, const Wish& wish) {
  ray_.except = {&vehicle};
  const Vec3 here = vehicle.world_position();
  const Vec3 away = known(wish.threat) ? level(here - wish.threat) : level(vehicle.world().basis[2]);
  const Vec3 across = normalized(cross(UP, away)) * wish.lane;
  const double turn = std::max(TURN_WIDTHS * wish.span.x, TURN_ROOM);
  const Rect domain = map.bounds.grown(-std::max(BORDER, wish.span.x));
  std::vector<Spot> spots;
  for (const Vec3& offset : {Vec3(0.0), across * turn, -across * turn, away * turn, (away + across) * turn}) {
    const Vec3 wanted = wish.anchor + offset;
    Spot spot{.point = map.on_ground(domain.clamped({wanted.x, wanted.z}))};
    const Vec3 beyond = spot.point + away * STEP;
    const double slope = std::abs(map.elevation({beyond.x, beyond.z}) - spot.point.y);
    if (slope > STEEPEST || !ground.open(spot.point) || !room(map, vehicle, wish, spot.point)) continue;
    spot.score = rate(vehicle, wish, spot, slope, away);
    if (!ground.roomy(spot.point)) spot.score += FOR_TIGHT;
    spots.push_back(spot);
  }
  std::ranges::stable_sort(spots, std::greater(), &Spot::score);
  const auto best = std::ranges::find_if(spots, [&](const Spot& spot) {
    return wish.purpose == Purpose::ORDER || at_hand(ground, here, spot.point);
  });
  return best == spots.end() ? std::nullopt : std::optional(*best);
}

bool Positions::room(const Battlefield& map, Vehicle& vehicle, const Wish& wish, const Vec3& point) const {
  const Vec3 way = known(wish.threat) ? wish.threat - point : point - vehicle.world_position();
  const Basis turned = std::hypot(way.x, way.z) < 0.1 ? Basis(1.0) : facing(level(way));
  const Vec3 size = ROOM * Vec3(wish.span.x, 1, wish.span.y);
  std::vector<Handle<Body>> except = map.soil;  // uneven ground is no obstacle
  except.emplace_back(&vehicle);
  return !World::current().in_box(size, {turned, point + UP * ROOM_LIFT}, Layers::SUPPORT | Layers::VEHICLE,
                                  except);
}

double Positions::rate(Vehicle& vehicle, const Wish& wish, Spot& spot, double slope, const Vec3& away) {
  const Vec3 here = vehicle.world_position();
  double score = FOR_METRE * distance(spot.point, wish.anchor) +
                 FOR_METRE_TO_GO * distance(spot.point, here) + FOR_SLOPE * slope;
  if (known(wish.former) && distance(wish.former, spot.point) <= SAME && wish.purpose != Purpose::ORDER)
    score += FOR_FORMER;
  if (wish.friends) {
    for (const auto& [number, mate] : *wish.friends)
      if (distance(mate, here) > 1) score += FOR_CROWD * std::max(0.0, CROWD - distance(mate, spot.point));
  }
  if (!known(wish.threat)) return score;

  spot.covered = hidden(spot.point + UP * HULL, wish.threat);
  const double gap = distance(spot.point, wish.threat);
  switch (wish.purpose) {
    case Purpose::WITHDRAWAL: {
      score += spot.covered ? FOR_COVER : FOR_OPEN;
      score += std::min(FOR_DISTANCE_MOST, FOR_DISTANCE * (gap - distance(here, wish.threat)));
      const Vec3 eye = spot.point + UP * EYE;
      if (hidden(eye, eye + away * ONWARD)) score += FOR_DEAD_END;
      break;
    }
    case Purpose::ENGAGEMENT: {
      const bool peeks = spot.covered && !hidden(spot.point + UP * TURRET, wish.threat);
      score += wish.caution * (peeks ? FOR_PEEKING : spot.covered ? FOR_HIDING : 0);
      score += FOR_FAR * std::max(0.0, gap - FAR * wish.reach) + FOR_NEAR * std::max(0.0, NEAR - gap);
      break;
    }
    case Purpose::SEARCH:
      if (spot.covered) score += FOR_COVERED_SEARCH;
      break;
    case Purpose::ORDER:
      if (spot.covered) score += FOR_COVERED_ORDER * wish.caution;
      break;
  }
  return score;
}

}  // namespace tess
