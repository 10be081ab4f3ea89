/*
 * Finds the ground plane on which a vehicle's springs carry its weight, and judges from it how
 * firmly the vehicle stands. The body stays fixed in its own frame and the ground is moved against
 * the wheels. geometry reads wheel stations from the design; solve copies them into slots, gives
 * them springs, and adjusts height and tilt until force and moments match. The remaining functions
 * read that result, so they need the offset, gradient, polygon and loads that solve has filled in.
 */
#include "vehicle/running/balance.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/geometry.hpp"
#include "engine/core/text.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/running/contact.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheels.hpp"

namespace tess::Balance {

namespace {

// Seen from above: z becomes the second coordinate, which is why a y size further down is a length
// along the vehicle.
Vec2 plan(const Vec3& point) {
  return {point.x, point.z};
}

}  // namespace

// ---- Where the vehicle may rest

namespace {

Station road_station(const Dict& axle, int index, int side) {
  const Dict wheel = axle.array("wheels").dict(side);
  const RoadLayout::Suspension& type = RoadLayout::suspension(axle);
  Station station{.road = true, .index = index, .side = side, .anchor = RoadLayout::anchor(axle, side)};
  station.radius = wheel.real("radius");
  station.width = wheel.real("width");
  station.rest = RoadLayout::rest(axle, wheel);
  station.stroke = RoadLayout::travel(axle, wheel);
  // The spring may give up 62% of its stroke but keeps at least 0.035 m: a rest length of 0.30 m
  // and a stroke of 0.20 m give 0.176 m.
  station.minimum = std::max(0.035, station.rest - 0.62 * station.stroke);
  station.spring_tuning = axle.real("spring", 1) * wheel.real("spring", 1) * type.spring;
  station.damping_ratio = type.damping * axle.real("damping", 1) * wheel.real("damping", 1);
  station.rating = RoadLayout::rated_load(wheel) * Contact::GRAVITY;
  station.name = type.name;
  // The type is recognised by its address in the table, which works as long as suspension returns
  // a reference to the entry and not a copy.
  station.progressive = &type == &RoadLayout::SUSPENSIONS[RoadLayout::HYDRAULIC];
  station.paired = &type == &RoadLayout::SUSPENSIONS[RoadLayout::BEAM];
  return station;
}

Station track_station(const Dict& design, int index, int side) {
  const Dict running = design.dict("running");
  const Dict wheel = design.array("wheels").array(side).dict(index);
  const Power::Suspension& type = Power::suspension(running);
  Station station{.index = index, .side = side, .anchor = Design::wheel_anchor(design, side, wheel)};
  // A side that is switched off still yields stations, but solve takes no support from them.
  station.eligible = design.array("suspension").flag(side);
  station.belt = station.eligible && TrackWheels::has_belt(design, side);
  station.radius = wheel.real("radius");
  // With a belt the wheel stands on the track, so the belt adds to the radius and its full width
  // bears; a bare wheel has its own share of that width.
  if (station.belt) station.radius += Tracks::ground_clearance(running.real("belt_thickness"));
  station.width = running.real("width") * (station.belt ? 1 : Power::wheel(running, wheel).width_scale);
  station.rest = Design::wheel_rest(design, wheel);
  station.stroke = running.real("travel") * type.travel;
  station.minimum = std::max(0.025, station.rest - station.stroke);
  // Tuning is relative: a stored spring of 175 or damper of 25 leaves the other factors as they
  // are. Damping is then held between 0.22 and 0.88.
  station.spring_tuning = running.real("spring") / 175 * wheel.real("spring_scale", 1) * type.spring;
  station.damping_ratio = clamp(running.real("damper") / 25 * type.damper, 0.22, 0.88);
  station.name = type.name;
  return station;
}

}  // namespace

std::vector<Station> geometry(const Dict& design) {
  std::vector<Station> stations;
  // An active road layout takes the place of the track wheels, which are then not read.
  if (RoadLayout::active(design)) {
    const Array axles = design.dict("road").array("axles");
    // The two wheels of an axle must stay neighbours, side 0 first, because press finds the other
    // end of a beam axle at i ^ 1. Leaving out a single road wheel would break the pairs.
    for (std::size_t i = 0; i < axles.size(); ++i)
      for (const int side : {0, 1}) stations.push_back(road_station(axles.dict(i), int(i), side));
    return stations;
  }
  for (const int side : {0, 1}) {
    const std::size_t count = design.array("wheels").array(side).size();
    for (std::size_t i = 0; i < count; ++i) stations.push_back(track_station(design, int(i), side));
  }
  return stations;
}

// ---- Equilibrium: the ground is the plane (h, a, b) whose height at a slot is lever · plane

namespace {

// The pointer leads into the result's slots, so that vector must not grow while supports are in
// use.
struct Support {
  Slot* slot;
  Vec3 lever{0.0};  // 1 and the plan distance from the centre of mass, by the layout's span
};
using Supports = std::vector<Support>;

Slot unloaded(const Station& station) {
  Slot slot{station};
  slot.label = Text::format(station.road ? "%s第 %d 轴车轮" : "%s负重轮 %d", Design::SIDE_NAMES[station.side],
                            station.index + 1);
  // The underside of the wheel with its spring fully extended; ground above this height compresses
  // it. An anchor at 0.90 m, rest length 0.30 m and radius 0.35 m put it at 0.25 m.
  slot.foot = station.anchor.y - station.rest - station.radius;
  slot.maximum = station.rest - station.minimum;
  return slot;
}

// Gives every support its spring for the mass it carries, and answers what all can carry together.
double spring_up(const Supports& supports, double mass, const Vec3& center) {
  constexpr double LEAST_ROAD_LOAD = 45;  // kg
  std::vector<Vec3> anchors;
  for (const Support& support : supports) anchors.push_back(support.slot->anchor);
  const std::vector<double> shares = Contact::load_shares(anchors, center);

  double capacity = 0;
  for (std::size_t i = 0; i < supports.size(); ++i) {
    Slot& slot = *supports[i].slot;
    // The least load keeps a road wheel with a tiny share from getting its spring and limit from
    // almost nothing.
    const double nominal = slot.road ? std::max(LEAST_ROAD_LOAD, mass * shares[i]) : mass * shares[i];
    slot.rate = slot.road
                    ? Contact::road_rate(nominal, slot.stroke, slot.rest, slot.minimum, slot.spring_tuning)
                    : Contact::track_rate(nominal, slot.rest, slot.minimum, slot.spring_tuning);
    slot.damping = Contact::damping_for(slot.rate, nominal, slot.damping_ratio);
    slot.limit = nominal * Contact::GRAVITY * Contact::SUPPORT_WEIGHT_LIMIT;
    // What the spring bears at its shortest. The smaller of this and the load limit counts,
    // without the extra stiffness of a progressive spring.
    const double stop =
        Contact::spring_travel(slot.minimum, slot.maximum, slot.minimum, slot.stroke) * slot.rate;
    capacity += std::min(slot.limit, stop);
  }
  return capacity;
}

// `slope` tells how the force changes with the plane. Its small starting value keeps the equations
// solvable when no wheel adds to it.
struct Response {
  Vec3 force{0.0};  // upward, and its moments in roll and pitch
  Basis slope{0.5};
};

// A ground that lifts the wheels so far presses them back like this. Stores what each carries.
Response press(const Supports& supports, const Vec3& plane) {
  constexpr double COUPLING = 0.12;     // of a beam axle's other end
  constexpr double PROGRESSION = 0.74;  // how much stiffer a gas spring ends
  std::vector<double> lifts;
  // The lifts are worked out before the loop because a beam wheel needs its partner's, which may
  // come later in the list.
  for (const auto& [slot, lever] : supports) lifts.push_back(dot(lever, plane) - slot->foot);

  Response response;
  for (std::size_t i = 0; i < supports.size(); ++i) {
    const auto& [slot, lever] = supports[i];
    double lift = lifts[i];
    // Each end takes over 12% of the difference, within a limit. With a stroke of 0.2 m, lifts of
    // 0.10 and 0.05 m become 0.094 and 0.056 m.
    if (slot->paired && lift > 0)
      lift += COUPLING * clamp(lifts[i ^ 1] - lift, -0.3 * slot->stroke, 0.3 * slot->stroke);
    slot->compression = clamp(lift, 0, slot->maximum);
    const double stiffer = slot->progressive ? PROGRESSION * slot->compression / slot->stroke : 0;
    const double length = slot->rest - slot->compression;
    const double travel = slot->compression > 0
                              ? Contact::spring_travel(length, slot->compression, slot->minimum, slot->stroke)
                              : 0;
    slot->load = std::min(slot->limit, travel * slot->rate * (1 + stiffer));
    response.force += lever * slot->load;

    // A wheel in the air, at its stop or at its load limit does not answer to a small move of the
    // ground, so it adds nothing to the slope.
    if (lift <= 0 || lift >= slot->maximum || slot->load >= slot->limit) continue;
    // The load of a progressive spring grows with c × (1 + k × c) for a compression c, and the
    // derivative of that has 2 × k × c, hence the doubling.
    double slope = slot->rate * (1 + 2 * stiffer);
    if (length < slot->minimum + Contact::BUMP_ZONE * slot->stroke) slope *= 1 + Contact::BUMP_RATE;
    response.slope += glm::outerProduct(lever, lever) * slope;
  }
  return response;
}

// The ground plane on which the springs carry the weight without a moment about the centre of mass.
Vec3 settle(const Supports& supports, double weight) {
  // Newton's method: the missing force and moments, solved against the slope, give the change of
  // plane. It ends at 0.035% of the weight or when the rounds run out, so the caller has to check
  // the remaining error.
  constexpr int ITERATIONS = 56, HALVINGS = 9;
  double low = INF, high = -INF, stiffness = 0;
  for (const Support& support : supports) {
    low = std::min(low, support.slot->foot);
    high = std::max(high, support.slot->foot);
    stiffness += support.slot->rate;
  }
  const Vec3 target{weight, 0, 0};
  // Starts level, at the lowest wheel plus the sink of the springs together: 200 kN on 2000 kN/m
  // adds 0.1 m.
  Vec3 plane{low + weight / stiffness, 0, 0};
  for (int i = 0; i < ITERATIONS; ++i) {
    const Response now = press(supports, plane);
    const Vec3 residual = target - now.force;
    if (length(residual) <= 0.00035 * weight) break;

    // Limited in length, so that a nearly flat slope cannot throw the plane far off. If the
    // equations have no solution the step is zero, which cannot reduce the error and so leads to
    // the fallback below.
    const Vec3 step =
        limit_length(tess::solve(now.slope, residual).value_or(Vec3(0.0)), std::max(0.3, high - low));
    double scale = 1;
    int halved = 0;
    // Wheels touching down or reaching a stop bend the response, so a full step may overshoot; it
    // is halved until the error shrinks.
    while (halved < HALVINGS &&
           length_squared(target - press(supports, plane + step * scale).force) >= length_squared(residual)) {
      scale /= 2;
      ++halved;
    }
    // If nine halvings bring no gain, the plane creeps along the residual instead, scaled down by
    // three times the total spring rate.
    plane += halved < HALVINGS ? step * scale : residual / (3 * stiffness);
  }
  return plane;
}

// The support polygon and the ground pressure under each track.
void add_footprint(Result& result) {
  Polygon touched, tracks[2];
  double force[2]{};
  for (const Slot& slot : result.slots) {
    if (slot.load <= CONTACT_LOAD) continue;
    // A wheel touches along a line across its width, so it gives the hull two points, one at each
    // edge.
    for (const double edge : {-slot.width / 2, slot.width / 2}) {
      const Vec2 point = plan(slot.anchor) + Vec2(edge, 0);
      touched.push_back(point);
      if (slot.belt) tracks[slot.side].push_back(point);
    }
    (slot.belt ? force[slot.side] : result.tire_load) += slot.load;
  }
  result.polygon = convex_hull(touched);
  // A single wheel or a single axle gives just a line, which is no base to stand on.
  result.valid = result.polygon.size() >= 3 && signed_area(result.polygon) > 0.01;
  if (!result.valid) return;
  for (const int side : {0, 1}) {
    Strip strip{.side = side, .polygon = convex_hull(tracks[side]), .load = force[side]};
    strip.area = signed_area(strip.polygon);
    // One loaded wheel encloses no area. Skipping such a track also avoids dividing by almost
    // nothing below, where 100 kN on 2 m² would make 50 kPa.
    if (strip.area <= 0.001) continue;
    strip.length = Rect::of(strip.polygon).size().y;
    strip.kpa = strip.load / strip.area / 1000;
    result.strips.push_back(strip);
  }
}

}  // namespace

Result solve(std::span<const Station> stations, double mass, const Vec3& center) {
  Result result;
  result.center = plan(center);
  for (const Station& station : stations) result.slots.push_back(unloaded(station));

  Supports supports;
  Polygon anchors;
  // Dividing the levers by the span keeps them within 1, so height and tilt weigh alike in the
  // equations. It starts at 1 to avoid dividing by a tiny distance.
  double span = 1, lowest = INF;
  for (Slot& slot : result.slots) {
    if (!slot.eligible) continue;
    supports.push_back({&slot});
    anchors.push_back(plan(slot.anchor));
    span = std::max(span, distance(anchors.back(), result.center));
    lowest = std::min(lowest, slot.foot);
  }
  // Three supports are the fewest that can fix a plane.
  if (supports.size() < 3) return result;
  for (auto& [slot, lever] : supports) {
    const Vec2 away = (plan(slot->anchor) - result.center) / span;
    lever = {1, away.x, away.y};
  }

  // Set ahead of the checks, so a vehicle that cannot settle still has a floor height, that of its
  // lowest wheel.
  result.offset = lowest;
  const double weight = mass * Contact::GRAVITY;
  const Polygon base = convex_hull(anchors);
  const double capacity = spring_up(supports, mass, center);
  // Springs push but do not pull, so the centre of mass must lie within the anchors, and together
  // they must manage 99.5% of the weight. Otherwise there is no plane to look for.
  if (base.size() < 3 || !contains(base, result.center) || capacity < 0.995 * weight) return result;

  const Vec3 plane = settle(supports, weight);
  // Pressed once more, because a trial step in settle may have left the loads of another plane in
  // the slots.
  const Vec3 left_over = Vec3(weight, 0, 0) - press(supports, plane).force;
  result.offset = plane.x;
  // The tilt was solved in units of the span: 0.1 over a span of 2 m is a slope of 0.05.
  result.gradient = Vec2(plane.y, plane.z) / span;
  result.load_error = length(left_over) / weight;
  // With more than 0.8% of the weight unaccounted for, the loads are not used for a footprint.
  if (result.load_error <= 0.008) add_footprint(result);
  return result;
}

// ---- Reading the result

double floor_height(const Result& balance, const Vec2& at) {
  // The offset is the floor height below the centre of mass, so the gradient works on the distance
  // from there.
  return balance.offset + dot(balance.gradient, at - balance.center);
}

namespace {

// From a point of a convex polygon to its edge.
double way_out(std::span<const Vec2> polygon, const Vec2& point, const Vec2& direction) {
  // Also the answer when no edge faces the direction, as with an empty polygon.
  double nearest = 128;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const Vec2 edge = polygon[(i + 1) % polygon.size()] - polygon[i];
    // Points outward when the corners run counter-clockwise: a bottom edge along (1, 0) gives (0,
    // −1).
    const Vec2 outward{edge.y, -edge.x};
    const double approach = dot(outward, direction);
    if (approach <= 0) continue;
    // The normal is not of unit length, but its length cancels in the quotient. A point slightly
    // outside counts as being at the edge, with a distance of 0.
    nearest = std::min(nearest, std::max(0.0, dot(outward, polygon[i] - point) / approach));
  }
  return nearest;
}

}  // namespace

