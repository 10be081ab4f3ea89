/*
 * Turns a driver's order into forces on a wheeled vehicle's body, wheel by wheel, and poses the
 * wheels to match. A step settles steering, gear and push for the vehicle as a whole, packs them
 * into a Drive, and then takes each wheel through prepare(), stand(), roll() and place(). stand()
 * only measures; the body is pushed in roll() and push_off(), which is why follow() can share the
 * rest for a copy that must not be pushed. The sums over the wheels are public members: begin()
 * clears them, stir() adds to them and conclude() makes means of some, so they are finished only
 * after conclude().
 */
#include "vehicle/simulation/road_motion.hpp"

#include "engine/core/kind_table.hpp"
#include "kernels/driving.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/simulation/bearing.hpp"

namespace tess {

namespace {

// ---- What makes a wheeled vehicle strong and nimble

constexpr double PULL = 298;           // N per kW, times the gearbox's leverage and gear: the hardest push
constexpr double CRAWL = 3.1;          // m/s; above it the engine's power limits the push
// The target is divided by 1 + (pace / 8.5)²: a half at 8.5 m/s, a fifth at 17 m/s.
constexpr double STEERING_PACE = 8.5;  // m/s at which the wheels turn half as far as at rest
constexpr double STEERING_RATE = 2.9;  // of the way that they turn in a second
constexpr double ROLLS_BACK = 0.34;    // m/s at full throttle the other way: it brakes first
constexpr double STANDS = 0.27;        // m/s; slower it parks when nobody drives
constexpr double BRAKE = 1.12;         // of a wheel's weight

// ---- What a part does that has all but failed; a whole one does everything

constexpr double WORN_SPEED = 0.25;                                          // the gearbox
constexpr double WORN_TIRE = 0.39, WORN_LINK = 0.24;                         // of a wheel's push
constexpr double WORN_BRAKE = 0.4;                                           // the hub
constexpr double WORN_RATE = 0.45, WORN_DAMPING = 0.39, WORN_TRAVEL = 0.64;  // the spring …
constexpr double SAGS = 0.27;                                                // … and how far it sinks

// ---- Wheels

constexpr double SPRING_UP = 0.62, SPRING_DOWN = 0.38;  // how the travel lies about the place of rest
constexpr double FASTEST_SPIN = 130;                    // rad/s
constexpr double LATERAL_GRIP = 0.91;                   // of the grip along the wheel
constexpr double ANTI_ROLL = 0.12;                      // of the difference goes through a beam
constexpr double PROGRESSIVE = 0.74;                    // by how much hydraulics stiffen until the end
constexpr double HARD_BUMP = 3.4;                       // m/s into the ground: as loud as it gets
// Keeps the slip finite near standstill: 0.4 m/s sideways from rest counts as 0.4 / 1.6 = 0.25.
constexpr double SLOWEST = 1.6;                         // m/s against which slipping is measured
constexpr double HANGS = 1;                             // N; with less it does not stand on the ground

// A bank or a wall that a tyre runs against, by the mass that the wheel carries
constexpr double WALL_RATE = 33, WALL_DAMPING = 11;  // m/s² for each m, and for each m/s
constexpr double WALL_LIMIT = 29.4;                  // m/s²

}  // namespace

// follow() leaves force, brakes and moving at their defaults, as only move() and roll() read them.
struct RoadMotion::Drive {
  Vec3 up, forward;
  double force = 0;  // N on every driven wheel
  bool brakes = false;
  double wetness = 0, seconds = 0;
  // Lets move() feel for walls ahead of the wheels; a vehicle at rest casts no such rays.
  bool moving = false;
};

struct RoadMotion::Health {
  double tire = 1, hub = 1, spring = 1, joint = 1;
  bool flat() const { return tire <= PUNCTURE; }
  // The radius jumps when the tyre goes flat: just above PUNCTURE it is about 0.991 of the whole
  // one, at PUNCTURE 0.83, and it falls to 0.75 when nothing is left.
  double casing() const { return flat() ? lerp(0.75, 0.83, tire / PUNCTURE) : lerp(0.986, 1, tire); }
  // Lowers the grip and raises the rolling drag in roll(). It jumps in the same way, from about
  // 0.82 to 0.43 at PUNCTURE.
  double roundness() const { return flat() ? lerp(0.13, 0.43, tire / PUNCTURE) : lerp(0.73, 1, tire); }
};

// One wheel in one step.
struct RoadMotion::WheelStep {
  // The wheel is changed through this reference while the step runs. Health and Drive are borrowed
  // too, so both must outlive the WheelStep.
  Wheel& wheel;
  const Health& health;
  const Drive& drive;
  Vec3 heading;                          // the way it points
  double radius;                         // m, as it is now
  double share, weight;                  // kg and N that it usually carries
  double rest, travel, shortest, droop;  // of its spring as it is now, m

