#include "battle/crews/driver.hpp"

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "kernels/driving.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

namespace {

// How fast, in m/s
constexpr double USUAL_SHARE = 0.29, USUAL[]{3, 13};  // of its top speed in km/h; at least and at most
constexpr double CORNER_SPEED = 2.9;                  // at its next corner
constexpr double SPEED_A_METRE = 0.25;                // more for each metre to it
constexpr double BEND = 26, SHARPEST_BEND = 0.47;     // m before a bend; share of the speed in the sharpest
constexpr double LIMPING = 0.37;                      // share of the speed with hardly any drive left
constexpr double CLEARANCE = 8.5;                     // m free before its nose for full speed
constexpr double CREEP = 1.2;  // with less throttle it might not move, nor climb a kerb

// Where
constexpr double PASSED = 8, ABREAST = 0.8;  // m, rad: what lies there, inside its turning circle, is reached
constexpr double LANE = 0.92, LANE_WIDTHS = 0.26;  // m or widths beside the next friend on one road, the less
constexpr double LONG_LEG = 12;                    // m, where they keep beside each other
constexpr double DODGE = 0.33, DODGE_MIDDLE = 0.3;    // rad round what stands ahead, aside or in the middle
constexpr double DODGE_ANGLE = 0.58;                  // rad to its corner, at most
constexpr double NOSE = 0.42;                         // lengths from its middle
constexpr double WAIT_GAP = 0.55, WAIT_ANGLE = 0.52;  // m before its nose, rad: it waits for what is there

// Turning
constexpr double EXACT = 0.012;              // rad that a gun may be off
constexpr double TURN[]{0.1, 0.86};          // of its steering: some guns turn by no more than a degree
constexpr double BEHIND = 2.3, AHEAD = 0.5;  // rad: to what lies behind it turns one way, until it is ahead
constexpr double SWING_ROOM = 2, SWING_SPEED = 1.7;  // m before its nose or tail, m/s: to and fro
constexpr double WHOLE = 0.7;                        // of its strength: it only turns where there is room
constexpr double GRADE = 1.5;                        // throttle for a metre up on a metre ahead
constexpr double FULL_LOCK = 0.92;                   // of its steering

// Backing
constexpr double BACK_BEHIND = 1.92, BACK_ABREAST = 1.3;  // rad: to what lies behind it, until it is abreast
constexpr double BACK_START = 2.3, BACK_SPEED = 2.1;  // m/s on wheels: no faster when it begins, and later
constexpr double BACK_ROOM = 8;                       // m that make it worth while on wheels
constexpr double BACK_OFF = 0.37;                     // throttle, straight away from an enemy
constexpr double LEAVING = 45;                        // m to its goal, at most, with the front to an enemy
constexpr double FORWARD_SECONDS = 8;  // that it doesn't back again, so that it doesn't turn to and fro

// Stuck
constexpr double STILL = 0.38;                      // m/s
constexpr double TURNS = 0.06, WHEELS_TURN = 0.21;  // rad/s: heavy ones are slow on the spot
constexpr double PATIENCE = 2.65, WALL_HASTE = 3;   // s that it stalls; times sooner: a wall doesn't drive on
constexpr double FORGIVES = 0.82;                   // s of that for each in which it moves
constexpr double NO_PROGRESS = 5;                   // s without …
constexpr double PROGRESS = 1.2, PROGRESS_TURN = 0.88;  // … so many m, or a turn of that cosine
constexpr double SAME_PLACE = 4;                        // m
constexpr double TRIAL = 1, MOVES = 0.3;                // s, m/s: what doesn't move it by then won't
constexpr double REAR_ROOM = 0.8, FRONT_ROOM = 1.8;     // m for a gentle attempt
constexpr int GENTLE = 2, ALL = 8;  // attempts without all force; until it turns the other way
constexpr double FREEING[]{1.8, 2.6}, WHEELS_FREEING[]{2.7, 3.4};  // s

// Width and length, with all that stands out.
Vec2 outline(const Vehicle& tank) {
  return glm::max(RoadLayout::dimensions(tank.design()), tank.report.external_size);
}

}  // namespace

Driver::Driver(const Setup& setup)
    : span(outline(setup.tank)),
      feelers(setup.tank, span),
      route({.tank = setup.tank,
             .map = setup.map,
             .ground = setup.ground,
             .feelers = feelers,
             .chance = setup.chance,
             .width = span.x,
             .others = setup.others}),
      tank_(setup.tank),
      ground_(setup.ground),
      chance_(setup.chance),
      lane_(setup.lane),
      usual_speed_(clamp(USUAL_SHARE * setup.tank.report.estimated_kph * setup.pace, USUAL[0], USUAL[1])) {}

