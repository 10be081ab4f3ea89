#include "vehicle/simulation/track_drive.hpp"

#include "kernels/driving.hpp"
#include "settings/optimization.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/running/contact.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheels.hpp"

namespace tess {

struct TrackDrive::Patch {
  Vec3 up, forward;
  double command = 0;      // −1 … 1
  double motor = 0;        // N a wheel
  double speed_limit = 0;  // m/s
  bool brake = false;
  double brake_scale = 1;
  double belt_speed = 0;
  double drive_radius = 0;
  double wetness = 0;
  double rooted = 0;  // 0 … 1: it turns on its spot, and the gears let it go neither way
  double pace = 0;    // m/s forward, of the vehicle
  TrackContact* sum = nullptr;
  double* held = nullptr;
};

struct TrackDrive::Footing {
  const std::string& id;
  Contact::Reaction reaction;
  double most = 0;     // N that it can carry
  double nominal = 0;  // kg
  double distance = 0, extension = 0, compression = 0, travel = 0;
  double health = 1, motor = 1;  // factors
};

namespace {

constexpr double LEVEL = 0.52, GROUND = 0.38;  // least cosines to the body's up and to the world's
constexpr double STEERING_GEAR = 0.9;          // of the power that it takes from one track reaches the other
constexpr double EDGE_REST = 0.165, EDGE_TRAVEL = 0.125;

}  // namespace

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
  for (auto& side : stations_) {
    for (Station& station : side) station.share = shares[wheels_++];
  }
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
  for (auto& side : stations_) {
    for (Station& station : side) {
      const double nominal = mass * station.share, shortest = std::max(0.025, station.rest - travel_);
      station.rate = Contact::track_rate(nominal, station.rest, shortest, spring_ * station.spring_scale);
      station.damping = Contact::damping_for(station.rate, nominal, damper_);
    }
  }
}