  // What the spring answers when the ground comes that near. `other`: the wheel across a beam.
  Contact::Reaction bear(const RigidBody& body, const RayHit& hit, double distance, double other) const;
};

// Where a wheel stands.
struct RoadMotion::Footing {
  RayHit hit;
  // Not clamped, unlike `length`: it may be less than the shortest spring, and the reaction and
  // the bump need to know by how much. It stays INF where no ground was found.
  double distance = INF;  // m of spring as the ground was felt
  double length = 0;      // m, as far as it goes
  Contact::Reaction reaction;
  double load = 0;  // N; hardly any: it hangs in the air, the rest says nothing
  TravelGround kind{};
  Vec3 along{0.0}, lateral{0.0};  // the tyre's ways on the ground
  Vec2 motion{0.0};               // m/s along them
};

// Wheels take the order of gear.stations. other_side() needs the two wheels of a beam axle next to
// each other there, the first at an even index.
RoadMotion::RoadMotion(RoadGear& gear, const Report& report) : gear_(gear), report_(report) {
  std::vector<Vec3> anchors;
  for (RoadGear::Station& station : gear.stations) {
    const Dict &axle = station.axle, &record = station.wheel;
    const int id = int(axle.whole("id")), side = station.side;
    const RoadLayout::WheelWeight weight = RoadLayout::weight(axle, record);
    const double radius = record.real("radius"), hub = record.real("hub");
    const RoadLayout::Suspension& suspension = RoadLayout::suspension(axle);
    anchors.push_back(RoadLayout::anchor(axle, side));
    Wheel wheel{
        .station = &station,
        .side = side,
        .driven = axle.flag("drive"),
        .steering = RoadLayout::steering(axle, side),
        .suspension = station.suspension,
        .tread = int(record.whole("tire")),
        .tire = {PartKind::TIRE, id, side},
        .hub = {PartKind::HUB, id, side},
        .spring = {PartKind::ROAD_SPRING, id, side},
        .joint = {PartKind::ROAD_JOINT, id, side},
        .anchor = anchors.back(),
        .rest = RoadLayout::rest(axle, record),
        .stroke = RoadLayout::travel(axle, record),
        .radius = radius,
        .width = record.real("width"),
        .inertia = std::max(0.7, (weight.tire * 0.78 + weight.hub * hub * hub * 0.62) * radius * radius),
        .rated = RoadLayout::rated_load(record),
        .stiffness = axle.real("spring", 1) * record.real("spring", 1) * suspension.spring,
        .damping = suspension.damping * axle.real("damping", 1) * record.real("damping", 1),
        .type = &RoadLayout::tire(record)};
    // Only the look starts here, a quarter of the stroke above the place of rest; place() then
    // moves it to the true length.
    wheel.extension = wheel.rest - wheel.stroke * 0.25;
    wheels.push_back(wheel);
  }
  // A wheel's share depends on where all the others are, so this has to wait until every anchor is
  // known.
  const std::vector<double> shares = Contact::load_shares(anchors, report.center);
  for (std::size_t i = 0; i < wheels.size(); ++i) wheels[i].share = shares[i];
  ray_.mask = Layers::SUPPORT;
  ray_.back_faces = false;
}

// Stops all motion at once, but leaves yaw, phase, extension, dirt and wetness of the wheels as
// they were.
void RoadMotion::halt() {
  steering = spin = rolling = slipping = bump = 0;
  contacts.clear();
  for (Wheel& wheel : wheels) wheel.omega = wheel.compression = 0;
}

// The hit lands in the one shared hit_, which the next cast may overwrite: use or copy it before
// casting again.
bool RoadMotion::cast(const Vec3& from, const Vec3& to) {
  ray_.from = from;
  ray_.to = to;
  return World::current().cast(ray_, hit_);
}

// ---- Health

RoadMotion::Health RoadMotion::health_of(const Condition& condition, const Wheel& wheel) const {
  // The tyre gives its plain health, not its efficiency, since flat() compares that with PUNCTURE.
  return {.tire = condition.health(wheel.tire),
          .hub = condition.efficiency(wheel.hub),
          .spring = condition.efficiency(wheel.spring),
          .joint = condition.efficiency(wheel.joint)};
}

// Hub and joint multiply in full, so without either nothing reaches the ground. Tyre and spring
// only weaken the push: with a tyre at 0 and the rest whole, 0.39 of it is left.
double RoadMotion::shaft_health(const Health& health) const {
  return health.hub * health.joint * lerp(WORN_TIRE, 1, health.tire) * lerp(WORN_LINK, 1, health.spring);
}

// The mean over the driven wheels of one side, 0 if it has none. step() averages both sides, so a
// vehicle with one side whole and the other dead gets 0.5.
double RoadMotion::drive_health(const Condition& condition, int side) const {
  double sum = 0;
  int count = 0;
  for (const Wheel& wheel : wheels) {
    if (wheel.side != side || !wheel.driven) continue;
    sum += shaft_health(health_of(condition, wheel));
    ++count;
  }
  return count == 0 ? 0 : sum / count;
}

double RoadMotion::steering_health(const Condition& condition) const {
  double able = 0, all = 0;
  for (const Wheel& wheel : wheels) {
    if (wheel.steering.limit == 0) continue;
    // Wheels far from the turning reference count for more. With two steered wheels 2 m from it
    // and two 1 m from it, a dead hub leaves 4/6 if it is a far one and 5/6 if it is a near one.
    const double span = std::abs(wheel.anchor.z - report_.road->turn.reference);
    able += span * condition.efficiency(wheel.hub) * condition.efficiency(wheel.joint);
    all += span;
  }
  // The floor avoids dividing by zero when no wheel steers; the answer is then 0.
  return able / std::max(0.01, all);
}

bool RoadMotion::can_drive(const Condition& condition) const {
  // One side that still drives is enough, but without steering it does not count as able to drive.
  return std::max(drive_health(condition, 0), drive_health(condition, 1)) > 0.025 &&
         steering_health(condition) > 0.04;
}

// Poses the wheel afresh with its last extension, yaw and phase, so damage shows without waiting
// for a step and without moving anything.
void RoadMotion::show_damage(const Condition& condition, const PartKey& part) {
  for (Wheel& wheel : wheels) {
    if (part != wheel.tire && part != wheel.hub && part != wheel.spring && part != wheel.joint) continue;
    const Health health = health_of(condition, wheel);
    gear_.pose_wheel(*wheel.station, wheel.anchor - UP * wheel.extension, wheel.yaw, wheel.phase,
                     health.casing(), health.hub);
  }
}

// ---- One step

void RoadMotion::step(RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
                      std::span<const int> burning, double ground_wetness, double seconds) {
  const Basis& basis = body.world().basis;
  const Vec3 forward = -basis[2];
  const double pace = dot(body.linear_velocity(), forward);

  // What the driver asks, as far as he and the gearbox can.
  const Transmission& gears = report_.drive;
  // A locked vehicle has no ability at all, so its steering also returns to the middle.
  const double transmission = plant.transmission_health(), ability = order.locked ? 0 : order.ability;
  const double slower = 1 / (1 + (pace / STEERING_PACE) * (pace / STEERING_PACE));
  steering = move_toward(steering, order.controls.x * slower * ability, STEERING_RATE * seconds);
  const double health = (drive_health(condition, 0) + drive_health(condition, 1)) / 2;
  const double throttle = order.controls.y * ability;
  // The product is negative when throttle and motion are opposed. Full reverse at 2 m/s forward
  // gives −2 and brakes; at 0.3 m/s it gives −0.3 and the engine may already push the other way.
  const bool stopping =
      order.braking || order.locked || ability < Condition::UNMANNED || throttle * pace < -ROLLS_BACK;
  // Signed like the throttle. Braking, a dead engine, a dead gearbox or hardly any drive left make
  // it 0, which also selects gear 0 below.
  const double demand = plant.running && !stopping && transmission > 0 && health > 0.025 ? throttle : 0;

  // The gear comes first, then the plant's step, and only then is its power read, so that the
  // force below belongs to this step's gear and load.
  plant.shift_gear(std::abs(demand) > 0.015 ? Power::gear_at(gears, pace, demand) : 0, seconds);
  const double ratio = Power::gear_ratio(gears, plant.gear);
  plant.step(pace, std::abs(demand) * lerp(0.52, 1, health), burning, seconds);
  const double limit =
      gears.speed * lerp(WORN_SPEED, 1, transmission) * (demand < 0 ? gears.reverse_speed : 1);
  const double power = plant.delivered_power(transmission);
  const double force = std::min(power * 1000 / std::max(CRAWL, std::abs(pace)),
                                power * PULL * gears.leverage * ratio * report_.torque);

  const TickProfile::Scope scope(TickProfile::SUSPENSION);
  // The push fades out over the last metre per second below the speed limit: 0.5 m/s short of it,
  // 0.51 is left, and above it nothing. It is shared among the driven wheels, at least 1 to avoid
  // dividing by zero. Without demand the brakes also close below STANDS, so the vehicle parks by
  // itself.
  const Drive drive{.up = basis[1],
                    .forward = forward,
                    .force = force * demand * clamp((limit - std::abs(pace)) * 1.02, 0, 1) /
                             std::max(1, report_.road->driven),
                    .brakes = stopping || (std::abs(demand) < 0.025 && std::abs(pace) < STANDS),
                    .wetness = ground_wetness,
                    .seconds = seconds,
                    .moving = std::abs(pace) * 3.6 > 1 || length_squared(body.angular_velocity()) > 0.09};
  begin();
  for (std::size_t i = 0; i < wheels.size(); ++i) {
    const Health parts = health_of(condition, wheels[i]);
    move(body, prepare(body, wheels[i], parts, drive), other_side(i));
  }
  conclude();
}

void RoadMotion::follow(const RigidBody& body, const Condition& condition, double ground_wetness,
                        double seconds) {
  const Basis& basis = body.world().basis;
  const Drive drive{.up = basis[1], .forward = -basis[2], .wetness = ground_wetness, .seconds = seconds};
  // begin() clears `spin` and stir() sums it anew, so the told value is kept here and put back at
  // the end.
  const double pace = dot(body.linear_velocity(), drive.forward), told_spin = spin;
  begin();
  for (std::size_t i = 0; i < wheels.size(); ++i) {
    // `now` holds a reference to this, so it needs a name that lives until place() is done.
    const Health health = health_of(condition, wheels[i]);
    const WheelStep now = prepare(body, wheels[i], health, drive);
    const Footing footing = stand(body, now, other_side(i));
    const bool stands = footing.load > HANGS;
    // The wheel speed is worked out backwards from the motion: 5 m/s over the ground and a told
    // spin of 1 m/s on a radius of 0.5 m give 12 rad/s. A wheel in the air takes the hull's pace
    // instead.
    wheels[i].omega = ((stands ? footing.motion.x : pace) + told_spin) / now.radius;
    if (stands) {
      const double slide = length(Vec2(told_spin, footing.motion.y));
      stir(now, footing, std::min(2.0, slide / std::max(SLOWEST, std::abs(footing.motion.x))));
    }
    place(now, footing);
  }
  conclude();
  spin = told_spin;
}

void RoadMotion::begin() {
  contacts.clear();
  surfaces = {};
  spin = rolling = slipping = wetness = carried = bump = 0;
  fractions_.clear();
  // Taken before any wheel moves, so both wheels of a beam see each other as of the last step.
  // Read live, the second would already see the first one's new compression, and the axle would
  // depend on the order.
  for (const Wheel& wheel : wheels) fractions_.push_back(wheel.compression / wheel.stroke);
}

// A beam ties the two wheels of its axle, as the last step left them.
double RoadMotion::other_side(std::size_t wheel) const {
  // Flipping the lowest bit pairs 0 with 1, 2 with 3 and so on.
  return wheels[wheel].suspension == RoadLayout::BEAM ? fractions_[wheel ^ 1] : 0;
}

// Wetness is a mean over all wheels, rolling and slipping over those that bear, and spin is
// weighted by load: 3000 N at 2 m/s and 1000 N at 0 give 1.5 m/s. `carried` and `surfaces` remain
// sums. The axles are posed last, once their wheels are in place.
void RoadMotion::conclude() {
  for (const Wheel& wheel : wheels) wetness += wheel.wetness / double(wheels.size());
  if (!contacts.empty())
    for (double* mean : {&rolling, &slipping}) *mean /= double(contacts.size());
  spin /= std::max(1.0, carried);
  gear_.pose_axles();
}

RoadMotion::WheelStep RoadMotion::prepare(const RigidBody& body, Wheel& wheel, const Health& health,
                                          const Drive& drive) const {
  const RoadLayout::Turning& turn = report_.road->turn;
  wheel.yaw = RoadLayout::steer_angle(wheel.steering, turn.reference, steering, turn.curvature,
                                      health.joint * health.hub);
  // The floor keeps the weight above zero, by which loads are divided later.
  const double share = std::max(45.0, body.mass() * wheel.share);
  const double travel = wheel.stroke * lerp(WORN_TRAVEL, 1, health.spring);
  // A broken spring sits lower and moves less. With a stroke of 0.3 m and health 0, rest sinks by
  // 0.081 m and the travel shrinks to 0.192 m.
  const double rest = wheel.rest - (1 - health.spring) * wheel.stroke * SAGS;
  return {.wheel = wheel,
          .health = health,
          .drive = drive,
          .heading = rotation(drive.up, -wheel.yaw) * drive.forward,
          .radius = wheel.radius * health.casing(),
          .share = share,
          .weight = share * Contact::GRAVITY,
          .rest = rest,
          .travel = travel,
          .shortest = std::max(0.035, rest - travel * SPRING_UP),
          .droop = rest + travel * SPRING_DOWN};
}

// ---- One wheel on the ground

// Finds it. Nothing is pushed yet.
RoadMotion::Footing RoadMotion::stand(const RigidBody& body, const WheelStep& now, double other) {
  const auto feel = [&](const Vec3& from, const Vec3& to) { return cast(from, to) ? hit_ : RayHit(); };
  const auto found = Kernels::tracked_wheel_contact(feel, body.world() * now.wheel.anchor, now.drive.up,
                                                    now.heading, now.radius, now.droop);
  // Held within what the spring can do, because this is the length at which the wheel is shown.
  Footing footing{.length = found ? clamp(found->extension, now.shortest, now.droop) : now.droop};
  now.wheel.compression = found ? std::max(0.0, now.rest - footing.length) : 0;
  if (!found) return footing;
  const RayHit& hit = footing.hit = found->hit;
  footing.distance = found->extension;
  footing.reaction = now.bear(body, hit, found->extension, other);
  // The ground can push but never pull, so a damper that outweighs the spring on rebound gives 0.
  // The upper limit caps hard landings.
  footing.load =
      clamp(footing.reaction.spring + footing.reaction.damper, 0, now.weight * Contact::SUPPORT_WEIGHT_LIMIT);
  // Directions and motion stay zero from here on, so callers must check the load against HANGS
  // before using them.
  if (footing.load <= HANGS) return footing;
  const Vec3 velocity = body.velocity_at(hit.point);
  // The heading is laid onto the slope, so that push and side force run along the ground rather
  // than into it.
  footing.along = normalized(slide(now.heading, hit.normal));
  footing.lateral = cross(footing.along, hit.normal);
  footing.motion = {dot(velocity, footing.along), dot(velocity, footing.lateral)};
  footing.kind = Ground::classify(*hit.body, hit.point, hit.normal);

  const double depth = std::max(0.0, now.shortest - found->extension);  // more than the spring can give way
  // Speed into the ground and spring travel overrun add up: 1.7 m/s gives 0.5 and 0.04 m gives
  // 0.26, together 0.76. Only the hardest blow of the step is kept, with its place.
  const double blow = clamp(-dot(velocity, hit.normal) / HARD_BUMP + depth * 6.5, 0, 1);
  if (blow > bump) {
    bump = blow;
    bump_at = hit.point;
  }
  return footing;
}

Contact::Reaction RoadMotion::WheelStep::bear(const RigidBody& body, const RayHit& hit, double distance,
                                              double other) const {
  const double spring = health.spring;
  double compression = wheel.compression;
  // The beam draws this wheel towards the other one. With a travel of 0.3 m, 0.05 m here and half
  // the travel there, the difference of 0.1 m is cut to 0.09 m, and 0.12 of that makes 0.0608 m. A
  // wheel that is not compressed is left alone.
  if (wheel.suspension == RoadLayout::BEAM && compression > 0)
    compression = std::max(
        0.0, compression + clamp(other * travel - compression, -0.3 * travel, 0.3 * travel) * ANTI_ROLL);
  double rate =
      Contact::road_rate(share, wheel.stroke, rest, shortest, wheel.stiffness * lerp(WORN_RATE, 1, spring));
  const double damping = Contact::damping_for(rate, share, wheel.damping * lerp(WORN_DAMPING, 1, spring));
  // Stiffens after the damping was derived, so the damping follows the plain rate. As compression
  // ends at 0.62 of the travel, the rate grows to at most about 1.46 times.
  if (wheel.suspension == RoadLayout::HYDRAULIC) rate *= 1 + compression / travel * PROGRESSIVE;
  return Contact::bear(body, hit,
                       {.length = distance,
                        .compression = compression,
                        .minimum = shortest,
                        .travel = travel,
                        .rate = rate,
                        .damping = damping},
                       share, drive.seconds);
}

// What it leaves there, and takes along.
void RoadMotion::stir(const WheelStep& now, const Footing& footing, double slip) {
  // `spin` is summed from wheel.omega, so the wheel must already have its new speed when this is
  // called.
  Wheel& wheel = now.wheel;
  const Ground::Profile& ground = Ground::profile(footing.kind);
  const double along = footing.motion.x;
  surfaces[int(ground.sound)] += footing.load / std::max(15.0, now.weight);
  carried += footing.load;
  spin += footing.load * (wheel.omega * now.radius - along);
  rolling += std::abs(along);
  slipping += slip;
  // Grows with the way rolled, so a standing wheel gets neither dirty nor clean; beyond 12 m/s it
  // goes no faster.
  const double stirring = std::min(std::abs(along), 12.0) * 0.053 * now.drive.seconds;
  // Ground with less dirt than CLEANING wipes the wheel instead.
  wheel.dirt = clamp(wheel.dirt + stirring * (ground.dirt - Ground::CLEANING), 0, 1);
  wheel.wetness =
      move_toward(wheel.wetness, Ground::moisture(footing.kind, now.drive.wetness), stirring * 0.55);
  contacts.push_back({.id = wheel.tire,
                      .position = footing.hit.point,
                      .normal = footing.hit.normal,
                      .forward = footing.along,
                      .velocity = footing.along * along,
                      .along = along,
                      .load = footing.load / now.weight,
                      .slip = slip,
                      .kind = footing.kind,
                      .width = wheel.width,
                      .tread = wheel.tread});
}

// It is seen there.
void RoadMotion::place(const WheelStep& now, const Footing& footing) {
  Wheel& wheel = now.wheel;
  const double seconds = now.drive.seconds;
  // Must come before the phase: adding one TAU keeps that positive only while a step turns the
  // wheel by less than a full turn, which at 130 rad/s holds for steps up to about 0.048 s.
  wheel.omega = clamp(wheel.omega, -FASTEST_SPIN, FASTEST_SPIN);
  wheel.phase = std::fmod(wheel.phase - wheel.omega * seconds + TAU, TAU);
  // The visible wheel follows at 9 m/s where ground was found and sinks at 3 m/s in the air. The
  // forces use `compression` and never this value.
  wheel.extension = move_toward(wheel.extension, footing.length, (footing.hit ? 9 : 3) * seconds);
  gear_.pose_wheel(*wheel.station, wheel.anchor - UP * wheel.extension, wheel.yaw, wheel.phase,
                   now.health.casing(), now.health.hub);
  gear_.wear(*wheel.station, wheel.dirt, wheel.wetness);
}

// ---- What moves the vehicle

void RoadMotion::move(RigidBody& body, const WheelStep& now, double other) {
  Wheel& wheel = now.wheel;
  const Drive& drive = now.drive;
  const Health& health = now.health;
  // The drive torque keeps the sign of the demand, while the brake's is a size without direction.
  // A ruined hub still brakes with 0.4 of the usual torque.
  const Torque torque{
      .drive = wheel.driven ? drive.force * now.radius * shaft_health(health) : 0,
      .brake = drive.brakes ? now.weight * now.radius * BRAKE * lerp(WORN_BRAKE, 1, health.hub) : 0};
  const Footing footing = stand(body, now, other);
  ContactRecord record{.distance = footing.distance,
                       .extension = footing.length,
                       .compression = wheel.compression,
                       .travel = now.travel,
                       .spring = footing.reaction.spring,
                       .damper = footing.reaction.damper,
                       .brake_torque = torque.brake,
                       .brake_capacity = torque.brake,
                       .braking = drive.brakes};
  if (footing.load > HANGS) {
    // roll() runs first, as the argument, so stir() sees the wheel speed it leaves.
    stir(now, footing, roll(body, now, footing, torque, record));
  } else {  // nothing but its own bearing slows it
    // The empty contact carries no load, so engine and brakes work on the wheel's inertia alone.
    wheel.omega = Kernels::road_tire_step(
                      {.spin = wheel.omega, .radius = now.radius}, {},
                      {.drive = torque.drive, .brake = torque.brake, .inertia = wheel.inertia}, drive.seconds)
                      .spin;
    record.point = body.world() * wheel.anchor - drive.up * footing.length;
  }
  if (drive.moving) push_off(body, now, footing.length);
  place(now, footing);
  // Recorded after place(), so the speed noted is the limited one.
  if (!records) return;
  record.id = written(wheel.tire);
  record.omega = wheel.omega;
  records->push_back(record);
}

// roll() reads the grip by int(kind); a kind without an entry would read past the end of the
// table.
static_assert(std::tuple_size_v<decltype(RoadLayout::Tire::grip)> == count_kinds<TravelGround>(),
              "tyres have no figures for a new kind of ground");

// The tyre drives, brakes and holds sideways, as far as it grips. Answers how much it slips.
double RoadMotion::roll(RigidBody& body, const WheelStep& now, const Footing& footing, const Torque& torque,
                        ContactRecord& record) {
  Wheel& wheel = now.wheel;
  const Health& health = now.health;
  const Drive& drive = now.drive;
  const RayHit& hit = footing.hit;
  const Vec2& motion = footing.motion;
  const TravelGround kind = footing.kind;
  const double load = footing.load, roundness = health.roundness();
  // Starts at 0.94 of the rated load. At twice that load it is 1.06, and the grip is divided by
  // about 1.57.
  const double overload = std::max(0.0, load / std::max(10.0, wheel.rated * Contact::GRAVITY) - 0.94);
  const double dry = wheel.type->grip[int(kind)] * lerp(0.35, 1, roundness) * lerp(0.42, 1, health.hub) /
                     (1 + overload * 0.54);
  const Ground::GripLimits limits = Ground::grip_limits(kind, drive.wetness, dry, true);
  const double drag = wheel.type->drag[int(kind)] * lerp(0.95, 1.08, wheel.width / 0.45) +
                      (1 - roundness) * 0.092 + (1 - health.hub) * 0.085;
  // How fast the tyre's surface slides over the ground, with the wheel speed of the last step.
  const double slid = length(Vec2(wheel.omega * now.radius - motion.x, motion.y));
  // Grip passes from still to sliding as the slide grows against the pace. At 10 m/s the measure
  // is 2.4 m/s, so the change begins at 0.48 m/s and is complete at 2.04 m/s.
  double grip = lerp(limits.still, limits.sliding,
                     smoothstep(0.2, 0.85, slid / std::max(1.0, std::abs(motion.x) * 0.24)));
  Vec2 force;
  double slip = 0;
  // True if the brake can take all the spin within this step: 3000 N·m on 10 kg·m² for 0.02 s
  // stops up to 6 rad/s. Then the locked tyre is treated as a block on the ground, which can hold
  // the vehicle on a slope.
  if (drive.brakes && std::abs(wheel.omega) <= torque.brake * drive.seconds / wheel.inertia) {  // it locks
    wheel.omega = 0;
    const Kernels::BrakeForce held = Kernels::contact_brake(
        motion, Contact::grade(footing.along, footing.lateral, hit.normal), load, now.share,
        {limits.still, limits.sliding}, torque.brake / now.radius, LATERAL_GRIP);
    force = {held.along, held.lateral};
    // While it holds, the slip stays 0 and the still grip is noted as the limit.
    grip = held.holds ? limits.still : limits.sliding;
    if (!held.holds) slip = std::min(2.0, length(motion) / std::max(SLOWEST, std::abs(motion.x)));
    record.holding = held.holds;
  } else {
    const Kernels::TireStep rolled = Kernels::road_tire_step(
        {.along = motion.x, .lateral = motion.y, .spin = wheel.omega, .radius = now.radius},
        {.load = load, .mass = now.share, .grip = grip, .lateral_grip = grip * LATERAL_GRIP},
        {.drive = torque.drive, .brake = torque.brake, .inertia = wheel.inertia, .rolling_drag = drag},
        drive.seconds);
    force = {rolled.along, rolled.lateral};
    wheel.omega = rolled.spin;
    slip = rolled.slip;
  }
  const Vec3 friction = footing.along * force.x + footing.lateral * force.y;
  // Here the spring's load reaches the body, in one force with the friction. The lever is taken
  // from the body's origin.
  body.apply_force(hit.normal * load + friction, hit.point - body.world().origin);
  record.point = hit.point;
  record.normal = hit.normal;
  record.load = load;
  record.friction = friction;
  record.grip = grip;
  record.limit = load * grip;
  record.terrain = kind;
  record.slip = slip;
  return slip;
}

// A steep bank or a wall stops the tyre before the hull gets there.
void RoadMotion::push_off(RigidBody& body, const WheelStep& now, double length) {
  const Wheel& wheel = now.wheel;
  const Vec3 &heading = now.heading, &up = now.drive.up;
  const double share = now.share;
  const Vec3 center = body.world() * (wheel.anchor - UP * length), velocity = body.velocity_at(center);
  const double along = dot(velocity, heading);
  // Too slow along its heading to say which way to feel.
  if (std::abs(along) < 0.33) return;
  // Feels from a little below the axle in the direction of travel, to 25 mm beyond the whole
  // tyre's radius.
  const Vec3 way = heading * (along < 0 ? -1.0 : 1.0), from = center - up * (0.21 * wheel.radius),
             to = from + way * (wheel.radius + 0.025);
  // Only a steep face that opposes the motion counts. Anything flatter than about 68° to the
  // horizontal, or too much in line with the hull's up, is left to the spring; a face merely
  // grazed is ignored.
  if (!cast(from, to) || hit_.normal.y >= 0.38 || dot(hit_.normal, up) > 0.52 ||
      dot(hit_.normal, way) > -0.22)
    return;
  const double depth = dot(to - hit_.point, way);
  // Moving into the wall makes the second product negative and so adds to the push: 0.1 m deep at
  // 2 m/s gives 3.3 + 22 = 25.3 m/s², or 12650 N for 500 kg. The lower bound of 0 keeps the wall
  // from pulling at a wheel that leaves it.
  const double push =
      clamp((depth * WALL_RATE - dot(velocity, hit_.normal) * WALL_DAMPING) * share, 0, share * WALL_LIMIT);
  body.apply_force(hit_.normal * push, hit_.point - body.world().origin);
}

}  // namespace tess
