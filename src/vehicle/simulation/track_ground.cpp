/*
 * Finds where each track bears on the ground and how much load each place takes. feel comes first
 * in a step: it casts below the road wheels, then below the end wheels and the belt between
 * wheels, enters a Footing for what it finds, and sums the loaded ones up for each side. stir then
 * turns these sums and the belt's speed into slip, dirt and wetness, while glide only moves the
 * wheels along with the body, from the hits of the last feel. The casts share one ray and one hit,
 * so a hit must be copied before the next cast.
 */
#include "vehicle/simulation/track_ground.hpp"

#include "kernels/driving.hpp"
#include "settings/optimization.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/running/running_side.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/simulation/bearing.hpp"

namespace tess {

namespace {

// ---- What a wheel and its suspension do that have all but failed; whole ones do everything

constexpr double WORN_SPRING = 0.32, WORN_GRIP = 0.48;

// ---- Where the belt itself bears, at its ends and between two wheels: stiff

constexpr double EDGE_REST = 0.165, EDGE_TRAVEL = 0.125;  // m
constexpr double EDGE_SAG = 0.095;                        // m under the weight that it shall carry …
constexpr double END_SHARE = 0.45, SPAN_SHARE = 0.36;     // … as a share of a road wheel's
constexpr double EDGE_LIMIT = 2.25;                       // times that weight at most
// As angles, the ground may lean about 59° from the body's up and about 68° from the world's; what
// is steeper doesn't bear the belt.
constexpr double LEVEL = 0.52, GROUND = 0.38;             // least cosines to the body's up and to the world's

// ---- What is seen and heard

constexpr double SOFT_KNOCK = 0.42;     // m/s into the ground that nobody hears
constexpr double SIDEWAYS_SLIP = 0.68;  // of the sideways speed counts as slipping
constexpr double SOILING = 0.22, SHEDDING = 0.053, WETTING = 0.16;  // 1/s, while the track stirs the ground

// Ground can push but not pull: a spring of 9000 N with a damper of −12000 N gives a load of 0.
// The record keeps both parts as they were before the clamp, so they need not add up to the load.
void bear(TrackGround::Footing& footing, const Contact::Reaction& reaction, double most) {  // N
  footing.load = clamp(reaction.spring + reaction.damper, 0, most);
  footing.record.point = footing.hit.point;
  footing.record.normal = footing.hit.normal;
  footing.record.spring = reaction.spring;
  footing.record.damper = reaction.damper;
  footing.record.load = footing.load;
}

}  // namespace

// Lives only while feel runs, since it refers to the caller's body and condition. up and forward
// are read from body, so body has to be declared before them.
struct TrackGround::Look {
  const RigidBody& body;
  const Condition& condition;
  double wetness, seconds;
  Seen seen;
  Vec3 up = body.world().basis[1], forward = -body.world().basis[2];
};

TrackGround::TrackGround(const Dict& design, const Report& report, const std::array<RunningSide*, 2>& sides)
    : sides_(sides) {
  const Dict running = design.dict("running");
  const Power::Suspension& type = Power::suspension(running);
  clearance_ = Tracks::ground_clearance(running.real("belt_thickness"));
  travel_ = running.real("travel") * type.travel;
  spring_ = running.real("spring") / 175 * type.spring;
  // A damper of 20 with a type factor of 1 gives 0.8; one of 25 would give 1 and is held at 0.88.
  damper_ = clamp(running.real("damper") / 25 * type.damper, 0.22, 0.88);

  std::vector<Vec3> anchors;
  for (const int side : {0, 1}) {
    int index = 0;
    for (const Dict& wheel : tess::records(design.array("wheels").array(side))) {
      anchors.push_back(Design::wheel_anchor(design, side, wheel));
      stations_[side].push_back({.anchor = anchors.back(),
                                 .radius = wheel.real("radius"),
                                 .rest = Design::wheel_rest(design, wheel),
                                 .spring_scale = wheel.real("spring_scale", 1),
                                 .wheel = {PartKind::WHEEL, side, index},
                                 .suspension = {PartKind::SUSPENSION, side, index}});
      ++index;
    }
  }
  // The shares come from the wheels of both sides together, left side first. The loop below must
  // walk in that same order, as wheels_ is its running index; afterwards it holds the number of
  // road wheels.
  const std::vector<double> shares = Contact::load_shares(anchors, report.center);
  for (std::vector<Station>& side : stations_)
    for (Station& station : side) station.share = shares[wheels_++];
  ray_.mask = Layers::SUPPORT;
  ray_.back_faces = false;
}

bool TrackGround::has_wheel(const Condition& condition, int side) const {
  return std::ranges::any_of(stations_[side],
                             [&](const Station& station) { return condition.efficiency(station.wheel) > 0; });
}

// With bumps_ forgotten too, bridge has nothing to probe until shape_belt finds a new bump.
void TrackGround::halt() {
  slip = {};
  knock = 0;
  contact = {};
  bumps_ = {};
}

bool TrackGround::cast(const Vec3& from, const Vec3& to) {
  ray_.from = from;
  ray_.to = to;
  return World::current().cast(ray_, hit_);
}

// Of what the stiffness of a whole wheel depends on, only the mass changes after construction, so
// an unchanged mass needs no new work. A rest length of 0.30 m with 0.29 m of travel would leave
// 0.01 m, so the shortest is held at 0.025 m.
void TrackGround::refresh_springs(double mass) {
  if (mass == springs_for_) return;
  springs_for_ = mass;
  for (std::vector<Station>& side : stations_) {
    for (Station& station : side) {
      const double nominal = mass * station.share, shortest = std::max(0.025, station.rest - travel_);
      station.rate = Contact::track_rate(nominal, station.rest, shortest, spring_ * station.spring_scale);
      station.damping = Contact::damping_for(station.rate, nominal, damper_);
    }
  }
}

// ---- Where it bears

void TrackGround::feel(const RigidBody& body, const Condition& condition, double wetness, double seconds,
                       Seen seen) {
  // These three are counted over both sides, so they are cleared once, before the loop, and not
  // for each side.
  contacts = 0;
  surfaces = {};
  knock = 0;
  if (Optimization::suspension_cache) refresh_springs(body.mass());
  const Look now{.body = body, .condition = condition, .wetness = wetness, .seconds = seconds, .seen = seen};
  for (const int side : {0, 1}) {
    footings_[side].clear();
    look_below(side, now);
    TrackContact& sum = contact[side] = {};
    for (Footing& footing : footings_[side])
      if (footing.load > 0) gather(side, footing, now);
    // A side in the air keeps its zeros, and nothing is divided by a load of zero.
    if (sum.load <= 0) continue;
    for (Vec3* mean : {&sum.position, &sum.velocity}) *mean /= sum.load;
    // Means weighted by load: 30 kN at 2 m/s and 10 kN at 4 m/s make 2.5 m/s.
    for (double* mean : {&sum.along, &sum.slip, &sum.dirt, &sum.wet}) *mean /= sum.load;
    sum.normal = normalized(sum.normal);
  }
}

void TrackGround::glide(const RigidBody& body) {
  const Vec3 up = body.world().basis[1];
  for (const int side : {0, 1}) {
    for (const Footing& footing : footings_[side]) {
      if (footing.place != Footing::WHEEL || !footing.hit) continue;
      const Station& station = stations_[side][footing.index];
      // The ground is taken as the plane that was hit last. On level ground, an anchor that has
      // since risen by 0.02 m makes the wheel hang 0.02 m lower, as far as its travel allows.
      const Vec3 moved = body.world() * station.anchor - footing.anchor, normal = footing.hit.normal;
      const double extension = footing.record.distance + dot(moved, normal) / dot(up, normal);
      sides_[side]->wheels[footing.index]->set_position(
          station.anchor - UP * clamp(extension, shortest(station), longest(station)));
    }
  }
}

void TrackGround::look_below(int side, const Look& now) {
  const RigidBody& body = now.body;
  // Squares of 0.2 m/s and about 0.12 rad/s. Below both, the belt is asked for its shape only as
  // if it were seen from afar.
  const bool moving =
      length_squared(body.linear_velocity()) > 0.04 || length_squared(body.angular_velocity()) > 0.015;
  RunningSide& gear = *sides_[side];
  // The wheels must be placed before bridge runs, which reads their positions to find the belt's
  // height between them.
  for (int wheel = 0; wheel < int(stations_[side].size()); ++wheel) carry(side, wheel, now);
  if (now.seen != Seen::NOT && gear.path_due(now.seconds, moving ? now.seen : Seen::FROM_FAR))
    shape_belt(side, now);
  if (!gear.has_belt() || body.frozen()) return;

  // Before a steep bank the end wheels bear, and between two wheels the belt itself. Of a copy nobody
  // would see it: that is pushed up by its original.
  const double wheel_mass = body.mass() / std::max(1, wheels_);
  const auto feel = [&](const Vec3& from, const Vec3& to) { return cast(from, to) ? hit_ : RayHit(); };
  int end = 0;
  for (const RunningSide::FixedWheel& wheel : gear.fixed) {
    // The loop ends at the first roller, so a fixed wheel listed after one would not be felt.
    if (wheel.role == TrackWheels::Role::ROLLER) break;
    const Vec3 start = wheel.pivot->world_position() + now.up * 0.17;
    const auto found =
        Kernels::tracked_wheel_contact(feel, start, now.up, now.forward, wheel.radius + clearance_, 0.19);
    // The probe starts 0.17 m above the pivot and EDGE_REST is 0.165 m: the end wheel bears once
    // the ground would lift its centre by more than 5 mm.
    if (found && found->extension < EDGE_REST)
      carry_edge(side, Footing::END, end, found->hit, found->extension, wheel_mass * END_SHARE, now);
    ++end;
  }
  // A belt that has failed can't bear between the wheels; the end wheels above still do.
  if (now.condition.efficiency({PartKind::TRACK, side}) <= 0) return;
  if (const std::optional<std::pair<RayHit, double>> span = bridge(side, now))
    carry_edge(side, Footing::SPAN, 0, span->first, span->second, wheel_mass * SPAN_SHARE, now);
}

void TrackGround::carry(int side, int wheel, const Look& now) {
  const Station& station = stations_[side][wheel];
  const RigidBody& body = now.body;
  const double longest = this->longest(station), shortest = this->shortest(station);
  const Vec3 anchor = body.world() * station.anchor;
  const auto feel = [&](const Vec3& from, const Vec3& to) { return cast(from, to) ? hit_ : RayHit(); };
  const auto found =
      Kernels::tracked_wheel_contact(feel, anchor, now.up, now.forward, station.radius + clearance_, longest);
  // Without ground raw stays infinite, and the clamp lets the wheel hang at its longest.
  const double raw = found ? found->extension : INF, extension = clamp(raw, shortest, longest);
  const Vec3 center = station.anchor - UP * extension;
  sides_[side]->wheels[wheel]->set_position(center);
  const double compression = std::max(0.0, station.rest - extension);
  const double wheel_health = now.condition.efficiency(station.wheel);
  // A footing is entered even for a wheel that bears nothing: records show it, and glide needs the
  // hit of a wheel that hangs just above the ground.
  Footing& footing = footings_[side].emplace_back();
  footing.index = wheel;
  footing.anchor = anchor;
  if (found) footing.hit = found->hit;
  footing.record = {.distance = raw, .extension = extension, .compression = compression, .travel = travel_};
  if (!found || compression <= 0 || wheel_health <= 0) {
    footing.record.point = body.world() * center;
    return;
  }
  const double spring_health = now.condition.efficiency(station.suspension);
  const double nominal = body.mass() * station.share;
  double rate = station.rate, damping = station.damping;
  // The stored rates hold for whole parts only. Otherwise the weaker of wheel and suspension
  // decides: at a health of 0.5 the support is 0.32 + 0.68 · 0.5 = 0.66. A suspension at 0 still
  // gives 0.32, but a wheel at 0 has already returned above.
  if (!Optimization::suspension_cache || wheel_health < 1 || spring_health < 1) {
    const double support = lerp(WORN_SPRING, 1, std::min(wheel_health, spring_health));
    rate = Contact::track_rate(nominal, station.rest, shortest, spring_ * station.spring_scale * support);
    damping = Contact::damping_for(rate, nominal, damper_ * support);
  }
  footing.nominal = nominal;
  footing.health = lerp(WORN_GRIP, 1, wheel_health);
  bear(footing,
       Contact::bear(body, found->hit,
                     {.length = raw,
                      .compression = compression,
                      .minimum = shortest,
                      .travel = travel_,
                      .rate = rate,
                      .damping = damping},
                     nominal, now.seconds),
       nominal * Contact::GRAVITY * Contact::SUPPORT_WEIGHT_LIMIT);
}

void TrackGround::carry_edge(int side, Footing::Place place, int index, const RayHit& hit, double raw,
                             double nominal, const Look& now) {
  const double shortest = EDGE_REST - EDGE_TRAVEL, extension = std::max(shortest, raw);
  const double compression = EDGE_REST - extension, weight = nominal * Contact::GRAVITY;
  // At 0.095 m of compression this spring alone carries the whole weight. The damping below,
  // √(rate · mass), is half of the critical one.
  const double rate = weight / EDGE_SAG;
  Footing& footing = footings_[side].emplace_back();
  footing.place = place;
  footing.index = index;
  footing.hit = hit;
  footing.nominal = nominal;
  footing.record = {
      .distance = raw, .extension = extension, .compression = compression, .travel = EDGE_TRAVEL};
  bear(footing,
       Contact::bear(now.body, hit,
                     {.length = raw,
                      .compression = compression,
                      .minimum = shortest,
                      .travel = EDGE_TRAVEL,
                      .rate = rate,
                      .damping = std::sqrt(rate * nominal)},
                     nominal, now.seconds),
       weight * EDGE_LIMIT);
}

// ---- What is seen and heard of it

void TrackGround::gather(int side, Footing& footing, const Look& now) {
  // Only footings with a load come here, so there is a hit whose body can be classified.
  const RayHit& hit = footing.hit;
  const double load = footing.load;
  const Vec3 velocity = now.body.velocity_at(hit.point);
  // Forward is laid into the ground's plane, so that along, lateral and normal stand square to
  // each other; lateral points to the right.
  footing.along = normalized(slide(now.forward, hit.normal));
  footing.lateral = cross(footing.along, hit.normal);
  footing.motion = {dot(velocity, footing.along), dot(velocity, footing.lateral)};
  footing.kind = Ground::classify(*hit.body, hit.point, hit.normal);

  const Ground::Profile& ground = Ground::profile(footing.kind);
  TrackContact& sum = contact[side];
  sum.position += hit.point * load;
  sum.normal += hit.normal * load;
  sum.velocity += velocity * load;
  sum.along += footing.motion.x * load;
  sum.slip += std::abs(footing.motion.y) * load;
  sum.dirt += ground.dirt * load;
  sum.wet += Ground::moisture(footing.kind, now.wetness) * load;
  sum.load += load;
  // Kinds of ground can't be averaged: the side takes the one below its heaviest footing.
  if (load > sum.peak) {
    sum.peak = load;
    sum.kind = footing.kind;
  }
  ++contacts;
  ++surfaces[int(ground.sound)];
  const double squeezed = footing.record.compression / footing.record.travel;
  // Counts only what exceeds SOFT_KNOCK, weighted by the travel used: 1.42 m/s into the ground at
  // half the travel gives 1 · 0.5 = 0.5. The hardest of both sides is kept.
  const double hard = std::max(0.0, -dot(velocity, hit.normal) - SOFT_KNOCK) * std::min(1.25, squeezed);
  if (hard > knock) {
    knock = hard;
    knock_at = hit.point;
  }
}

void TrackGround::stir(int side, double belt_speed, double seconds) {
  const TrackContact& sum = contact[side];
  const double spin = std::abs(belt_speed - sum.along);
  slip[side] = sum.load > 0 ? spin + SIDEWAYS_SLIP * sum.slip : 0;
  // In the air the track neither soils nor sheds nor dries.
  if (sum.load <= 0) return;
  RunningSide& gear = *sides_[side];
  // Rolling at 5 m/s without spin stirs at 0.7 of the rates above; the most, 1.6, is reached at
  // about 11.4 m/s.
  const double stirring = seconds * clamp((std::abs(sum.along) + spin * 0.65) * 0.14, 0, 1.6);
  // Dirt settles where gain and loss are equal, at about 4.2 times the ground's own value, so
  // ground with more than about 0.24 soils the track fully in time.
  gear.dirt = clamp(gear.dirt + stirring * (sum.dirt * SOILING - gear.dirt * SHEDDING), 0, 1);
  gear.wetness = move_toward(gear.wetness, sum.wet, stirring * WETTING);
}

// ---- The ground between the wheels

void TrackGround::shape_belt(int side, const Look& now) {
  const TickProfile::Scope scope(TickProfile::TRACK_GROUND);
  RunningSide& gear = *sides_[side];
  const std::vector<Vec2>& lower = gear.belt.lower;
  if (lower.size() < 2) return;
  const Transform& pose = now.body.world();
  const Vec3& up = now.up;
  const double begin = lower.front().x + 0.17, end = lower.back().x - 0.17;
  // Probes stand at most 0.29 m apart: a stretch of 2.66 m gets 10 intervals and so 11 probes.
  const int intervals = std::max(2, int(std::ceil((end - begin) / 0.29)));
  felt_.clear();
  double highest = 0.052;
  // piece only moves forward with z, which needs the points of the lower run in ascending order.
  std::size_t piece = 1;
  for (int i = 0; i <= intervals; ++i) {
    const double z = begin + (end - begin) * i / intervals;
    while (piece + 1 < lower.size() && lower[piece].x < z) ++piece;
    const Vec2 &a = lower[piece - 1], &b = lower[piece];
    const double run = lerp(a.y, b.y, clamp((z - a.x) / std::max(0.0001, b.x - a.x), 0, 1));
    // Probes alternate between the left and right part of the belt, so one row of casts feels
    // both.
    const double x = gear.track_x_at(z) + 0.26 * gear.track_width * (i % 2 == 0 ? -1 : 1);
    const Vec3 point = pose * Vec3(x, run, z);
    if (!cast(point + up * 0.87, point - up * (clearance_ + 0.24))) continue;
    if (dot(hit_.normal, up) < LEVEL || hit_.normal.y < GROUND) continue;
    // The height, in vehicle space, at which the belt would lie on this ground: the hit plus the
    // shoe below the belt's line and 4 mm.
    const double support =
        (pose.rigid_inverse() * hit_.point).y + Tracks::OUTER_SHOE * gear.track_thickness + 0.004;
    const double rise = support - run;
    // Ground up to 12 mm below the run still shapes the belt. To become a bump for bridge it must
    // rise more than 52 mm above the run, and the highest one wins.
    if (rise > -0.012) felt_.emplace_back(z, support);
    if (rise > highest) {
      highest = rise;
      bumps_[side] = Vec2(x, z);
    }
  }
  gear.refresh_route(felt_);
}

std::optional<std::pair<RayHit, double>> TrackGround::bridge(int side, const Look& now) {
  if (!bumps_[side]) return {};
  // Taken out here and put back only at the end, so a bump that bears is probed again in the next
  // step, even if the belt isn't shaped anew, and any other is forgotten.
  const Vec2 bump = *std::exchange(bumps_[side], std::nullopt);  // kept only when it bears
  const RunningSide& gear = *sides_[side];
  std::optional<Vec2> before, after;  // the belt's lowest points under the neighbouring wheels: z, y
  for (std::size_t i = 0; i < gear.wheels.size(); ++i) {
    const Vec3& wheel = gear.wheels[i]->position();
    // So close below a wheel the bump is that wheel's to carry; the belt would bear it a second
    // time.
    if (std::abs(wheel.z - bump.y) < 0.48 * gear.road_radii[i]) return {};
    const Vec2 floor{wheel.z, wheel.y - gear.road_radii[i] - clearance_};
    if (floor.x <= bump.y && (!before || floor.x > before->x)) before = floor;
    if (floor.x > bump.y && (!after || floor.x < after->x)) after = floor;
  }
  // A bump before the first or behind the last road wheel has no belt stretched over it from both
  // sides.
  if (!before || !after) return {};
  // Midway between floors of −0.50 and −0.40 m the belt lies at −0.45 m.
  const double floor = lerp(before->y, after->y, (bump.y - before->x) / (after->x - before->x));
  const Vec3 bottom = now.body.world() * Vec3(bump.x, floor + 0.045, bump.y);
  if (!cast(bottom + now.up * 0.42, bottom) || hit_.normal.y < GROUND || dot(hit_.normal, now.up) < LEVEL)
    return {};
  bumps_[side] = bump;
  // Rise above the bottom counts as compression: 0.06 m gives an extension of 0.165 − 0.06 = 0.105
  // m, from which carry_edge gets the 0.06 m back.
  return std::pair(hit_, EDGE_REST - dot(hit_.point - bottom, now.up));
}

}  // namespace tess