void Driver::command(const Vec2& controls, bool brake) {
  tank_.controls = controls;
  tank_.braking = brake;
}

double Driver::heading_to(const Vec3& point) const {
  return bearing(-tank_.world().basis[2], point - tank_.world_position());
}

double Driver::speed() const {
  return dot(tank_.linear_velocity(), -tank_.world().basis[2]);
}

double Driver::strength() const {
  return health.drive * health.transmission * tank_.plant.condition;
}

void Driver::look(double now) {
  constexpr double PERIOD[]{0.13, 0.21};  // s
  now_ = now;
  if (now < next_look) return;
  next_look = now + chance_.real(PERIOD[0], PERIOD[1]);
  feelers.feel();
}

// ---- On the way

// Wheels come no nearer to what lies beside them, inside their turning circle.
bool Driver::arrived(const Vec3& place) const {
  const double left = flat_distance(tank_.world_position(), place);
  return left <= arrival() ||
         (left < std::min(PASSED, Drivetrain::turn_radius(tank_)) && std::abs(heading_to(place)) > ABREAST);
}

Driver::Course Driver::drive_to(const Trip& trip, double seconds) {
  if (arrived(trip.goal)) {
    brake();
    return ARRIVED;
  }
  route.plan(trip.goal, now_);
  if (route.corners.empty()) {
    brake();
    return NO_WAY;
  }
  route.follow(tank_.road ? clamp(0.77 * Drivetrain::turn_radius(tank_), 5.4, 13)
                          : std::max(8.0, 1.3 * span.y));

  const Vec3 point = next_point(), ahead = flat(point - tank_.world_position());
  const double angle = turning_angle(heading_to(point)), round = angle + dodge(angle);
  const double pace = wanted_speed(ahead, trip.fastest), gap = feelers.ahead - NOSE * span.y;
  const double clearance = clamp(gap / CLEARANCE, std::min(1.0, CREEP / pace), 1);

  const double speed = dot(tank_.linear_velocity(), level(-tank_.world().basis[2]));
  const bool leaves = trip.leaves && flat_distance(tank_.world_position(), trip.goal) < LEAVING;
  backing_ = backs(angle, speed, leaves);
  Vec2 controls = backing_     ? back_course(angle, speed, pace)
                  : tank_.road ? wheel_course(round, length(ahead), speed, pace, clearance)
                               : Kernels::battle_drive(round, speed, pace, clearance);
  if (backing_ && !leaves) controls.x = std::copysign(FULL_LOCK, -angle);  // soon it goes on forward
  if (tank_.tracks && !backing_ && controls.y == 0)
    controls.y = swing(angle, speed);
  else
    swing_ = 0;
  if (controls.y != 0) controls.y = climbing(controls.y);
  const bool waits = gap < WAIT_GAP && std::abs(angle) < WAIT_ANGLE;
  if (waits) controls.y = 0;
  command(controls, controls.y == 0 && tank_.road && feelers.ahead < 0.55 * span.y + 2);
  watch_stall(speed, angle, seconds);
  return waits ? WAITS : DRIVES;
}

// Its next corner; where there is room, friends on one road keep beside each other.
Vec3 Driver::next_point() const {
  const Vec3 here = tank_.world_position(), corner = route.corners[route.next], ahead = flat(corner - here);
  if (route.on_last_leg() || length(ahead) <= LONG_LEG) return corner;
  const Vec3 way = normalized(ahead);
  const Vec3 beside =
      corner + Vec3(-way.z, 0, way.x) * ((lane_ % 3 - 1) * std::min(LANE, LANE_WIDTHS * span.x));
  return ground_.wide(here, beside) ? beside : corner;
}

double Driver::dodge(double angle) const {
  if (!known(route.unknown_ahead()) || std::abs(angle) >= DODGE_ANGLE) return 0;
  if (feelers.left == feelers.right) return lane_ % 2 == 0 ? DODGE_MIDDLE : -DODGE_MIDDLE;
  return feelers.left ? DODGE : -DODGE;
}

double Driver::wanted_speed(const Vec3& ahead, double fastest) const {
  const double whole = std::min(health.mobility(), tank_.plant.condition);
  double pace = std::min(usual_speed_, CORNER_SPEED + SPEED_A_METRE * length(ahead)) *
                (LIMPING + (1 - LIMPING) * whole);
  pace = std::min(pace, fastest);
  if (!route.on_last_leg() && length(ahead) < BEND) {
    const Vec3 leg = level(route.corners[route.next + 1] - route.corners[route.next]);
    pace *= lerp(SHARPEST_BEND, 1, clamp(dot(normalized(ahead), leg), 0, 1));
  }
  return pace;
}