void TrackDrive::step(RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
                      std::span<const int> burning, double ground_wetness, double seconds) {
  const Basis& basis = body.world().basis;
  const Vec3 up = basis[1], forward = -basis[2];
  const double pace = dot(body.linear_velocity(), forward);

  // What the driver asks, as far as he, the gearbox and the tracks can.
  const Transmission& drive = report_.drive;
  const double transmission = plant.transmission_health();
  const double top_speed = drive.speed * lerp(0.25, 1, transmission);
  const double turn = clamp(std::sqrt(drive.leverage), 0.66, 1.28) * lerp(0.35, 1, transmission);
  const Vec2 able{drive_efficiency(condition, 0), drive_efficiency(condition, 1)};
  const bool driving = plant.running && !about_equal(order.controls, Vec2(0.0)) && order.ability > 0.05 &&
                       transmission > 0 && (able.x > 0 || able.y > 0);
  const bool parking = order.locked || order.braking || (!driving && std::abs(pace) < 0.24);
  Vec2 demand{0.0};
  if (driving && !parking) {
    demand = Kernels::track_demands(order.controls.y * order.ability, order.controls.x * turn * order.ability,
                                    pace, top_speed);
    for (const int side : {0, 1}) {
      if (able[side] <= 0) demand[side] = 0;
    }
  }
  const bool engaged = !about_equal(demand, Vec2(0.0));
  plant.shift_gear(engaged ? Power::gear_at(drive, pace, order.controls.y) : 0, seconds);
  plant.step(pace, (std::abs(demand.x) + std::abs(demand.y)) / 2, burning, seconds);
  const double ratio = Power::gear_ratio(drive, plant.gear);
  if (plant.fuel <= 0) {
    demand = Vec2(0.0);
    plant.gear = 0;
  }

  const TickProfile::Scope scope(TickProfile::SUSPENSION);
  contacts = 0;
  surfaces = {};
  knock = 0;
  ray_.except.assign(1, Handle<Body>(&body));
  const bool moving =
      length_squared(body.linear_velocity()) > 0.04 || length_squared(body.angular_velocity()) > 0.015;
  const double wheel_mass = body.mass() / std::max(1, wheels_);
  const double power = plant.delivered_power(transmission);
  const double reverse_limit = top_speed * clamp(drive.reverse_speed * 1.4, 0.32, 0.72);
  const double force = std::min(power * 1000 / std::max(3.5, std::abs(pace)),
                                power * 378 * drive.leverage * ratio * report_.torque);
  if (Optimization::suspension_cache) refresh_springs(body.mass());
  const Vec2 forces = steered_forces(force, demand, able);
  held_ = Vec2(0.0);

  for (const int side : {0, 1}) {
    RunningSide& gear = *sides_[side];
    const double track = condition.efficiency({PartKind::TRACK, side});
    const int count = int(stations_[side].size());
    const double limit = demand[side] >= 0 ? top_speed : reverse_limit;
    TrackContact sum;
    const Patch patch{.up = up,
                      .forward = forward,
                      .command = demand[side],
                      .motor = forces[side] * able[side] / std::max(1, count),
                      .speed_limit = limit,
                      .brake = parking || able[side] <= 0,
                      .brake_scale = lerp(0.56, 1.08, track),
                      .belt_speed = speed[side],
                      .drive_radius = gear.fixed.empty() ? 0.43 : gear.fixed[0].radius,
                      .wetness = ground_wetness,
                      .rooted = 1 - std::min(1.0, std::abs(order.controls.y) / 0.15),
                      .pace = pace,
                      .sum = &sum,
                      .held = &held_[side]};
    for (int wheel = 0; wheel < count; ++wheel) carry(body, side, wheel, patch, condition, seconds);
    if (gear.path_due(seconds, moving)) feel_ground(body, side);
    if (gear.has_belt()) {
      // Before a steep bank the end wheels bear, and between two wheels the belt itself.
      int end = 0;
      for (const RunningSide::FixedWheel& wheel : gear.fixed) {
        if (wheel.role == TrackWheels::Role::ROLLER) break;
        const Vec3 start = wheel.pivot->world_position() + up * 0.17;
        const auto feel = [&](const Vec3& from, const Vec3& to) { return cast(from, to) ? hit_ : RayHit(); };
        const auto found =
            Kernels::tracked_wheel_contact(feel, start, up, forward, wheel.radius + clearance_, 0.19);
        if (found && found->extension < EDGE_REST) {
          const std::string id = records ? "end:" + std::to_string(side) + ":" + std::to_string(end) : "";
          carry_edge(body, found->hit, found->extension, wheel_mass * 0.45, patch, id, seconds);
        }
        ++end;
      }
      if (track > 0) {
        if (const auto span = bridge(body, side, up)) {
          const std::string id = records ? "bridge:" + std::to_string(side) : "";
          carry_edge(body, span->first, span->second, wheel_mass * 0.36, patch, id, seconds);
        }
      }
    }

    roll[side] = 0;
    if (sum.load > 0) {
      for (Vec3* mean : {&sum.position, &sum.velocity}) *mean /= sum.load;
      for (double* mean : {&sum.slip, &sum.dirt}) *mean /= sum.load;
      sum.normal = normalized(sum.normal);
      roll[side] = sum.along / sum.load;
    }
    contact[side] = sum;
    speed[side] =
        able[side] <= 0
            ? 0
            : Kernels::belt_speed(speed[side], demand[side] * std::sqrt(able[side]), limit, roll[side],
                                  patch.motor * count * std::abs(demand[side]), sum.traction_cap, seconds);
    const double spin = std::abs(speed[side] - roll[side]);
    slip[side] = sum.load > 0 ? spin + 0.68 * sum.slip : 0;
    if (sum.load <= 0) continue;
    const double stirring = clamp((std::abs(roll[side]) + spin * 0.65) * 0.14, 0, 1.6);
    gear.dirt = clamp(gear.dirt + seconds * stirring * (sum.dirt * 0.22 - gear.dirt * 0.053), 0, 1);
    gear.wetness = move_toward(gear.wetness, sum.wet / sum.load, seconds * stirring * 0.16);
  }
}

// What the engine can push with on each side, in N. In a bend the outer track gets what the inner
// one doesn't take, and what it gives back while it is held: a bend costs speed, but no vehicle
// stops in it or on a gentle slope.
Vec2 TrackDrive::steered_forces(double force, const Vec2& demand, const Vec2& able) const {
  const Vec2 asked = glm::abs(demand);
  if (able.x <= 0 || able.y <= 0 || asked.x == asked.y) return Vec2(force / 2);
  const int outer = asked.x > asked.y ? 0 : 1, inner = 1 - outer;
  Vec2 forces(force * asked[outer] / (asked.x + asked.y));
  forces[outer] += STEERING_GEAR * held_[inner] *
                   std::min(1.0, std::abs(roll[inner]) / std::max(0.5, std::abs(roll[outer])));
  return forces;
}

