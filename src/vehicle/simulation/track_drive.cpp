#include "vehicle/simulation/track_drive.hpp"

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

// ---- What makes a tracked vehicle strong, fast and nimble

constexpr double PULL = 378;   // N per kW, times the gearbox's leverage and gear: the hardest push
constexpr double CRAWL = 3.5;  // m/s; above it the engine's power limits the push
constexpr double LEAST_TURN = 0.66, MOST_TURN = 1.28;  // how hard full steering turns, by that leverage
constexpr double STEERING_GEAR = 0.9;  // of the power that it takes from one track reaches the other
constexpr double EVENING = 5;          // of the push for each m/s between tracks that shall run alike
constexpr double ROOTED = 0.15;        // throttle; with less it keeps its place while it turns
constexpr double REVERSE = 1.4;        // times the gearbox's own share of the top speed …
constexpr double LEAST_REVERSE = 0.32, MOST_REVERSE = 0.72;  // … but within these shares
constexpr double STANDS = 0.24;                              // m/s; slower it parks when nobody drives

// Who leans over, against the ground below him, slides aside rather than fall: by the sine of the lean
constexpr double TIPS = 0.2, FALLS = 0.45;  // he begins to; he does so most
constexpr double LETS_GO = 0.8;             // of the hold sideways, at most

// ---- What a part does that has all but failed; a whole one does everything

constexpr double WORN_SPEED = 0.25, WORN_TURN = 0.35;   // the gearbox
constexpr double WORN_SPRING = 0.32, WORN_GRIP = 0.48;  // a wheel and its suspension
constexpr double WORN_BRAKE = 0.56, BRAKE = 1.08;       // the track, and a whole one: of the weight on it

// ---- Where the belt itself bears, at its ends and between two wheels: stiff

constexpr double EDGE_REST = 0.165, EDGE_TRAVEL = 0.125;  // m
constexpr double EDGE_SAG = 0.095;                        // m under the weight that it shall carry …
constexpr double END_SHARE = 0.45, SPAN_SHARE = 0.36;     // … as a share of a road wheel's
constexpr double EDGE_LIMIT = 2.25;                       // times that weight at most
constexpr double LEVEL = 0.52, GROUND = 0.38;             // least cosines to the body's up and to the world's

// ---- What is seen and heard

constexpr double SOFT_KNOCK = 0.42;     // m/s into the ground that nobody hears
constexpr double SIDEWAYS_SLIP = 0.68;  // of the sideways speed counts as slipping
constexpr double SOILING = 0.22, SHEDDING = 0.053, WETTING = 0.16;  // 1/s, while the track stirs the ground

}  // namespace

// What driver, gears and engine ask of both tracks in this step.
struct TrackDrive::Drive {
  Vec3 up, forward;
  double pace = 0;    // m/s forward, of the vehicle
  Vec2 able, demand;  // what each can do, 0 … 1, and shall do, −1 … 1 of its top speed
  Vec2 limit;         // m/s: that top speed
  Vec2 push;          // N of the whole track
  bool parking = false;
  double rooted = 0;  // 0 … 1: it turns on its spot, and the gears let it go neither way
  Vec2 track;         // health of the belts
  double wetness = 0, seconds = 0;

  bool brakes(int side) const { return parking || able[side] <= 0; }
  double brake_limit(int side, double nominal) const {  // N for what carries so many kg at rest
    return nominal * Contact::GRAVITY * lerp(WORN_BRAKE, BRAKE, track[side]);
  }
};

// How a stretch of track holds on to the ground.
struct TrackDrive::Hold {
  Vec2 force;       // N along and across
  double grip = 0;  // as a coefficient
  bool still = false;
};

TrackDrive::TrackDrive(const Dict& design, const Report& report, const std::array<RunningSide*, 2>& sides)
    : report_(report), sides_(sides) {
  const Dict running = design.dict("running");
  const Power::Suspension& type = Power::suspension(running);
  clearance_ = Tracks::ground_clearance(running.real("belt_thickness"));
  travel_ = running.real("travel") * type.travel;
  spring_ = running.real("spring") / 175 * type.spring;
  damper_ = clamp(running.real("damper") / 25 * type.damper, 0.22, 0.88);
  grip_ = running.real("grip") * Tracks::profile(running).grip_scale;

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
  const std::vector<double> shares = Contact::load_shares(anchors, report.center);
  for (std::vector<Station>& side : stations_)
    for (Station& station : side) station.share = shares[wheels_++];
  ray_.mask = Layers::SUPPORT;
  ray_.back_faces = false;
}