Stability stability(const Result& balance, const Vec3& center, const Vec3& gravity) {
  Stability stability;
  stability.point = plan(center);
  stability.height = center.y - floor_height(balance, stability.point);
  if (!balance.valid || stability.height <= 0.005) return stability;
  // How fast the height above the tilted floor changes along gravity; it must be negative for the
  // line to meet the floor.
  const double alignment = gravity.y - dot(balance.gradient, plan(gravity));
  if (alignment >= -0.001) return stability;  // gravity does not lead into the ground

  // Follows gravity from the centre down to the floor. From 1.5 m above level ground, a pull of
  // (1, −10, 0) moves the point 0.15 m towards +x.
  stability.point -= plan(gravity) * (stability.height / alignment);
  const double edge = distance(stability.point, nearest_on_outline(balance.polygon, stability.point));
  const bool within = contains(balance.polygon, stability.point);
  // A point within 0.1 mm of the outline still counts as inside, though its margin may be just
  // below 0.
  stability.inside = within || edge <= 0.0001;
  stability.margin = within ? edge : -edge;
  if (!stability.inside) return stability;
  const auto distance_to = [&](double x, double z) {
    return way_out(balance.polygon, stability.point, {x, z});
  };
  stability.directions = {distance_to(-1, 0), distance_to(1, 0), distance_to(0, -1), distance_to(0, 1)};
  return stability;
}

// Slots without a rating are measured against their load limit. The least value of 1 keeps the
// division in load_color defined.
double reference_force(const Slot& slot) {
  return std::max(1.0, slot.rating > 0 ? slot.rating : slot.limit);
}

Color load_color(const Slot& slot, bool solved) {
  constexpr std::array<std::string_view, 4> HEAT{"80bea2", "e9cb77", "eb9d5e", "e9746e"};  // green to red
  if (!solved || slot.load <= CONTACT_LOAD) return hex_color("84908d");
  const double share = slot.load / reference_force(slot);
  // Each threshold passed moves one colour on: a share of 0.95 passes two and picks the third.
  return hex_color(HEAT[(share >= 0.75) + (share >= 0.9) + (share > 1)]);
}

}  // namespace tess::Balance