// ---- Bearing

void TrackDrive::carry(RigidBody& body, int side, int wheel, const Patch& patch, const Condition& condition,
                       double seconds) {
  const Station& station = stations_[side][wheel];
  const double longest = station.rest + travel_ * 0.42, shortest = std::max(0.025, station.rest - travel_);
  const auto feel = [&](const Vec3& from, const Vec3& to) { return cast(from, to) ? hit_ : RayHit(); };
  const auto found = Kernels::tracked_wheel_contact(feel, body.world() * station.anchor, patch.up,
                                                    patch.forward, station.radius + clearance_, longest);
  const double raw = found ? found->extension : INF, extension = clamp(raw, shortest, longest);
  sides_[side]->wheels[wheel]->set_position(station.anchor - UP * extension);
  const double compression = std::max(0.0, station.rest - extension);
  const double wheel_health = condition.efficiency(station.wheel);
  if (!found || compression <= 0 || wheel_health <= 0) {
    if (records) {
      records->push_back({.id = written(station.wheel),
                          .point = body.world() * (station.anchor - UP * extension),
                          .distance = raw,
                          .extension = extension,
                          .compression = compression,
                          .travel = travel_,
                          .braking = patch.brake});
    }
    return;
  }
  const double spring_health = condition.efficiency(station.suspension);
  const double nominal = body.mass() * station.share;
  double rate = station.rate, damping = station.damping;
  if (!Optimization::suspension_cache || wheel_health < 1 || spring_health < 1) {
    const double support = lerp(0.32, 1, std::min(wheel_health, spring_health));
    rate = Contact::track_rate(nominal, station.rest, shortest, spring_ * station.spring_scale * support);
    damping = Contact::damping_for(rate, nominal, damper_ * support);
  }
  const RayHit& hit = found->hit;
  const Contact::Reaction reaction = Contact::suspension(
      {.length = raw,
       .compression = compression,
       .minimum = shortest,
       .travel = travel_,
       .rate = rate,
       .damping = damping,
       .alignment = dot(hit.normal, patch.up),
       .normal_speed = dot(body.velocity_at(hit.point), hit.normal),
       .step_mobility = seconds * Contact::mobility(hit.point - body.world_center(), hit.normal,
                                                    body.inverse_inertia(), body.mass(), nominal)});
  const std::string id = records ? written(station.wheel) : "";
  press(body, hit,
        {.id = id,
         .reaction = reaction,
         .most = nominal * Contact::GRAVITY * Contact::SUPPORT_WEIGHT_LIMIT,
         .nominal = nominal,
         .distance = raw,
         .extension = extension,
         .compression = compression,
         .travel = travel_,
         .health = lerp(0.48, 1, wheel_health)},
        patch);
}

// Where the belt itself bears: stiff, and with little drive.
void TrackDrive::carry_edge(RigidBody& body, const RayHit& hit, double raw, double nominal,
                            const Patch& patch, const std::string& id, double seconds) {
  const double shortest = EDGE_REST - EDGE_TRAVEL, extension = std::max(shortest, raw);
  const double compression = EDGE_REST - extension, weight = nominal * Contact::GRAVITY;
  const double rate = weight / 0.095;
  const Contact::Reaction reaction = Contact::suspension(
      {.length = raw,
       .compression = compression,
       .minimum = shortest,
       .travel = EDGE_TRAVEL,
       .rate = rate,
       .damping = std::sqrt(rate * nominal),
       .alignment = dot(hit.normal, patch.up),
       .normal_speed = dot(body.velocity_at(hit.point), hit.normal),
       .step_mobility = seconds * Contact::mobility(hit.point - body.world_center(), hit.normal,
                                                    body.inverse_inertia(), body.mass(), nominal)});
  press(body, hit,
        {.id = id,
         .reaction = reaction,
         .most = weight * 2.25,
         .nominal = nominal,
         .distance = raw,
         .extension = extension,
         .compression = compression,
         .travel = EDGE_TRAVEL,
         .motor = 0.25},
        patch);
}