// What lies behind it, it goes on to turn to the way it began: a step aside changes the nearer side.
double Driver::turning_angle(double angle) {
  if (std::abs(angle) > BEHIND && turning_ * angle < 0) return angle + std::copysign(TAU, turning_);
  turning_ = std::abs(angle) < AHEAD ? 0 : sign(angle);
  return angle;
}

// Throttle while it turns. In a tight bend tracks turn twice as fast as on the spot, above all damaged
// ones: to and fro where there is little room.
double Driver::swing(double angle, double speed) {
  const Vec3 here = tank_.world_position(), nose = level(-tank_.world().basis[2]) * (span.y / 2);
  const bool whole = strength() > WHOLE;  // else it accepts a narrow place, too
  const auto free = [&](double side) {
    const Vec3 there = here + nose * side;
    return (side > 0 ? feelers.ahead > span.y / 2 + SWING_ROOM : feelers.rear_clear) &&
           (whole ? ground_.roomy(there) : ground_.open(there));
  };
  if (swing_ == 0) swing_ = std::abs(angle) > PI / 2 && now_ >= forward_until_ ? -1 : 1;
  if (!free(swing_)) swing_ = free(-swing_) ? -swing_ : 0;
  return swing_ == 0 ? 0 : clamp(0.5 * (SWING_SPEED * swing_ - speed), -0.4, 0.4);
}

// More throttle uphill.
double Driver::climbing(double throttle) const {
  return clamp(throttle - GRADE * tank_.world().basis[2].y, -1, 1);
}

Vec2 Driver::wheel_course(double angle, double distance, double speed, double pace, double clearance) const {
  constexpr double LOOK_AHEAD = 5, LOOK_A_SPEED = 0.71, LEAST_LOOK = 3.2, LOOK_LENGTHS = 0.7;  // m
  constexpr double LIGHT_STEERING = 8.5;             // m/s at which it needs twice the turn
  constexpr double SIDE_PULL = 3.35;                 // m/s² in a bend, on ground that grips fully
  constexpr double SHARP = 0.78, SHARP_SPEED = 2.2;  // rad, m/s
  const double look = std::max(std::max(LEAST_LOOK, LOOK_LENGTHS * span.y),
                               std::min(distance, LOOK_AHEAD + LOOK_A_SPEED * std::abs(speed)));
  const double curve = 2 * std::sin(clamp(angle, -PI / 2, PI / 2)) / look;
  const double steer =
      clamp(curve * Drivetrain::turn_radius(tank_) * (1 + std::pow(speed / LIGHT_STEERING, 2)), -1, 1);
  const double corner =
      std::sqrt(std::max(1.0, SIDE_PULL * tank_.report.road->field_grip) / std::max(0.014, std::abs(curve)));
  const double drive = Drivetrain::side(tank_, 0) + Drivetrain::side(tank_, 1);
  double target = std::min(pace, corner) * clamp(0.55 * drive, 0.28, 1) * std::max(0.18, clearance);
  if (std::abs(angle) > SHARP) target = std::min(target, SHARP_SPEED);
  target = std::max(target, CREEP);
  return {steer, speed > target + 1.05 ? -0.13 : clamp(0.36 * (target - speed), 0, 0.84)};
}

// ---- Turning on the spot, and backing

bool Driver::face(const Vec3& point, const Node3D* part) {
  const Node3D& looks = part ? *part : tank_;
  const double angle = bearing(-looks.world().basis[2], point - looks.world_position());
  if (std::abs(angle) < EXACT) return false;
  const double steer = std::copysign(clamp(1.3 * std::abs(angle), TURN[0], TURN[1]), angle);
  if (tank_.tracks && !(feelers.tight() && feelers.boxed_in()))
    command({steer, 0});
  else if (!feelers.tight())
    command({steer, 0.24});
  else if (feelers.rear_clear)
    command({-steer, -0.25});
  else
    return false;
  return true;
}

bool Driver::back_off(double seconds) {
  if (!can_back()) {
    if (now_ >= forward_until_) go_forward();
    return false;
  }
  command({0, climbing(-BACK_OFF)});
  watch_stall(speed(), 0, seconds);
  return true;
}

