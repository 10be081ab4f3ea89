#include "vehicle/simulation/track_drive.hpp"

#include "engine/core/text.hpp"
#include "kernels/driving.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/running/running_side.hpp"
#include "vehicle/running/contact.hpp"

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

constexpr double WORN_SPEED = 0.25, WORN_TURN = 0.35;  // the gearbox
constexpr double WORN_BRAKE = 0.56, BRAKE = 1.08;      // the track, and a whole one: of the weight on it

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
  Vec2 force{0.0};  // N along and across
  double grip = 0;  // as a coefficient
  bool still = false;
};

TrackDrive::TrackDrive(const Dict& design, const Report& report, const std::array<RunningSide*, 2>& sides)
    : ground(design, report, sides), report_(report) {
  const Dict running = design.dict("running");
  grip_ = running.real("grip") * Tracks::profile(running).grip_scale;
  for (const int side : {0, 1}) {
    const std::vector<RunningSide::FixedWheel>& ends = sides[side]->fixed;
    sprockets_[side] = std::max(0.05, ends.empty() ? 0.43 : ends[0].radius);
  }
}

double TrackDrive::drive_efficiency(const Condition& condition, int side) const {
  return condition.efficiency({PartKind::TRACK, side}) * condition.efficiency({PartKind::SPROCKET, side}) *
         condition.efficiency({PartKind::TRANSMISSION, side});
}

bool TrackDrive::can_drive(const Condition& condition) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    return drive_efficiency(condition, side) > 0 && ground.has_wheel(condition, side);
  });
}

void TrackDrive::halt() {
  speed = {};
  held_ = Vec2(0.0);
  ground.halt();
}

void TrackDrive::step(RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
                      std::span<const int> burning, double ground_wetness, double seconds) {
  const Drive drive = engage(body, order, plant, condition, burning, ground_wetness, seconds);
  const TickProfile::Scope scope(TickProfile::SUSPENSION);
  held_ = Vec2(0.0);
  ground.feel(body, condition, ground_wetness, seconds);
  for (const int side : {0, 1}) {
    // The belt pushes where it is pressed down: what hangs in the air takes nothing.
    const double load = std::max(1.0, ground.contact[side].load);
    double traction_cap = 0;
    for (const TrackGround::Footing& footing : ground.footings(side))
      traction_cap += press(body, side, drive, footing, footing.load / load);
    turn_belt(side, drive, traction_cap);
    ground.stir(side, speed[side], seconds);
  }
}

void TrackDrive::follow(const RigidBody& body, const Condition& condition, double ground_wetness,
                        double seconds, Seen seen) {
  ground.feel(body, condition, ground_wetness, seconds, seen);
  for (const int side : {0, 1}) ground.stir(side, speed[side], seconds);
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
  const auto& [left, right] = ground.contact;
  if (asked.x == asked.y && left.load > 0 &&
      right.load > 0) {  // the slower one gets more: so it keeps its way up a slope and along a wall
    const double ahead = clamp((left.along * sign(demand.x) - right.along * sign(demand.y)) * EVENING, -1, 1);
    return Vec2(1 - ahead, 1 + ahead) * (force / 2);
  }
  if (asked.x == asked.y) return Vec2(force / 2);
  const int outer = asked.x > asked.y ? 0 : 1, inner = 1 - outer;
  Vec2 forces(force * asked[outer] / (asked.x + asked.y));
  forces[outer] += STEERING_GEAR * held_[inner] *
                   std::min(1.0, std::abs(ground.contact[inner].along) /
                                     std::max(0.5, std::abs(ground.contact[outer].along)));
  return forces;
}

// ---- Pushing

double TrackDrive::press(RigidBody& body, int side, const Drive& drive, const TrackGround::Footing& footing,
                         double share) {
  Hold held;
  if (footing.load > 0) {
    held = hold(side, drive, footing, share);
    const RayHit& hit = footing.hit;
    const Vec3 friction = footing.along * held.force.x + footing.lateral * held.force.y;
    body.apply_force(hit.normal * footing.load + friction, hit.point - body.world().origin);
  }
  if (records) note(side, drive, footing, held);
  return footing.load * held.grip;
}

TrackDrive::Hold TrackDrive::hold(int side, const Drive& drive, const TrackGround::Footing& footing,
                                  double share) {
  const double load = footing.load, command = drive.demand[side];
  const Vec2& motion = footing.motion;
  const Vec3 grade = Contact::grade(footing.along, footing.lateral, footing.hit.normal);
  const TravelGround kind = footing.kind;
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

// The belt follows the ground, and spins when it is driven harder than that can take.
void TrackDrive::turn_belt(int side, const Drive& drive, double traction_cap) {
  const double able = drive.able[side], demand = drive.demand[side];
  const double push = drive.push[side] * std::abs(demand);
  speed[side] = able <= 0
                    ? 0
                    : Kernels::belt_speed(speed[side], demand * std::sqrt(able), drive.limit[side],
                                          ground.contact[side].along, push, traction_cap, drive.seconds);
}

// For those who look into the physics.
void TrackDrive::note(int side, const Drive& drive, const TrackGround::Footing& footing, const Hold& held) {
  ContactRecord record = footing.record;
  record.id = footing.place == TrackGround::Footing::WHEEL
                  ? written(PartKey{PartKind::WHEEL, side, footing.index})
                  : Text::format(footing.place == TrackGround::Footing::END ? "end:%d:%d" : "bridge:%d", side,
                                 footing.index);
  record.braking = drive.brakes(side);
  if (footing.load > 0) {
    record.friction = footing.along * held.force.x + footing.lateral * held.force.y;
    record.grip = held.grip;
    record.limit = footing.load * held.grip;
    record.terrain = footing.kind;
    record.brake_capacity = drive.brake_limit(side, footing.nominal);
    record.brake_torque = record.braking ? record.brake_capacity * sprockets_[side] : 0;
    record.omega = speed[side] / sprockets_[side];
    record.slip = length(Vec2(speed[side] - footing.motion.x, footing.motion.y));
    record.holding = held.still;
  }
  records->push_back(record);
}

}  // namespace tess