void TrackDrive::press(RigidBody& body, const RayHit& hit, const Footing& footing, const Patch& patch) {
  const double load = clamp(footing.reaction.spring + footing.reaction.damper, 0, footing.most);
  ContactRecord record;
  if (records) {
    record = {.id = footing.id,
              .point = hit.point,
              .normal = hit.normal,
              .distance = footing.distance,
              .extension = footing.extension,
              .compression = footing.compression,
              .travel = footing.travel,
              .spring = footing.reaction.spring,
              .damper = footing.reaction.damper,
              .load = load,
              .braking = patch.brake};
  }
  if (load <= 0) {
    if (records) records->push_back(record);
    return;
  }
  const Vec3 velocity = body.velocity_at(hit.point);
  const Vec3 along = normalized(slide(patch.forward, hit.normal)), lateral = cross(along, hit.normal);
  const Vec2 motion{dot(velocity, along), dot(velocity, lateral)};
  const TravelGround kind = Ground::classify(*hit.body, hit.point, hit.normal);
  const Ground::Profile& ground = Ground::profile(kind);
  const auto limits = Ground::grip_limits(kind, patch.wetness, grip_ * ground.grip * footing.health, false);
  const double brake_limit = footing.nominal * Contact::GRAVITY * patch.brake_scale;
  const Vec3 grade = Contact::grade(along, lateral, hit.normal);
  double grip = limits.sliding;
  Vec2 force;
  bool holds = false;
  if (patch.brake) {
    const auto held = Kernels::contact_brake(motion, grade, load, footing.nominal,
                                             {limits.still, limits.sliding}, brake_limit, 0.92);
    force = {held.along, held.lateral};
    holds = held.holds;
    if (holds) grip = limits.still;
  } else {
    force = Kernels::traction(patch.command, motion.x, motion.y, load, patch.motor * footing.motor, grip,
                              patch.speed_limit, Vec2(grade) * (load / std::max(1.0, grade.z)));
    *patch.held += std::max(0.0, -force.x * sign(motion.x));
    if (patch.command != 0 && patch.rooted > 0) {
      const double mass = load / Contact::GRAVITY, hold = grip * load;
      force.x -= patch.rooted * (grade.x * load / std::max(1.0, grade.z) +
                                 clamp(3 * mass * patch.pace, -0.15 * load, 0.15 * load));
      force *= std::min(1.0, hold / std::max(1.0, length(force)));
    }
  }
  const Vec3 friction = along * force.x + lateral * force.y;
  body.apply_force(hit.normal * load + friction, hit.point - body.world().origin);

  TrackContact& sum = *patch.sum;
  sum.position += hit.point * load;
  sum.normal += hit.normal * load;
  sum.velocity += velocity * load;
  sum.along += motion.x * load;
  sum.slip += std::abs(motion.y) * load;
  sum.dirt += ground.dirt * load;
  sum.wet += Ground::moisture(kind, patch.wetness) * load;
  sum.load += load;
  sum.traction_cap += load * grip;
  if (load > sum.peak) {
    sum.peak = load;
    sum.kind = kind;
  }
  ++contacts;
  ++surfaces[int(ground.sound)];
  const double hard =
      std::max(0.0, -dot(velocity, hit.normal) - 0.42) * std::min(1.25, footing.compression / footing.travel);
  if (hard > knock) {
    knock = hard;
    knock_at = hit.point;
  }
  if (!records) return;
  const double radius = std::max(0.05, patch.drive_radius);
  record.friction = friction;
  record.grip = grip;
  record.limit = load * grip;
  record.terrain = kind;
  record.brake_torque = patch.brake ? brake_limit * radius : 0;
  record.brake_capacity = brake_limit;
  record.omega = patch.belt_speed / radius;
  record.slip = length(Vec2(patch.belt_speed - motion.x, motion.y));
  record.holding = holds;
  records->push_back(record);
}

// ---- The ground between the wheels

void TrackDrive::feel_ground(const RigidBody& body, int side) {
  const TickProfile::Scope scope(TickProfile::TRACK_GROUND);
  RunningSide& gear = *sides_[side];
  const auto& lower = gear.belt.lower;
  if (lower.size() < 2) return;
  const Transform& pose = body.world();
  const Vec3 up = pose.basis[1];
  const double begin = lower.front().x + 0.17, end = lower.back().x - 0.17;
  const int intervals = std::max(2, int(std::ceil((end - begin) / 0.29)));
  felt_.clear();
  double highest = 0.052;
  size_t piece = 1;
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
  for (size_t i = 0; i < gear.wheels.size(); ++i) {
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