// Who leaves an enemy keeps his front to him: to turn round takes long and shows the side. And wheels
// turn in several goes.
bool Driver::backs(double angle, double speed, bool leaves) {
  if (now_ < forward_until_ || !(tank_.road || leaves) ||
      std::abs(angle) < (backing_ ? BACK_ABREAST : BACK_BEHIND))
    return false;
  if (tank_.road)
    return backing_ ? feelers.rear_clear : std::abs(speed) < BACK_START && feelers.rear_free(BACK_ROOM);
  if (!feelers.rear_clear) go_forward();
  return feelers.rear_clear;
}

void Driver::go_forward() {
  forward_until_ = now_ + FORWARD_SECONDS;
}

// The rear towards what lies at that angle.
Vec2 Driver::back_course(double angle, double speed, double pace) const {
  const double back = std::remainder(angle + PI, TAU);
  if (tank_.road)
    return {clamp(-1.22 * back, -FULL_LOCK, FULL_LOCK),
            clamp(0.38 * (-std::min(pace, BACK_SPEED) - speed), -0.9, 0)};
  const Vec2 course = Kernels::battle_drive(back, -speed, pace, 1);
  return {course.x, -course.y};
}

// ---- Stuck

void Driver::watch_stall(double speed, double angle, double seconds) {
  const Vec3 here = tank_.world_position(), ahead = level(-tank_.world().basis[2]);
  const bool stalls = (length(tank_.controls) >= 0.2 || feelers.ahead < 6) && std::abs(speed) < STILL &&
                      length(tank_.angular_velocity()) < (tank_.road ? WHEELS_TURN : TURNS);
  const double haste = tank_.controls.y == 0 && !feelers.gives_way ? WALL_HASTE : 1;
  stalled_ = stalls ? stalled_ + haste * seconds : std::max(0.0, stalled_ - FORGIVES * seconds);
  const bool moves = distance(here, progress_at_) > PROGRESS || dot(ahead, progress_ahead_) < PROGRESS_TURN;
  without_progress_ = moves ? 0 : without_progress_ + seconds;
  if (moves) {
    progress_at_ = here;
    progress_ahead_ = ahead;
  }
  if (stalled_ > PATIENCE || without_progress_ > NO_PROGRESS) give_up(angle);
}

// This way: the next plan leads round it.
void Driver::give_up(double angle) {
  const Vec3 here = tank_.world_position();
  stalled_ = without_progress_ = 0;
  const bool again = known(stuck_at_) && distance(stuck_at_, here) < SAME_PLACE;
  attempts_ = again ? attempts_ + 1 : 0;
  attempt_since_ = now_;
  stuck_at_ = here;
  const auto& period = tank_.road ? WHEELS_FREEING : FREEING;
  recovery_until_ = now_ + chance_.real(period[0], period[1]);
  recovery_turn_ = angle;
  const bool backed = tank_.controls.y < 0;  // against a kerb or a bank
  recovery_way_ = backed ? 1 : -1;
  route.clear();
  if (backed) {
    go_forward();
  } else {
    const Vec3 ahead = level(-tank_.world().basis[2]);
    route.remember_obstacle(here + ahead * clamp(feelers.ahead, 4, 11), now_);
  }
}

// Out the way it came in, without turning: that is what doesn't work there. Only wheels turn
// their front to the way meanwhile. What doesn't move it within a second, it gives up: for the
// other direction, then for both in turn with all force, turning on to one side. Most of what holds a
// vehicle can be pushed, and between two things that can't it saws itself round.
void Driver::free_himself() {
  const auto direction = [&] { return attempts_ % 2 == 0 ? recovery_way_ : -recovery_way_; };
  const auto clear = [&](double way) {
    return way > 0 ? feelers.ahead > 0.55 * span.y + FRONT_ROOM : feelers.rear_free(REAR_ROOM);
  };
  const bool moves = now_ - attempt_since_ < TRIAL || length(tank_.linear_velocity()) > MOVES;
  if (!moves || (attempts_ < GENTLE && !clear(direction()))) {
    ++attempts_;
    attempt_since_ = now_;
    if (attempts_ % ALL != 0) recovery_until_ = now_ + chance_.real(FREEING[0], FREEING[1]);
  }
  const double way = direction(), side = attempts_ / ALL % 2 == 0 ? recovery_turn_ : -recovery_turn_;
  const bool gentle = attempts_ < GENTLE;
  const double steer = tank_.road ? std::copysign(FULL_LOCK, way * side)
                       : gentle   ? 0
                                  : std::copysign(0.7, side);
  command({steer, gentle ? climbing(0.7 * way) : way});
}

}  // namespace tess