double TrackDrive::drive_efficiency(const Condition& condition, int side) const {
  return condition.efficiency({PartKind::TRACK, side}) * condition.efficiency({PartKind::SPROCKET, side}) *
         condition.efficiency({PartKind::TRANSMISSION, side});
}

bool TrackDrive::can_drive(const Condition& condition) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    return drive_efficiency(condition, side) > 0 &&
           std::ranges::any_of(stations_[side], [&](const Station& station) {
             return condition.efficiency(station.wheel) > 0;
           });
  });
}

void TrackDrive::halt() {
  speed = slip = roll = {};
  knock = 0;
  held_ = Vec2(0.0);
  contact = {};
  bumps_ = {};
}

bool TrackDrive::cast(const Vec3& from, const Vec3& to) {
  ray_.from = from;
  ray_.to = to;
  return World::current().cast(ray_, hit_);
}

void TrackDrive::refresh_springs(double mass) {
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

void TrackDrive::step(RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
                      std::span<const int> burning, double ground_wetness, double seconds) {
  const Drive drive = engage(body, order, plant, condition, burning, ground_wetness, seconds);
  const TickProfile::Scope scope(TickProfile::SUSPENSION);
  contacts = 0;
  surfaces = {};
  knock = 0;
  held_ = Vec2(0.0);
  ray_.except.assign(1, Handle<Body>(&body));
  if (Optimization::suspension_cache) refresh_springs(body.mass());
  for (const int side : {0, 1}) {
    stand(body, side, drive, condition);
    // The belt pushes where it is pressed down: what hangs in the air takes nothing.
    contact[side] = {};
    double load = 0;
    for (const Footing& footing : footings_) load += footing.load;
    for (Footing& footing : footings_) press(body, side, drive, footing, footing.load / std::max(1.0, load));
    turn_belt(side, drive);
  }
}

// What the driver asks, as far as he, the gearbox and the tracks can.
TrackDrive::Drive TrackDrive::engage(const RigidBody& body, const DriveOrder& order, PowerPlant& plant,
                                     const Condition& condition, std::span<const int> burning,
                                     double ground_wetness, double seconds) const {
  const Basis& basis = body.world().basis;
  Drive drive{.up = basis[1], .forward = -basis[2], .wetness = ground_wetness, .seconds = seconds};
  drive.pace = dot(body.linear_velocity(), drive.forward);
  const Transmission& gears = report_.drive;
  const double transmission = plant.transmission_health(), pace = drive.pace;
  const double top_speed = gears.speed * lerp(WORN_SPEED, 1, transmission);
  const double turn =
      clamp(std::sqrt(gears.leverage), LEAST_TURN, MOST_TURN) * lerp(WORN_TURN, 1, transmission);
  for (const int side : {0, 1}) {
    drive.able[side] = drive_efficiency(condition, side);
    drive.track[side] = condition.efficiency({PartKind::TRACK, side});
  }
  const Vec2& able = drive.able;
  const bool driving = plant.running && !about_equal(order.controls, Vec2(0.0)) &&
                       order.ability > Condition::UNMANNED && transmission > 0 && (able.x > 0 || able.y > 0);
  drive.parking = order.locked || order.braking || (!driving && std::abs(pace) < STANDS);
  drive.rooted = 1 - std::min(1.0, std::abs(order.controls.y) / ROOTED);
  Vec2& demand = drive.demand;
  if (driving && !drive.parking) {
    demand = Kernels::track_demands(order.controls.y * order.ability, order.controls.x * turn * order.ability,
                                    pace, top_speed);
    for (const int side : {0, 1})
      if (able[side] <= 0) demand[side] = 0;
  }
  const bool engaged = !about_equal(demand, Vec2(0.0));
  plant.shift_gear(engaged ? Power::gear_at(gears, pace, order.controls.y) : 0, seconds);
  plant.step(pace, (std::abs(demand.x) + std::abs(demand.y)) / 2, burning, seconds);
  const double ratio = Power::gear_ratio(gears, plant.gear);
  if (plant.fuel <= 0) {
    demand = Vec2(0.0);
    plant.gear = 0;
  }

  const double power = plant.delivered_power(transmission);
  const double force = std::min(power * 1000 / std::max(CRAWL, std::abs(pace)),
                                power * PULL * gears.leverage * ratio * report_.torque);
  const Vec2 forces = steered_forces(force, demand, able);
  const double reverse = clamp(gears.reverse_speed * REVERSE, LEAST_REVERSE, MOST_REVERSE);
  for (const int side : {0, 1}) {
    drive.limit[side] = demand[side] >= 0 ? top_speed : top_speed * reverse;
    drive.push[side] = forces[side] * able[side];
  }
  return drive;
}

// What the engine can push with on each side, in N. In a bend the outer track gets what the inner
// one doesn't take, and what it gives back while it is held: a bend costs speed, but no vehicle
// stops in it or on a gentle slope.
Vec2 TrackDrive::steered_forces(double force, const Vec2& demand, const Vec2& able) const {
  const Vec2 asked = glm::abs(demand);
  if (able.x <= 0 || able.y <= 0) return Vec2(force / 2);
  if (asked.x == asked.y && contact[0].load > 0 &&
      contact[1].load > 0) {  // the slower one gets more: so it keeps its way up a slope and along a wall
    const double ahead = clamp((roll[0] * sign(demand.x) - roll[1] * sign(demand.y)) * EVENING, -1, 1);
    return Vec2(1 - ahead, 1 + ahead) * (force / 2);
  }
  if (asked.x == asked.y) return Vec2(force / 2);
  const int outer = asked.x > asked.y ? 0 : 1, inner = 1 - outer;
  Vec2 forces(force * asked[outer] / (asked.x + asked.y));
  forces[outer] += STEERING_GEAR * held_[inner] *
                   std::min(1.0, std::abs(roll[inner]) / std::max(0.5, std::abs(roll[outer])));
  return forces;
}

// ---- Bearing

// Finds where the ground bears a track.
void TrackDrive::stand(const RigidBody& body, int side, const Drive& drive, const Condition& condition) {
  const bool moving =
      length_squared(body.linear_velocity()) > 0.04 || length_squared(body.angular_velocity()) > 0.015;
  RunningSide& gear = *sides_[side];
  footings_.clear();
  for (int wheel = 0; wheel < int(stations_[side].size()); ++wheel)
    carry(body, side, wheel, drive, condition);
  if (gear.path_due(drive.seconds, moving)) feel_ground(body, side);
  if (!gear.has_belt()) return;

  // Before a steep bank the end wheels bear, and between two wheels the belt itself.
  const double wheel_mass = body.mass() / std::max(1, wheels_);
  const auto feel = [&](const Vec3& from, const Vec3& to) { return cast(from, to) ? hit_ : RayHit(); };
  int end = 0;
  for (const RunningSide::FixedWheel& wheel : gear.fixed) {
    if (wheel.role == TrackWheels::Role::ROLLER) break;
    const Vec3 start = wheel.pivot->world_position() + drive.up * 0.17;
    const auto found =
        Kernels::tracked_wheel_contact(feel, start, drive.up, drive.forward, wheel.radius + clearance_, 0.19);
    if (found && found->extension < EDGE_REST) {
      carry_edge(body, found->hit, found->extension, wheel_mass * END_SHARE, drive);
      if (records) footings_.back().record.id = "end:" + std::to_string(side) + ":" + std::to_string(end);
    }
    ++end;
  }
  if (drive.track[side] <= 0) return;
  if (const std::optional<std::pair<RayHit, double>> span = bridge(body, side, drive.up)) {
    carry_edge(body, span->first, span->second, wheel_mass * SPAN_SHARE, drive);
    if (records) footings_.back().record.id = "bridge:" + std::to_string(side);
  }
}

void TrackDrive::carry(const RigidBody& body, int side, int wheel, const Drive& drive,
                       const Condition& condition) {
  const Station& station = stations_[side][wheel];
  const double longest = station.rest + travel_ * 0.42, shortest = std::max(0.025, station.rest - travel_);
  const auto feel = [&](const Vec3& from, const Vec3& to) { return cast(from, to) ? hit_ : RayHit(); };
  const auto found = Kernels::tracked_wheel_contact(feel, body.world() * station.anchor, drive.up,
                                                    drive.forward, station.radius + clearance_, longest);
  const double raw = found ? found->extension : INF, extension = clamp(raw, shortest, longest);
  const Vec3 center = station.anchor - UP * extension;
  sides_[side]->wheels[wheel]->set_position(center);
  const double compression = std::max(0.0, station.rest - extension);
  const double wheel_health = condition.efficiency(station.wheel);
  Footing& footing = footings_.emplace_back();
  footing.record = {.id = records ? written(station.wheel) : "",
                    .distance = raw,
                    .extension = extension,
                    .compression = compression,
                    .travel = travel_};
  if (!found || compression <= 0 || wheel_health <= 0) {
    footing.record.point = body.world() * center;
    return;
  }
  const double spring_health = condition.efficiency(station.suspension);
  const double nominal = body.mass() * station.share;
  double rate = station.rate, damping = station.damping;
  if (!Optimization::suspension_cache || wheel_health < 1 || spring_health < 1) {
    const double support = lerp(WORN_SPRING, 1, std::min(wheel_health, spring_health));
    rate = Contact::track_rate(nominal, station.rest, shortest, spring_ * station.spring_scale * support);
    damping = Contact::damping_for(rate, nominal, damper_ * support);
  }
  footing.hit = found->hit;
  footing.nominal = nominal;
  footing.health = lerp(WORN_GRIP, 1, wheel_health);
  const auto [spring, damper] = Contact::bear(body, found->hit,
                                              {.length = raw,
                                               .compression = compression,
                                               .minimum = shortest,
                                               .travel = travel_,
                                               .rate = rate,
                                               .damping = damping},
                                              nominal, drive.seconds);
  footing.bear(spring, damper, nominal * Contact::GRAVITY * Contact::SUPPORT_WEIGHT_LIMIT);
}

void TrackDrive::carry_edge(const RigidBody& body, const RayHit& hit, double raw, double nominal,
                            const Drive& drive) {
  const double shortest = EDGE_REST - EDGE_TRAVEL, extension = std::max(shortest, raw);
  const double compression = EDGE_REST - extension, weight = nominal * Contact::GRAVITY;
  const double rate = weight / EDGE_SAG;
  Footing& footing = footings_.emplace_back();
  footing.hit = hit;
  footing.nominal = nominal;
  footing.record = {
      .distance = raw, .extension = extension, .compression = compression, .travel = EDGE_TRAVEL};
  const auto [spring, damper] = Contact::bear(body, hit,
                                              {.length = raw,
                                               .compression = compression,
                                               .minimum = shortest,
                                               .travel = EDGE_TRAVEL,
                                               .rate = rate,
                                               .damping = std::sqrt(rate * nominal)},
                                              nominal, drive.seconds);
  footing.bear(spring, damper, weight * EDGE_LIMIT);
}

void TrackDrive::Footing::bear(double spring, double damper, double most) {
  load = clamp(spring + damper, 0, most);
  record.point = hit.point;
  record.normal = hit.normal;
  record.spring = spring;
  record.damper = damper;
  record.load = load;
}

// ---- Driving

void TrackDrive::press(RigidBody& body, int side, const Drive& drive, Footing& footing, double share) {
  footing.record.braking = drive.brakes(side);
  if (footing.load <= 0) {
    if (records) records->push_back(footing.record);
    return;
  }
  const RayHit& hit = footing.hit;
  const Vec3 velocity = body.velocity_at(hit.point);
  const Vec3 along = normalized(slide(drive.forward, hit.normal)), lateral = cross(along, hit.normal);
  const Vec2 motion{dot(velocity, along), dot(velocity, lateral)};
  const TravelGround kind = Ground::classify(*hit.body, hit.point, hit.normal);
  const Hold held =
      hold(side, drive, footing, share, kind, motion, Contact::grade(along, lateral, hit.normal));
  const Vec3 friction = along * held.force.x + lateral * held.force.y;
  body.apply_force(hit.normal * footing.load + friction, hit.point - body.world().origin);
  gather(side, drive, footing, kind, velocity, motion, held.grip);
  if (records) note(side, drive, footing, kind, motion, held, friction);
}

TrackDrive::Hold TrackDrive::hold(int side, const Drive& drive, const Footing& footing, double share,
                                  TravelGround kind, const Vec2& motion, const Vec3& grade) {
  const double load = footing.load, command = drive.demand[side];
  const Ground::GripLimits limits =
      Ground::grip_limits(kind, drive.wetness, grip_ * Ground::profile(kind).grip * footing.health, false);
  if (drive.brakes(side)) {
    const Kernels::BrakeForce held =
        Kernels::contact_brake(motion, grade, load, footing.nominal, {limits.still, limits.sliding},
                               drive.brake_limit(side, footing.nominal), 0.92);
    return {{held.along, held.lateral}, held.holds ? limits.still : limits.sliding, held.holds};
  }
  const Vec2 pull = Vec2(grade) * (load / std::max(1.0, grade.z));
  Vec2 force = Kernels::traction(command, motion.x, motion.y, load, drive.push[side] * share, limits.sliding,
                                 drive.limit[side], pull);
  const double lean = std::abs(dot(footing.hit.normal, cross(drive.forward, drive.up)));
  force.y *= 1 - LETS_GO * smoothstep(TIPS, FALLS, lean);
  held_[side] += std::max(0.0, -force.x * sign(motion.x));
  if (command != 0 && drive.rooted > 0) {
    const double mass = load / Contact::GRAVITY, most = limits.sliding * load;
    force.x -= drive.rooted * (grade.x * load / std::max(1.0, grade.z) +
                               clamp(3 * mass * drive.pace, -0.15 * load, 0.15 * load));
    force *= std::min(1.0, most / std::max(1.0, length(force)));
  }
  return {force, limits.sliding};
}

void TrackDrive::gather(int side, const Drive& drive, const Footing& footing, TravelGround kind,
                        const Vec3& velocity, const Vec2& motion, double grip) {
  const RayHit& hit = footing.hit;
  const double load = footing.load;
  const Ground::Profile& ground = Ground::profile(kind);
  TrackContact& sum = contact[side];
  sum.position += hit.point * load;
  sum.normal += hit.normal * load;
  sum.velocity += velocity * load;
  sum.along += motion.x * load;
  sum.slip += std::abs(motion.y) * load;
  sum.dirt += ground.dirt * load;
  sum.wet += Ground::moisture(kind, drive.wetness) * load;
  sum.load += load;
  sum.traction_cap += load * grip;
  if (load > sum.peak) {
    sum.peak = load;
    sum.kind = kind;
  }
  ++contacts;
  ++surfaces[int(ground.sound)];
  const double squeezed = footing.record.compression / footing.record.travel;
  const double hard = std::max(0.0, -dot(velocity, hit.normal) - SOFT_KNOCK) * std::min(1.25, squeezed);
  if (hard > knock) {
    knock = hard;
    knock_at = hit.point;
  }
}

// For those who look into the physics.
void TrackDrive::note(int side, const Drive& drive, const Footing& footing, TravelGround kind,
                      const Vec2& motion, const Hold& held, const Vec3& friction) {
  const std::vector<RunningSide::FixedWheel>& ends = sides_[side]->fixed;
  const double radius = std::max(0.05, ends.empty() ? 0.43 : ends[0].radius);
  ContactRecord record = footing.record;
  record.friction = friction;
  record.grip = held.grip;
  record.limit = footing.load * held.grip;
  record.terrain = kind;
  record.brake_capacity = drive.brake_limit(side, footing.nominal);
  record.brake_torque = record.braking ? record.brake_capacity * radius : 0;
  record.omega = speed[side] / radius;
  record.slip = length(Vec2(speed[side] - motion.x, motion.y));
  record.holding = held.still;
  records->push_back(record);
}

// What the ground does to the belt, and the belt to the ground.
void TrackDrive::turn_belt(int side, const Drive& drive) {
  TrackContact& sum = contact[side];
  roll[side] = 0;
  if (sum.load > 0) {
    for (Vec3* mean : {&sum.position, &sum.velocity}) *mean /= sum.load;
    for (double* mean : {&sum.slip, &sum.dirt}) *mean /= sum.load;
    sum.normal = normalized(sum.normal);
    roll[side] = sum.along / sum.load;
  }
  const double able = drive.able[side], demand = drive.demand[side];
  const double push = drive.push[side] * std::abs(demand);
  speed[side] = able <= 0 ? 0
                          : Kernels::belt_speed(speed[side], demand * std::sqrt(able), drive.limit[side],
                                                roll[side], push, sum.traction_cap, drive.seconds);
  const double spin = std::abs(speed[side] - roll[side]);
  slip[side] = sum.load > 0 ? spin + SIDEWAYS_SLIP * sum.slip : 0;
  if (sum.load <= 0) return;
  RunningSide& gear = *sides_[side];
  const double stirring = drive.seconds * clamp((std::abs(roll[side]) + spin * 0.65) * 0.14, 0, 1.6);
  gear.dirt = clamp(gear.dirt + stirring * (sum.dirt * SOILING - gear.dirt * SHEDDING), 0, 1);
  gear.wetness = move_toward(gear.wetness, sum.wet / sum.load, stirring * WETTING);
}

// ---- The ground between the wheels

void TrackDrive::feel_ground(const RigidBody& body, int side) {
  const TickProfile::Scope scope(TickProfile::TRACK_GROUND);
  RunningSide& gear = *sides_[side];
  const std::vector<Vec2>& lower = gear.belt.lower;
  if (lower.size() < 2) return;
  const Transform& pose = body.world();
  const Vec3 up = pose.basis[1];
  const double begin = lower.front().x + 0.17, end = lower.back().x - 0.17;
  const int intervals = std::max(2, int(std::ceil((end - begin) / 0.29)));
  felt_.clear();
  double highest = 0.052;
  std::size_t piece = 1;
  for (int i = 0; i <= intervals; ++i) {
    const double z = begin + (end - begin) * i / intervals;
    while (piece + 1 < lower.size() && lower[piece].x < z) ++piece;
    const Vec2 &a = lower[piece - 1], &b = lower[piece];
    const double run = lerp(a.y, b.y, clamp((z - a.x) / std::max(0.0001, b.x - a.x), 0, 1));
    const double x = gear.track_x_at(z) + 0.26 * gear.track_width * (i % 2 == 0 ? -1 : 1);
    const Vec3 point = pose * Vec3(x, run, z);
    if (!cast(point + up * 0.87, point - up * (clearance_ + 0.24))) continue;
    if (dot(hit_.normal, up) < LEVEL || hit_.normal.y < GROUND) continue;
    const double support =
        (pose.rigid_inverse() * hit_.point).y + Tracks::OUTER_SHOE * gear.track_thickness + 0.004;
    const double rise = support - run;
    if (rise > -0.012) felt_.emplace_back(z, support);
    if (rise > highest) {
      highest = rise;
      bumps_[side] = Vec2(x, z);
    }
  }
  gear.refresh_route(felt_);
}

std::optional<std::pair<RayHit, double>> TrackDrive::bridge(const RigidBody& body, int side, const Vec3& up) {
  if (!bumps_[side]) return {};
  const Vec2 bump = *std::exchange(bumps_[side], std::nullopt);  // kept only when it bears
  const RunningSide& gear = *sides_[side];
  std::optional<Vec2> before, after;  // the belt's lowest points under the neighbouring wheels: z, y
  for (std::size_t i = 0; i < gear.wheels.size(); ++i) {
    const Vec3& wheel = gear.wheels[i]->position();
    if (std::abs(wheel.z - bump.y) < 0.48 * gear.road_radii[i]) return {};
    const Vec2 floor{wheel.z, wheel.y - gear.road_radii[i] - clearance_};
    if (floor.x <= bump.y && (!before || floor.x > before->x)) before = floor;
    if (floor.x > bump.y && (!after || floor.x < after->x)) after = floor;
  }
  if (!before || !after) return {};
  const double floor = lerp(before->y, after->y, (bump.y - before->x) / (after->x - before->x));
  const Vec3 bottom = body.world() * Vec3(bump.x, floor + 0.045, bump.y);
  if (!cast(bottom + up * 0.42, bottom) || hit_.normal.y < GROUND || dot(hit_.normal, up) < LEVEL) return {};
  bumps_[side] = bump;
  return std::pair(hit_, EDGE_REST - dot(hit_.point - bottom, up));
}

}  // namespace tess
