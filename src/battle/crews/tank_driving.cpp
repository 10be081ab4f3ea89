// How a decision is carried out: roads, obstacles, getting unstuck, and where to look meanwhile.

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "battle/crews/tank_ai.hpp"
#include "kernels/driving.hpp"

namespace tess {

constexpr double NEAR = 60;  // m that need no road

void TankAI::command(const Vec2& controls, bool brake) {
  tank.controls = controls;
  tank.braking = brake;
}

namespace {

// Radians to the right, seen from above, from where that part looks to the point.
double bearing(const Node3D& part, const Vec3& from, const Vec3& point) {
  const Vec3 way = level(point - from), ahead = level(-part.world().basis[2]);
  return std::atan2(dot(way, Vec3(-ahead.z, 0, ahead.x)), dot(way, ahead));
}

}  // namespace

double TankAI::heading_to(const Vec3& point) const {
  return bearing(tank, tank.world_position(), point);
}

// ---- Every action

void TankAI::execute(double seconds) {
  state(ACTION_NAMES[action], action_reason);
  const Contact* target = visible();
  const bool runs = tank.plant.running;
  switch (action) {
    case EXTINGUISH:
      return work(BattleWork::EXTINGUISH);
    case REPAIR:
      return work(BattleWork::REPAIR);
    case ENGAGE:
      if (!(target && fire.can_line_up && status->mobile && runs && face(target->point))) brake();
      return;
    case HOLD:
      return brake();
    default:
      break;
  }
  if (!status->mobile) return brake();
  if (!runs) {
    brake();
    return state("等待发动机就绪", "动力未建立");
  }
  constexpr double BLINK = 1.5;  // s that an enemy may be behind a post
  if (action == CLOSE && contact && now_ - contact->time < BLINK && close_motion(*contact, seconds)) return;
  if (action == RETREAT && (target || now_ < pressure_until_)) smoke_retreat();
  drive_goal(seconds);
}

void TankAI::work(BattleWork::Mode mode) {
  brake();
  tank.aim_target.reset();
  if (tank.is_parked()) tank.work.begin(tank, mode);
}

// How far the hull must turn until its gun bears: a stuck turret may look elsewhere.
double TankAI::gun_bearing(const Vec3& point) const {
  const GunFrame* gun = tank.body.gun(fire.weapon);
  if (gun && gun->coax_id) gun = tank.body.gun(gun->coax_id);
  return gun ? bearing(*gun->outer.mount, tank.world_position(), point) : heading_to(point);
}

// Turns the hull. False when it can't, or need not.
bool TankAI::face(const Vec3& point) {
  constexpr double EXACT = 0.012, LEAST = 0.1;  // rad: some guns turn by no more than a degree
  const double angle = gun_bearing(point);
  if (std::abs(angle) < EXACT) return false;
  const double steer = std::copysign(clamp(1.3 * std::abs(angle), LEAST, 0.86), angle);
  if (tank.tracks && !(tight() && boxed_in())) {
    command({steer, 0});
  } else if (!tight()) {
    command({steer, 0.24});
  } else if (rear_clear_) {
    command({-steer, -0.25});
  } else {
    return false;
  }
  state("车体辅助对准", action_reason);
  return true;
}

bool TankAI::close_motion(const Contact& target, double seconds) {
  if (fire.heading_problem && face(target.point)) {
    faced_at_ = now_;
    return true;
  }
  if (!visible() && turned_to_target() && face(target.point)) return true;
  const WeaponState* gun = tank.gunnery.state(fire.weapon);
  const bool loading = gun && gun->cooldown > 0.95, bears = turned_to_target();
  const bool backs = now_ >= forward_until_ && rear_clear_;
  if (bears && !(loading && backs)) {
    brake();
    return true;
  }
  if (bears) faced_at_ = now_;  // it goes on to bear, and nobody waits on the spot for the next round
  if (!bears && !fire.pitch_problem && target.distance >= 1.8 * length_) return false;
  if (!backs) {
    if (now_ >= forward_until_) go_forward();
    return false;
  }
  command({0, climbing(-0.37)});
  watch_stall(dot(tank.linear_velocity(), -tank.world().basis[2]), 0, seconds);
  state("倒车拉开可用射界", "已确认后方可通行");
  return true;
}

void TankAI::smoke_retreat() {
  SmokeControl& smoke = tank.smoke;
  if (now_ < next_smoke_ || tank.model.accessories.smoke_launchers.empty() || smoke.running()) return;
  next_smoke_ = now_ + 9;
  for (const int group : smoke.groups(tank)) {
    if (smoke.group != group) smoke.activate(group);
    if (smoke.readout(tank).usable > 0 && smoke.fire(tank).empty()) return;
  }
}

// ---- On the way

// As tight as its steering still turns it; on tracks it turns on the spot.
double TankAI::turn_radius() const {
  if (!tank.road) return 0;
  return tank.report.road->turn.radius / std::max(0.09, tank.road->steering_health(tank.condition));
}

// Wheels come no nearer to what lies beside them, inside their turning circle.
bool TankAI::reached(const Vec3& place) const {
  constexpr double FAR = 8, BESIDE = 0.8;  // m, rad
  const double left = flat_distance(tank.world_position(), place);
  return left <= arrival() || (left < std::min(FAR, turn_radius()) && std::abs(heading_to(place)) > BESIDE);
}

void TankAI::drive_goal(double seconds) {
  const Vec3 goal = known(movement_goal) ? movement_goal : order ? order->at : objective_;
  if (!reached(goal)) return navigate(goal, seconds);
  brake();
  if (action != ORDER) return;
  if (order && known(order->waypoint) && order->waypoint != waypoint_used_) {
    waypoint_used_ = order->waypoint;
    movement_goal = NOWHERE;
    next_decision_ = std::min(next_decision_, now_ + 0.07);
    return;
  }
  const bool holds = !order || order->role == Tactics::Role::CAPTURE || order->role == Tactics::Role::DEFEND;
  state(holds ? "占点或守点" : "观察与支援", action_reason);
}

// What a way should lead round: where it was stopped before, enemies, and friends who stand about.
std::vector<Vec3> TankAI::hindrances() const {
  constexpr double SLOW = 1;  // m/s
  const Vec3 here = tank.world_position();
  std::vector<Vec3> places;
  for (const Obstacle& obstacle : obstacles_) {
    if (obstacle.until > now_) places.insert(places.end(), std::size_t(obstacle.weight), obstacle.at);
  }
  for (const Handle<Vehicle>& mate : director_.side(member.team).bodies) {
    if (mate && mate.get() != &tank && length(mate->linear_velocity()) < SLOW &&
        flat_distance(mate->world_position(), here) < NEAR)
      places.push_back(mate->world_position());
  }
  for (const auto& [number, enemy] : seen) places.push_back(enemy.center);
  return places;
}

// Whether it can go there in a straight line.
bool TankAI::clear(const Vec3& there) const {
  const Vec3 here = tank.world_position();
  return ground_.straight(here, there) && !OpenGround::passed(here, there, hindrances_);
}

// It keeps to its route as long as that leads to the goal and it hasn't been pushed off it. Of two
// ways that are equally long, each new plan might take the other, and it would turn to and fro.
bool TankAI::on_course(const Vec3& goal) const {
  constexpr double ASTRAY = 4;  // m
  if (route.empty() || distance(goal, destination_) > 5) return false;
  const Vec3 here = tank.world_position(), &next = route[next_waypoint];
  return flat_distance(nearest_on_segment(here, leg_start_, next), here) < ASTRAY ||
         ground_.straight(here, next);
}

TankAI::Obstacle* TankAI::known_obstacle(const Vec3& at) {
  constexpr double SAME = 4;  // m
  const auto known = std::ranges::find_if(
      obstacles_, [&](const Obstacle& old) { return old.until > now_ && flat_distance(at, old.at) < SAME; });
  return known == obstacles_.end() ? nullptr : &*known;
}

// What stops it again and again is worth a long way round: a street may be full of wrecks.
void TankAI::remember_obstacle(const Vec3& at) {
  constexpr double MEMORY = 25;  // s
  constexpr int AGAIN = 3, MOST = 9;
  if (Obstacle* known = known_obstacle(at)) {
    known->until = now_ + 2 * MEMORY;
    known->weight = std::min(MOST, AGAIN * known->weight);
    return;
  }
  obstacles_[next_obstacle_] = {at, now_ + MEMORY};
  next_obstacle_ = (next_obstacle_ + 1) % obstacles_.size();
}

// What it feels ahead and no survey knows: others, and what has fallen off them.
Vec3 TankAI::unknown_ahead() const {
  constexpr double FAR = 9;  // m
  const Vec3 place = tank.world_position() - level(tank.world().basis[2]) * (std::min(front_gap_, FAR) + 1);
  return front_gap_ < FAR && ground_.open(place) ? place : NOWHERE;
}

// Whether something stands on its next leg that the plan didn't know.
bool TankAI::surprised() {
  constexpr double SLOW = 8, AHEAD = 0.4;  // km/h, rad
  const Vec3 place = unknown_ahead(), &next = route[next_waypoint];
  if (!known(place) || front_gap_ > flat_distance(tank.world_position(), next) ||
      std::abs(tank.speed_kph) > SLOW || std::abs(heading_to(next)) > AHEAD)
    return false;
  if (known_obstacle(place)) return false;
  remember_obstacle(place);
  return true;
}

// The same way leads to a goal beside the old one, but for its end.
bool TankAI::bend_route(const Vec3& goal) {
  constexpr double BESIDE = 25;  // m
  if (next_waypoint + 1 >= route.size() || distance(goal, destination_) > BESIDE) return false;
  const Vec3 corner = route.end()[-2];
  const auto end =
      ground_.straight(corner, goal) ? std::vector{goal} : ground_.way(corner, goal, hindrances_);
  if (end.empty()) return false;
  route.pop_back();
  route.insert(route.end(), end.begin(), end.end());
  destination_ = goal;
  return true;
}

void TankAI::plan_route(const Vec3& goal) {
  const bool due = now_ >= next_plan_;
  if (due && !route.empty() && distance(goal, destination_) > 5) bend_route(goal);
  if (on_course(goal) && !(due && surprised())) {
    route.back() = goal;
    return;
  }
  if (!due && !route.empty()) return;
  hindrances_ = hindrances();
  if (distance(tank.world_position(), goal) < NEAR && clear(goal)) {
    route = {goal};
  } else if (due) {
    route = find_way(goal);
  } else {
    return;
  }
  if (due) next_plan_ = now_ + rng_.real(0.81, 1.38);
  destination_ = goal;
  next_waypoint = 0;
  leg_start_ = tank.world_position();
}

// By road, and across open ground to it and round what stands on it. Near, or where no road leads,
// across open ground alone.
std::vector<Vec3> TankAI::find_way(const Vec3& goal) const {
  const Vec3 here = tank.world_position();
  std::vector<Vec3> way;
  if (distance(here, goal) < NEAR) way = ground_.way(here, goal, hindrances_);
  if (!way.empty()) return way;
  const auto& road = tank.report.road;
  const Traveller who{.width = width_,
                      .turn_radius = turn_radius(),
                      .road_grip = road ? road->road_grip : 1,
                      .field_grip = road ? road->field_grip : 1};
  std::vector<Vec3> corners =
      map_.road_route(here, goal, who, hindrances_.empty() ? NOWHERE : hindrances_[0]);
  if (corners.empty()) return ground_.way(here, goal, hindrances_);
  if (distance(corners.back(), goal) > 1) corners.push_back(goal);
  // The corner nearest to an end often lies behind it.
  const auto behind = [](const Vec3& end, const Vec3& nearest, const Vec3& next) {
    return flat_distance(end, next) <= flat_distance(nearest, next);
  };
  while (corners.size() > 1 && behind(here, corners[0], corners[1])) corners.erase(corners.begin());
  while (corners.size() > 2 && behind(goal, corners.end()[-2], corners.end()[-3]))
    corners.erase(corners.end() - 2);
  Vec3 from = here;
  for (const Vec3& corner : corners) {
    std::vector<Vec3> leg;
    if (!ground_.straight(from, corner)) leg = ground_.way(from, corner, hindrances_);
    if (leg.empty()) leg = {corner};
    way.insert(way.end(), leg.begin(), leg.end());
    from = corner;
  }
  return way;
}

// Nearer than `near` to a corner the next leg begins, unless something stands in between.
void TankAI::follow_route(double near) {
  const double there = tank.road ? 0.6 * near : 3;  // m; inside their turning circle wheels come no nearer
  const Vec3 here = tank.world_position();
  const double circle = tank.road ? tank.report.road->turn.radius : 0;
  while (next_waypoint + 1 < route.size()) {
    const Vec3& corner = route[next_waypoint];
    const double left = length(flat(corner - here)), angle = heading_to(corner);
    const Vec2 aside(std::abs(left * std::sin(angle)) - circle, left * std::cos(angle));
    const bool reachable = length(aside) >= circle;  // outside its tightest bend
    if ((left >= near && reachable) || (left > there && !clear(route[next_waypoint + 1]))) return;
    leg_start_ = here;
    ++next_waypoint;
  }
}

// Share of its power that still reaches the ground.
double TankAI::strength() const {
  return status ? status->drive * status->transmission * tank.plant.condition : 1;
}

// m/s, with its next corner that way: slower before a bend.
double TankAI::wanted_speed(const Vec3& ahead) const {
  double pace = std::min(preferred_speed_, 2.9 + 0.25 * length(ahead)) *
                clamp(0.37 + 0.63 * std::min(status->mobility(), tank.plant.condition), 0.38, 1);
  if (action == CLOSE) pace = std::min(pace, 4.2);
  if (next_waypoint + 1 < route.size() && length(ahead) < 26) {
    const Vec3 leg = level(route[next_waypoint + 1] - route[next_waypoint]);
    pace *= lerp(0.47, 1, clamp(dot(normalized(ahead), leg), 0, 1));
  }
  return pace;
}

void TankAI::navigate(const Vec3& goal, double seconds) {
  const Vec3 here = tank.world_position(), forward = level(-tank.world().basis[2]);
  plan_route(goal);
  if (route.empty()) {
    brake();
    return state("正在重选道路", "当前路线宽度或障碍无法通过");
  }
  const double near = tank.road ? clamp(0.77 * turn_radius(), 5.4, 13) : std::max(8.0, 1.3 * length_);
  follow_route(near);

  const bool last = next_waypoint + 1 >= route.size();
  Vec3 waypoint = route[next_waypoint];
  Vec3 ahead = flat(waypoint - here);
  if (!last && length(ahead) > 12) {  // where there is room, friends on one road keep beside each other
    const Vec3 way = normalized(ahead);
    const Vec3 beside =
        waypoint + Vec3(-way.z, 0, way.x) * ((member.spawn % 3 - 1) * std::min(0.92, 0.26 * width_));
    if (ground_.wide(here, beside)) waypoint = beside;
    ahead = flat(waypoint - here);
  }
  const double angle = turning_angle(heading_to(waypoint));
  double dodge = 0;
  if (known(unknown_ahead()) && std::abs(angle) < 0.58)
    dodge = blocked_left_ == blocked_right_ ? (member.spawn % 2 == 0 ? 0.3 : -0.3)
            : blocked_left_                 ? 0.33
                                            : -0.33;
  const double pace = wanted_speed(ahead);
  constexpr double CREEP = 1.2;  // m/s; with less throttle it might not move at all
  const double clearance = clamp((front_gap_ - 0.42 * length_) / 8.5, std::min(1.0, CREEP / pace), 1);

  const double speed = dot(tank.linear_velocity(), forward);
  backing_ = backs(angle, speed);
  Vec2 controls = backing_    ? back_course(angle, speed, pace)
                  : tank.road ? wheel_course(angle + dodge, length(ahead), speed, pace, clearance)
                              : Kernels::battle_drive(angle + dodge, speed, pace, clearance);
  if (backing_ && !leaves()) controls.x = std::copysign(0.92, -angle);  // soon it goes on forward
  if (tank.tracks && !backing_ && controls.y == 0) {
    controls.y = swing(angle, speed);
  } else {
    swing_ = 0;
  }
  if (controls.y != 0) controls.y = climbing(controls.y);
  if (front_gap_ < 0.42 * length_ + 0.55 && std::abs(angle) < 0.52) {
    controls.y = 0;
    state("等待前方通行", "前方短距离探测到其他车辆或障碍");
  }
  command(controls, controls.y == 0 && tank.road && front_gap_ < 0.55 * length_ + 2);
  watch_stall(speed, angle, seconds);
}

// What lies behind it, it goes on to turn to the way it began: a step aside changes the nearer side.
double TankAI::turning_angle(double angle) {
  constexpr double BEHIND = 2.3, AHEAD = 0.5;  // rad
  if (std::abs(angle) > BEHIND && turning_ * angle < 0) return angle + std::copysign(TAU, turning_);
  turning_ = std::abs(angle) < AHEAD ? 0 : sign(angle);
  return angle;
}

// Throttle while it turns. In a tight bend tracks turn twice as fast as on the spot, above all damaged
// ones: to and fro where there is little room.
double TankAI::swing(double angle, double speed) {
  constexpr double ROOM = 2, PACE = 1.7;  // m before its nose or tail, m/s
  const Vec3 here = tank.world_position(), nose = level(-tank.world().basis[2]) * (length_ / 2);
  const bool whole = strength() > 0.7;  // else it accepts a narrow place, too
  const auto free = [&](double side) {
    const Vec3 there = here + nose * side;
    return (side > 0 ? front_gap_ > length_ / 2 + ROOM : rear_clear_) &&
           (whole ? ground_.roomy(there) : ground_.open(there));
  };
  if (swing_ == 0) swing_ = std::abs(angle) > PI / 2 && now_ >= forward_until_ ? -1 : 1;
  if (!free(swing_)) swing_ = free(-swing_) ? -swing_ : 0;
  return swing_ == 0 ? 0 : clamp(0.5 * (PACE * swing_ - speed), -0.4, 0.4);
}

// More throttle uphill.
double TankAI::climbing(double throttle) const {
  constexpr double GRADE = 1.5;  // for a metre up on a metre ahead
  return clamp(throttle - GRADE * tank.world().basis[2].y, -1, 1);
}

// Who leaves an enemy keeps his front to him: to turn round takes long and shows the side. And wheels
// turn in several goes.
bool TankAI::backs(double angle, double speed) {
  constexpr double BEHIND = 1.92, ABREAST = 1.3;  // rad
  constexpr double SLOW = 2.3, ROOM = 8;          // m/s, m that make it worth while
  if (now_ < forward_until_ || !(tank.road || leaves()) || std::abs(angle) < (backing_ ? ABREAST : BEHIND))
    return false;
  if (tank.road) return backing_ ? rear_clear_ : std::abs(speed) < SLOW && check_rear(ROOM);
  if (!rear_clear_) go_forward();
  return rear_clear_;
}

// For a while, so that it doesn't turn to and fro.
void TankAI::go_forward() {
  constexpr double WHILE = 8;  // s
  forward_until_ = now_ + WHILE;
}

bool TankAI::leaves() const {
  constexpr double FAR = 45;  // m
  return (action == RETREAT || action == SHIFT || action == CLOSE) &&
         flat_distance(tank.world_position(), movement_goal) < FAR;
}

// The rear towards what lies at that angle.
Vec2 TankAI::back_course(double angle, double speed, double pace) const {
  const double back = std::remainder(angle + PI, TAU);
  if (tank.road)
    return {clamp(-1.22 * back, -0.92, 0.92), clamp(0.38 * (-std::min(pace, 2.1) - speed), -0.9, 0)};
  const Vec2 course = Kernels::battle_drive(back, -speed, pace, 1);
  return {course.x, -course.y};
}

Vec2 TankAI::wheel_course(double angle, double distance, double speed, double pace, double clearance) {
  constexpr double SLOWEST = 1.2;  // m/s; with less throttle no wheel climbs a kerb
  const double look = std::max(std::max(3.2, 0.7 * length_), std::min(distance, 5 + 0.71 * std::abs(speed)));
  const double curve = 2 * std::sin(clamp(angle, -PI / 2, PI / 2)) / look;
  const double steer = clamp(curve * turn_radius() * (1 + std::pow(speed / 8.5, 2)), -1, 1);
  const double corner =
      std::sqrt(std::max(1.0, 3.35 * tank.report.road->field_grip) / std::max(0.014, std::abs(curve)));
  const double drive =
      tank.road->drive_health(tank.condition, 0) + tank.road->drive_health(tank.condition, 1);
  double target = std::min(pace, corner) * clamp(0.55 * drive, 0.28, 1) * std::max(0.18, clearance);
  if (std::abs(angle) > 0.78) target = std::min(target, 2.2);
  target = std::max(target, SLOWEST);
  return {steer, speed > target + 1.05 ? -0.13 : clamp(0.36 * (target - speed), 0, 0.84)};
}

// ---- Obstacles

// m below the middle of a vehicle: where garden walls are felt.
constexpr double LOW = 0.4;

void TankAI::watch_stall(double speed, double angle, double seconds) {
  constexpr double PATIENCE = 2.65, LONGEST = 5;  // s
  constexpr double FAR = 1.2, ROUND = 0.88;       // m on, or a turn of that cosine, is progress
  const Vec3 here = tank.world_position(), ahead = level(-tank.world().basis[2]);
  const double turning = tank.road ? 0.21 : 0.06;  // rad/s: heavy ones are slow on the spot
  const bool stalls = (length(tank.controls) >= 0.2 || front_gap_ < 6) && std::abs(speed) < 0.38 &&
                      length(tank.angular_velocity()) < turning;
  const double haste = tank.controls.y == 0 && !gives_way_ ? 3 : 1;  // a wall doesn't drive on
  stuck_for_ = stalls ? stuck_for_ + haste * seconds : std::max(0.0, stuck_for_ - 0.82 * seconds);
  const bool moves = distance(here, progress_at_) > FAR || dot(ahead, progress_ahead_) < ROUND;
  without_progress_ = moves ? 0 : without_progress_ + seconds;
  if (moves) {
    progress_at_ = here;
    progress_ahead_ = ahead;
  }
  if (stuck_for_ <= PATIENCE && without_progress_ <= LONGEST) return;
  stuck_for_ = without_progress_ = 0;
  const bool again = known(stuck_at_) && distance(stuck_at_, here) < 4;
  attempts_ = again ? attempts_ + 1 : 0;
  attempt_since_ = now_;
  stuck_at_ = here;
  recovery_until_ = now_ + (tank.road ? rng_.real(2.7, 3.4) : rng_.real(1.8, 2.6));
  recovery_turn_ = angle;
  const bool backed = tank.controls.y < 0;  // against a kerb or a bank
  recovery_way_ = backed ? 1 : -1;
  route.clear();
  if (backed) {
    go_forward();
  } else {
    remember_obstacle(here + ahead * clamp(front_gap_, 4, 11));
  }
}

// Out the way it came in, without turning: that is what doesn't work there. Only wheels turn
// their front to the way meanwhile. What doesn't move it within a second, it gives up: for the
// other direction, then for both in turn with all force, turning on to one side. Most of what holds a
// vehicle can be pushed, and between two things that can't it saws itself round.
void TankAI::recover() {
  constexpr double TRIAL = 1, SLOW = 0.3, LITTLE = 0.8;  // s, m/s, m
  constexpr int GENTLE = 2, ALL = 8;                     // attempts
  state("脱困", tank.road ? "按转弯半径分段前进和倒车" : "后探安全则倒车，否则原地调整朝向");
  const auto direction = [&] { return attempts_ % 2 == 0 ? recovery_way_ : -recovery_way_; };
  const auto clear = [&](double way) {
    return way > 0 ? front_gap_ > 0.55 * length_ + 1.8 : check_rear(LITTLE);
  };
  const bool moves = now_ - attempt_since_ < TRIAL || length(tank.linear_velocity()) > SLOW;
  if (!moves || (attempts_ < GENTLE && !clear(direction()))) {
    ++attempts_;
    attempt_since_ = now_;
    if (attempts_ % ALL != 0) recovery_until_ = now_ + rng_.real(1.8, 2.6);
  }
  const double way = direction(), side = attempts_ / ALL % 2 == 0 ? recovery_turn_ : -recovery_turn_;
  const bool gentle = attempts_ < GENTLE;
  const double steer = tank.road ? std::copysign(0.92, way * side) : gentle ? 0 : std::copysign(0.7, side);
  command({steer, gentle ? climbing(0.7 * way) : way});
}

// Whether the last ray met ground that one can drive up; sloping armour isn't.
bool TankAI::ramp(double level) const {
  return hit_.normal.y > level && !dynamic_cast<const Vehicle*>(hit_.body.get());
}

void TankAI::probe() {
  const Vec3 forward = level(-tank.world().basis[2]), right(-forward.z, 0, forward.x);
  front_gap_ = INF;
  blocked_left_ = blocked_right_ = gives_way_ = false;
  for (const int side : {-1, 0, 1}) {
    ray_.from = tank.world_position() + right * (side * 0.42 * width_) - UP * LOW;
    ray_.to = ray_.from + forward * (12 + clamp(0.2 * std::abs(tank.speed_kph), 0, 9));
    if (!World::current().cast(ray_, hit_) || ramp(0.61)) continue;
    const double gap = distance(ray_.from, hit_.point);
    if (gap < front_gap_) {
      const auto* other = dynamic_cast<const Vehicle*>(hit_.body.get());
      gives_way_ = other && !other->wrecked() && !other->is_parked();
      front_gap_ = gap;
    }
    if (gap >= 10.5) continue;
    blocked_left_ |= side <= 0;
    blocked_right_ |= side >= 0;
  }
}

bool TankAI::check_rear(double room) {
  const Basis& axes = tank.world().basis;
  for (const double side : {-0.35, 0.0, 0.35}) {
    ray_.from = tank.world_position() - UP * LOW + axes[0] * (side * width_);
    ray_.to = ray_.from + axes[2] * (0.5 * length_ + room);
    if (World::current().cast(ray_, hit_) && !ramp(0.62)) return false;
  }
  return true;
}

// ---- Looking out

Vec3 TankAI::observation_heading() const {
  const Vec3 here = tank.world_position();
  if (contact && now_ - contact->time <= 3.8) return level(contact->center - here);
  if (now_ < pressure_until_) return -pressure_bearing_;
  const bool travels = action == ORDER || action == SEARCH || action == RETREAT;
  if (travels && next_waypoint < route.size()) return level(route[next_waypoint] - here);
  const Vec3 ahead = level(-tank.world().basis[2]);
  if (std::abs(tank.speed_kph) >= 4) return ahead;
  return rotation(UP, std::sin(0.72 * now_ + member.number) * lerp(0.38, 1.12, profile.roam)) * ahead;
}

void TankAI::watch() {
  if (action == REPAIR || action == EXTINGUISH) return;
  tank.aim_target = tank.world_position() + observation_heading() * 51.0 + UP * 0.7;
}

void TankAI::turn_observer() {
  const Vec3 heading = observation_heading();
  for (const Optics::View& view : tank.optics.views(Duty::COMMANDER)) {
    Node3D* head = view.head.get();
    const auto* base = head ? dynamic_cast<const Node3D*>(head->parent()) : nullptr;
    if (!base) continue;
    const Vec3 local = glm::transpose(orthonormalized(base->world().basis)) * heading;
    const double wanted = std::atan2(-local.x, -local.z);
    const double yaw = radians(angles_of(head->pose().basis).yaw);
    const double turn = clamp(std::remainder(wanted - yaw, TAU), -0.3, 0.3);
    head->set_pose({rotation(UP, yaw + turn), head->position()});
  }
}

}  // namespace tess
