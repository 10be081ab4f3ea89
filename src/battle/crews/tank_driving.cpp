// How a decision is carried out: roads, obstacles, getting unstuck, and where to look meanwhile.

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "battle/crews/tank_ai.hpp"
#include "kernels/driving.hpp"

namespace tess {

void TankAI::command(const Vec2& controls, bool brake) {
  tank.controls = controls;
  tank.braking = brake;
}

double TankAI::heading_to(const Vec3& point) const {
  const Vec3 way = level(point - tank.world_position()), ahead = level(-tank.world().basis[2]);
  return std::atan2(dot(way, Vec3(-ahead.z, 0, ahead.x)), dot(way, ahead));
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
  if (action == CLOSE && target && close_motion(*target)) return;
  if (action == RETREAT && (target || now_ < pressure_until_)) smoke_retreat();
  drive_goal(seconds);
}

void TankAI::work(BattleWork::Mode mode) {
  brake();
  tank.aim_target.reset();
  if (tank.is_parked()) tank.work.begin(tank, mode);
}

// Turns the hull. False when it can't, or need not.
bool TankAI::face(const Vec3& point) {
  const double angle = heading_to(point);
  if (std::abs(angle) < 0.035) return false;
  const double steer = clamp(1.3 * angle, -0.86, 0.86);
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

bool TankAI::close_motion(const Contact& target) {
  if (fire.heading_problem && face(target.point)) return true;
  if (!rear_clear_ || !(fire.pitch_problem || target.distance < 1.8 * length_)) return false;
  command({0, -0.37});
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

void TankAI::drive_goal(double seconds) {
  const Vec3 goal = known(movement_goal) ? movement_goal : order ? order->at : objective_;
  if (length(flat(goal - tank.world_position())) > arrival()) return navigate(goal, seconds);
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

// Whether it can go there in a straight line, and wasn't stopped on it before.
bool TankAI::direct(const Vec3& goal) const {
  constexpr double BERTH = 5;  // m
  const Vec3 here = tank.world_position();
  const bool stopped =
      known(blocked_at_) && distance(nearest_on_segment(blocked_at_, here, goal), blocked_at_) < BERTH;
  return !stopped && ground_.straight(here, goal);
}

void TankAI::plan_route(const Vec3& goal, double radius) {
  const Vec3 here = tank.world_position();
  if (route.empty() && now_ < next_plan_ && direct(goal)) {  // that needs no plan
    destination_ = goal;
    route = {goal};
    next_waypoint = 0;
  }
  const bool holds = next_waypoint < route.size() && known(destination_) && distance(goal, destination_) <= 5;
  if (now_ < next_plan_ || (holds && ground_.straight(here, route[next_waypoint]))) return;
  destination_ = goal;
  next_plan_ = now_ + rng_.real(0.81, 1.38);
  find_way(goal, radius);
  next_waypoint = 0;
}

// By road, and across open ground to it, from it and round wrecks. Where no road leads, across
// open ground alone.
void TankAI::find_way(const Vec3& goal, double radius) {
  constexpr double NEAR = 60;  // m that need no road
  const Vec3 here = tank.world_position();
  if (distance(here, goal) < NEAR) {
    route = direct(goal) ? std::vector{goal} : ground_.way(here, goal, blocked_at_);
    if (!route.empty()) return;
  }
  const auto& road = tank.report.road;
  const Traveller who{.width = width_,
                      .turn_radius = radius,
                      .road_grip = road ? road->road_grip : 1,
                      .field_grip = road ? road->field_grip : 1};
  constexpr double JOINS = 23.5;  // m; the nearest corner often lies behind them
  std::vector<Vec3> road_corners = map_.road_route(here, goal, who, blocked_at_);
  if (road_corners.size() > 1 && flat_distance(road_corners[0], here) <= JOINS)
    road_corners.erase(road_corners.begin());
  Vec3 from = here;
  std::vector<Vec3> clear;
  for (const Vec3& corner : road_corners) {
    std::vector<Vec3> round;
    if (!ground_.straight(from, corner)) round = ground_.way(from, corner, blocked_at_);
    if (round.empty()) round = {corner};
    clear.insert(clear.end(), round.begin(), round.end());
    from = corner;
  }
  route = clear;
  if (route.empty()) route = ground_.way(here, goal, blocked_at_);
  if (route.empty()) route = ground_.way(here, goal);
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
    if ((left >= near && reachable) || (left > there && !ground_.straight(here, route[next_waypoint + 1])))
      return;
    ++next_waypoint;
  }
}

void TankAI::navigate(const Vec3& goal, double seconds) {
  const Vec3 here = tank.world_position(), forward = level(-tank.world().basis[2]);
  double radius = 0;
  if (tank.road)
    radius = tank.report.road->turn.radius / std::max(0.09, tank.road->steering_health(tank.condition));
  plan_route(goal, radius);
  if (route.empty()) {
    brake();
    return state("正在重选道路", "当前路线宽度或障碍无法通过");
  }
  const double near = tank.road ? clamp(0.77 * radius, 5.4, 13) : std::max(8.0, 1.3 * length_);
  follow_route(near);

  const bool last = next_waypoint + 1 >= route.size();
  Vec3 waypoint = route[next_waypoint];
  Vec3 ahead = flat(waypoint - here);
  if (!last && length(ahead) > 12) {  // friends on one road keep beside each other
    const Vec3 way = normalized(ahead);
    waypoint += Vec3(-way.z, 0, way.x) * ((member.spawn % 3 - 1) * std::min(0.92, 0.26 * width_));
    ahead = flat(waypoint - here);
  }
  const double angle = heading_to(waypoint);
  double dodge = 0;
  if (front_gap_ < 9 && std::abs(angle) < 0.58)
    dodge = blocked_left_ == blocked_right_ ? (member.spawn % 2 == 0 ? 0.3 : -0.3)
            : blocked_left_                 ? 0.33
                                            : -0.33;
  const double clearance = clamp((front_gap_ - 0.42 * length_) / 8.5, 0.08, 1);

  double pace = std::min(preferred_speed_, 2.9 + 0.25 * length(ahead)) *
                clamp(0.37 + 0.63 * std::min(status->mobility(), tank.plant.condition), 0.38, 1);
  if (action == CLOSE) pace = std::min(pace, 4.2);
  if (!last && length(ahead) < 26) {
    const Vec3 leg = level(route[next_waypoint + 1] - route[next_waypoint]);
    pace *= lerp(0.47, 1, clamp(dot(normalized(ahead), leg), 0, 1));
  }
  const double speed = dot(tank.linear_velocity(), forward);
  Vec2 controls = tank.road      ? wheel_course(angle + dodge, length(ahead), speed, pace, radius, clearance)
                  : backs(angle) ? back_course(angle, speed, pace)
                                 : Kernels::battle_drive(angle + dodge, speed, pace, clearance);
  if (front_gap_ < 0.42 * length_ + 0.55 && std::abs(angle) < 0.52) {
    controls.y = 0;
    state("等待前方通行", "前方短距离探测到其他车辆或障碍");
  }
  command(controls, controls.y == 0 && tank.road && front_gap_ < 0.55 * length_ + 2);
  watch_stall(controls.y, speed, angle, seconds);
}

// Who leaves an enemy keeps his front to him: to turn round takes long and shows the side.
bool TankAI::backs(double angle) const {
  constexpr double BEHIND = 1.92, FAR = 45;  // rad, m
  return now_ >= forward_until_ && (action == RETREAT || action == SHIFT || action == CLOSE) &&
         std::abs(angle) > BEHIND && rear_clear_ && flat_distance(tank.world_position(), movement_goal) < FAR;
}

Vec2 TankAI::back_course(double angle, double speed, double pace) const {
  const Vec2 course = Kernels::battle_drive(std::remainder(angle + PI, TAU), -speed, pace, 1);
  return {course.x, -course.y};
}

Vec2 TankAI::wheel_course(double angle, double distance, double speed, double pace, double radius,
                          double clearance) {
  constexpr double BACKING = -0.3, ROOM = 8;  // m/s; m that make it worth while
  if (std::abs(angle) > 1.92 && std::abs(speed) < 2.3 && now_ >= forward_until_ &&
      (speed < BACKING ? check_rear() : check_rear(ROOM))) {
    const double back = std::remainder(angle + PI, TAU);
    return {clamp(-1.22 * back, -0.92, 0.92), clamp(0.38 * (-2.1 - speed), -0.42, 0)};
  }
  const double look = std::max(std::max(3.2, 0.7 * length_), std::min(distance, 5 + 0.71 * std::abs(speed)));
  const double curve = 2 * std::sin(clamp(angle, -PI / 2, PI / 2)) / look;
  const double steer = clamp(curve * radius * (1 + std::pow(speed / 8.5, 2)), -1, 1);
  const double corner =
      std::sqrt(std::max(1.0, 3.35 * tank.report.road->field_grip) / std::max(0.014, std::abs(curve)));
  const double drive =
      tank.road->drive_health(tank.condition, 0) + tank.road->drive_health(tank.condition, 1);
  double target = std::min(pace, corner) * clamp(0.55 * drive, 0.28, 1) * std::max(0.18, clearance);
  if (std::abs(angle) > 0.78) target = std::min(target, 2.2);
  return {steer, speed > target + 1.05 ? -0.13 : clamp(0.36 * (target - speed), 0, 0.84)};
}

// ---- Obstacles

// m below the middle of a vehicle: where garden walls are felt.
constexpr double LOW = 0.4;

void TankAI::watch_stall(double throttle, double speed, double angle, double seconds) {
  const double turning = tank.road ? 0.21 : 0.06;  // rad/s: heavy ones are slow on the spot
  const bool stalls = (std::abs(throttle) >= 0.2 || front_gap_ < 6) && std::abs(speed) < 0.38 &&
                      length(tank.angular_velocity()) < turning;
  stuck_for_ = stalls ? stuck_for_ + seconds : std::max(0.0, stuck_for_ - 0.82 * seconds);
  if (stuck_for_ <= 2.65) return;
  stuck_for_ = 0;
  const bool again = known(stuck_at_) && distance(stuck_at_, tank.world_position()) < 4;
  stalls_ = again ? stalls_ + 1 : 0;
  stuck_at_ = tank.world_position();
  recovery_until_ = now_ + (tank.road ? rng_.real(2.7, 3.4) : rng_.real(1.3, 2.12));
  reverse_until_ = now_ + 1.42;
  recovery_steer_ = blocked_left_ && !blocked_right_ ? 0.67
                    : blocked_right_                 ? -0.67
                    : angle >= 0                     ? 0.68
                                                     : -0.68;
  if (stalls_ % 2 == 1) recovery_steer_ = -recovery_steer_;  // that way it didn't come free
  route.clear();
  if (throttle < 0) {  // a kerb or a bank behind it
    constexpr double FORWARD = 8;
    forward_until_ = now_ + FORWARD;
  } else {
    blocked_at_ = tank.world_position() + level(-tank.world().basis[2]) * clamp(front_gap_, 4, 11);
  }
}

void TankAI::recover() {
  constexpr double LITTLE = 0.8;  // m
  const bool forward = now_ < forward_until_ && front_gap_ > 0.55 * length_ + 1.8;
  const bool back = !forward && (rear_clear_ || check_rear(LITTLE));
  if (tank.road) {
    if (now_ < reverse_until_ && back) {
      command({-recovery_steer_, -0.49});
    } else if (front_gap_ > 0.55 * length_ + 1.8) {
      command({recovery_steer_, 0.38});
    } else if (back) {
      command({-recovery_steer_, -0.27});
    } else {
      brake();
    }
    return state("脱困", "按转弯半径分段前进和倒车");
  }
  double steer = blocked_left_ && !blocked_right_ ? 0.58 : blocked_right_ ? -0.58 : 0.64;
  if (stalls_ % 2 == 1) steer = -steer;
  command({steer, back ? -0.53 : forward ? 0.53 : 0});
  state("脱困", "后探安全则倒车，否则原地调整朝向");
}

// Whether the last ray met ground that one can drive up; sloping armour isn't.
bool TankAI::ramp(double level) const {
  return hit_.normal.y > level && !dynamic_cast<const Vehicle*>(hit_.body.get());
}

void TankAI::probe() {
  const Vec3 forward = level(-tank.world().basis[2]), right(-forward.z, 0, forward.x);
  front_gap_ = INF;
  blocked_left_ = blocked_right_ = false;
  for (const int side : {-1, 0, 1}) {
    ray_.from = tank.world_position() + right * (side * 0.42 * width_) - UP * LOW;
    ray_.to = ray_.from + forward * (12 + clamp(0.2 * std::abs(tank.speed_kph), 0, 9));
    if (!World::current().cast(ray_, hit_) || ramp(0.61)) continue;
    const double gap = distance(ray_.from, hit_.point);
    front_gap_ = std::min(front_gap_, gap);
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
