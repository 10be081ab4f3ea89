#include "kernels/driving.hpp"

namespace tess::Kernels {

namespace {

constexpr double GRAVITY = 9.81;
constexpr double STEPS_PER_SECOND = 60;
constexpr double ENGINE_BRAKE = 0.13;   // of the weight, while nobody drives
constexpr double SLIPPING_BRAKE = 0.7;  // of what a brake holds is what it slows by

Vec2 limited(const Vec2& force, double most) {
  const double size = length(force);
  return size > most ? force * (most / size) : force;
}

}  // namespace

Vec2 track_demands(double throttle, double steer, double speed, double top_speed) {
  const double share = top_speed > 0 ? clamp(std::abs(speed) / top_speed, 0, 1) : 0;
  const double turn = steer * lerp(1, 0.55, share);
  return {clamp(throttle + turn, -1, 1), clamp(throttle - turn, -1, 1)};
}

Vec2 traction(double demand, double long_speed, double lateral_speed, double load, double motor, double grip,
              double speed_limit, const Vec2& pull) {
  constexpr double CRAWL = 3.5;  // m/s; below it a low gear can double the force
  const double mass = load / GRAVITY, hold = grip * load;
  const double way = sign(demand);
  const double speed = long_speed * way, wanted = std::abs(demand) * speed_limit;
  double along = 0;
  if (way == 0) {
    along = -sign(long_speed) * std::min(ENGINE_BRAKE * load, 5 * mass * std::abs(long_speed));
  } else if (speed <= wanted) {
    const double uphill = std::max(0.0, -way * pull.x), reserve = clamp(1 - speed / CRAWL, 0, 1);
    const double push = std::abs(demand) * motor * std::min(1.0, (wanted - speed) / 0.6) +
                        std::min(uphill, std::abs(demand) * motor * reserve);
    const double against = speed < 0 ? std::min(SLIPPING_BRAKE * hold, 5 * mass * -speed) : 0;
    along = way * std::max(push, against);
  } else {
    const double most = speed > speed_limit ? hold : 0.4 * hold;
    along = -way * std::min(most, 5 * mass * (speed - wanted));
  }
  // Slowly a vehicle turns on its spot more easily than it would slide out of a fast bend.
  const double firmness = lerp(1.5, 4, std::min(1.0, std::abs(long_speed) / 3));
  return limited({along, -firmness * mass * lateral_speed - pull.y}, hold);
}

BrakeForce contact_brake(const Vec2& motion, const Vec3& grade, double load, double nominal, const Vec2& grip,
                         double brake_limit, double lateral_share) {
  // What gravity pulls at this contact, and a part of what would stop it in one step:
  // all of it would rock the vehicle to and fro for ever.
  const Vec2 wanted =
      Vec2{grade} * (-load / std::max(1.0, grade.z)) - motion * (0.3 * nominal * STEPS_PER_SECOND);
  const bool holds =
      length(motion) < 0.2 && length(wanted) <= grip.x * load && std::abs(wanted.x) <= brake_limit;
  if (holds) return {wanted.x, wanted.y, true};
  const Vec2 sliding = limited(wanted, grip.y * load);
  const double most = SLIPPING_BRAKE * brake_limit;
  return {clamp(sliding.x, -most, most), sliding.y * lateral_share, false};
}

double belt_speed(double belt, double command, double target, double roll, double drive_force,
                  double traction_cap, double step) {
  const double spinning = drive_force > 0 ? clamp(1 - traction_cap / drive_force, 0, 1) : 0;
  const double goal = roll + spinning * (command * target - roll);
  return lerp(belt, goal, ease(8, step));
}

TireStep road_tire_step(const TireMotion& motion, const TireGrip& grip, const TireTorque& torque,
                        double step) {
  const double radius = motion.radius, inertia = torque.inertia;
  const double driven = motion.spin + torque.drive * step / inertia;
  TireStep result{.spin = move_toward(driven, 0, torque.brake * step / inertia)};
  if (!(grip.load > 0)) return result;

  // The force that would end all slipping within this step, as far as the ground takes it.
  const double slipping = result.spin * radius - motion.along;
  Vec2 force{slipping / (step * (radius * radius / inertia + 1 / grip.mass)),
             -0.3 * grip.mass * motion.lateral / step};
  const Vec2 most = Vec2{grip.grip, grip.lateral_grip} * grip.load;
  const double over = length(force / glm::max(most, Vec2{1e-9}));
  if (over > 1) force /= over;

  result.spin -= force.x * radius * step / inertia;
  result.along = force.x - torque.rolling_drag * grip.load * clamp(motion.along / 0.5, -1, 1);
  result.lateral = force.y;
  const double slide = length(Vec2{result.spin * radius - motion.along, motion.lateral});
  result.slip = std::min(2.0, slide / std::max(1.6, std::abs(motion.along)));
  return result;
}

TurbineResponse turbine_response(double rotor, double target, double rate, double idle, double step) {
  constexpr double AT_IDLE = 0.32, FULL = 0.95;
  const double now = lerp(rotor, target, ease(rate, step));
  if (now <= idle) return {now, idle > 0 ? std::max(0.0, AT_IDLE * now / idle) : 0};
  return {now, idle < FULL ? clamp(lerp(AT_IDLE, 1, inverse_lerp(idle, FULL, now)), 0, 1) : 1};
}

Vec2 battle_drive(double heading, double speed, double desired_speed, double clearance) {
  const double aligned = clamp(1 - std::abs(heading) / 1.2, 0, 1);
  const double steer = clamp(1.35 * heading, -1, 1);
  if (aligned < 0.05) return {steer, 0};  // turns on the spot first
  return limited({steer, clamp(0.4 * (desired_speed * clearance * aligned - speed), -0.35, 1)}, 1);
}

}  // namespace tess::Kernels
