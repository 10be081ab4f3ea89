// How a decision is carried out, and where to look meanwhile.

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "battle/crews/tank_ai.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

constexpr double BLINK = 1.5;                   // s that an enemy close by may be behind a post
constexpr double CLOSE_SPEED = 4.2;             // m/s near an enemy
constexpr double BACK_LENGTHS = 1.8;            // to him, that are too few
constexpr double GLANCE = 1.2;                  // s that it looks round between two parts that it repairs
constexpr double EYE = 1.8, NOTICED = 90;       // m: above the ground, and how far, who works outside looks
constexpr double GETS_USED = 30;                // s in which no other enemy surprises it
constexpr double SMOKE_AFTER_HIT = 20;          // s in which it hides before it repairs
constexpr double SMOKE_SECONDS = 9;             // between two salvoes
constexpr double FRIEND_AREA = 60, STANDS = 1;  // m, m/s: friends so near who stand are driven round

// Where it looks without a target
constexpr double REMEMBERS = 3.8;                               // s where it saw one
constexpr double ALARMED = 20;                                  // s where it was hit from
constexpr double REPORTED = 90;                                 // m to an enemy whom others see
constexpr double LOOK_FAR = 51, LOOK_UP = 0.7;                  // m
constexpr double SWEEP = 0.72, STEADY = 0.38, RESTLESS = 1.12;  // rad/s; rad to both sides, by nature
constexpr double SWEEP_SPEED = 4;                               // km/h; who is faster looks ahead
constexpr double HEAD_TURN = 0.3;                               // rad at a glance

}  // namespace

void TankAI::execute(double seconds) {
  state(ACTION_NAMES[action], action_reason);
  const Contact* target = visible();
  const bool runs = tank.plant.running;
  switch (action) {
    case EXTINGUISH:
      return work(BattleWork::EXTINGUISH);
    case REPAIR:
      return work(BattleWork::REPAIR);
    case ENGAGE: {
      const bool helps = fire.can_line_up || (fire.turns_slowly && tank.tracks);
      if (!(target && helps && status->mobile && runs && face(target->point))) driver.brake();
      return;
    }
    case HOLD:
      if (now_ < pressure_until_ && fire.flight <= 0) hide_in_smoke();  // it can't even answer
      if (!(target && fire.can_line_up && status->pivots && runs && face(target->point))) driver.brake();
      return;
    default:
      break;
  }
  if (!status->mobile) return driver.brake();
  if (!runs) {
    driver.brake();
    return state("等待发动机就绪", "动力未建立");
  }
  if (action == CLOSE && contact && now_ - contact->time < BLINK && close_motion(*contact, seconds)) return;
  if (action == RETREAT && (target || now_ < pressure_until_)) hide_in_smoke();
  drive(seconds);
}

void TankAI::work(BattleWork::Mode mode) {
  driver.brake();
  tank.aim_target.reset();
  if (visible() || now_ - hit_at_ < SMOKE_AFTER_HIT) hide_in_smoke();
  if (!tank.is_parked()) return;
  if (mode == BattleWork::EXTINGUISH)
    tank.work.begin(tank, mode);
  else if (now_ - worked_at_ > GLANCE && status->broken &&
           tank.work.begin(tank, mode, status->broken).empty())
    work_since_ = now_;
}

// Who repairs doesn't shoot. He lets go when he is hit, when his side reports somebody who has him in view,
// and when he sees one himself; but who can neither drive nor shoot has nothing better to do.
bool TankAI::breaks_off(const Members& opponents) {
  if (tank.work.mode != BattleWork::REPAIR || now_ < next_decision_ || !status) return false;
  next_decision_ = now_ + GLANCE / 4;
  if (!status->mobile && (!status->armed || now_ - hope_at_ > IN_VAIN)) return false;
  if (status->gunless && hit_at_ < work_since_) return false;
  if (const Vehicle* enemy = surprise(opponents)) {
    surprised_at_ = now_;
    take_alarm(enemy->world_position() + UP);
  }
  if (hit_at_ < work_since_ && !(status->mobile && watcher())) return false;
  tank.work.stop(tank, "发现威胁，维修中断。", "repair_interrupted");
  next_scan_ = next_decision_ = now_;
  return true;
}

// An enemy who comes near: whoever works outside has no use for periscopes. He doesn't mind one whose fire
// can't reach the vehicle, or he would begin and stop for ever; and who can't drive away isn't kept from it
// again and again by one who then does nothing.
const Vehicle* TankAI::surprise(const Members& opponents) {
  if (!status->mobile && now_ - surprised_at_ < GETS_USED) return nullptr;
  const Vec3 eye = tank.world_position() + UP * EYE;
  for (const EncounterPlan::Member* member : opponents) {
    const Vehicle* enemy = member->vehicle.get();
    if (!enemy || enemy->wrecked()) continue;
    const Vec3 there = enemy->world_position() + UP;
    if (distance(eye, there) < NOTICED && !positions_.sheltered(map_, tank, there) &&
        sensor_.line_blocker(tank, eye, there, enemy, smoke_, {}).empty())
      return enemy;
  }
  return nullptr;
}

// Until its gun bears: a stuck turret may look elsewhere than the hull.
bool TankAI::face(const Vec3& point) {
  const GunFrame* gun = tank.body.gun(fire.weapon);
  if (gun && gun->coax_id) gun = tank.body.gun(gun->coax_id);
  if (!driver.face(point, gun ? gun->outer.mount : nullptr)) return false;
  state("车体辅助对准", action_reason);
  return true;
}

bool TankAI::close_motion(const Contact& target, double seconds) {
  if (fire.heading_problem && face(target.point)) {
    faced_at_ = now_;
    return true;
  }
  if (!visible() && turned_to_target() && face(target.point)) return true;
  const bool bears = turned_to_target();
  if (bears && !(reloads() && driver.can_back())) {
    driver.brake();
    return true;
  }
  if (bears) faced_at_ = now_;  // it goes on to bear, and nobody waits on the spot for the next round
  if (!bears && !fire.pitch_problem && target.distance >= BACK_LENGTHS * driver.span.y) return false;
  if (!driver.back_off(seconds)) return false;
  state("倒车拉开可用射界", "已确认后方可通行");
  return true;
}

void TankAI::hide_in_smoke() {
  SmokeControl& smoke = tank.smoke;
  if (now_ < next_smoke_ || tank.model.accessories.smoke_launchers.empty() || smoke.running()) return;
  next_smoke_ = now_ + SMOKE_SECONDS;
  for (const int group : smoke.groups(tank)) {
    if (smoke.group != group) smoke.activate(group);
    if (smoke.mode(tank) != Smoke::Mode::SEQUENCE)
      smoke.override_mode = Smoke::Mode::SALVO;  // a single cloud hides nobody
    if (smoke.readout(tank).usable > 0 && smoke.fire(tank).empty()) return;
  }
}

Vec3 TankAI::destination() const {
  return known(movement_goal) ? movement_goal : order ? order->at : objective_;
}

void TankAI::drive(double seconds) {
  const bool leaves = action == RETREAT || action == SHIFT || action == CLOSE;
  switch (driver.drive_to({destination(), leaves, action == CLOSE ? CLOSE_SPEED : INF}, seconds)) {
    case Driver::NO_WAY:
      return state("正在重选道路", "当前路线宽度或障碍无法通过");
    case Driver::WAITS:
      return state("等待前方通行", "前方短距离探测到其他车辆或障碍");
    case Driver::DRIVES:
      return;
    case Driver::ARRIVED:
      break;
  }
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

// Whom its driver goes round: friends who stand about, and enemies.
std::vector<Vec3> TankAI::others() const {
  std::vector<Vec3> places;
  for (const Handle<Vehicle>& mate : director_.side(member.team).bodies)
    if (mate && mate.get() != &tank && length(mate->linear_velocity()) < STANDS &&
        flat_distance(mate->world_position(), tank.world_position()) < FRIEND_AREA)
      places.push_back(mate->world_position());
  for (const auto& [number, enemy] : seen) places.push_back(enemy.center);
  return places;
}

// ---- Looking out

Vec3 TankAI::observation_heading() const {
  const Vec3 here = tank.world_position();
  if (contact && now_ - contact->time <= REMEMBERS) return level(contact->center - here);
  // Turrets that are turned by hand need half a minute for a quarter: they stay where the last hit came from.
  const bool waits = status && !status->mobile && known(hit_from_);
  if (now_ < pressure_until_ || waits) return -pressure_bearing_;
  const bool travels = (action == ORDER || action == SEARCH || action == RETREAT) && !arrived();
  const Route& route = driver.route;
  if (travels && route.next < route.corners.size()) return level(route.corners[route.next] - here);
  const Vec3 ahead = level(-tank.world().basis[2]);
  if (std::abs(tank.speed_kph) >= SWEEP_SPEED) return ahead;
  const Contact* report = nearest_report();
  if (report && distance(here, report->center) < REPORTED) return level(report->center - here);
  const double aside = std::sin(SWEEP * now_ + member.number) * lerp(STEADY, RESTLESS, profile.roam);
  return rotation(UP, aside) * ahead;
}

void TankAI::watch() {
  if (action == EXTINGUISH) return;
  tank.aim_target = tank.world_position() + observation_heading() * LOOK_FAR + UP * LOOK_UP;
  turn_to_danger();
}

const Contact* TankAI::nearest_report() const {
  const Vec3 here = tank.world_position();
  const Contact* nearest = nullptr;
  for (const auto& [number, report] : director_.side(member.team).contacts)
    if (!nearest || distance(here, report.center) < distance(here, nearest->center)) nearest = &report;
  return nearest;
}

// From where the next enemy comes, as far as it knows or can guess.
Vec3 TankAI::danger() const {
  if (contact) return contact->point;
  if (now_ - hit_at_ < ALARMED) return hit_from_;
  if (const Contact* report = nearest_report()) return report->center;
  return order && order->role != Tactics::Role::PATROL ? 2.0 * objective_ - spawn_at_ : NOWHERE;
}

// Who stands still and whose gun only the hull can aim doesn't wait for an enemy with his side to him.
void TankAI::turn_to_danger() {
  const Vec3 there = danger();
  const bool rests = tank.braking && action != REPAIR && status->pivots && tank.plant.running;
  if (!rests || !known(there)) {
    turns_to_danger_ = false;
    return;
  }
  turns_to_danger_ |= fire.needs_hull(tank, there - tank.world_position());
  turns_to_danger_ = turns_to_danger_ && face(there);
}

void TankAI::turn_observer() {
  const Vec3 heading = observation_heading();
  for (const Optics::View& view : tank.optics.views(Duty::COMMANDER)) {
    Node3D* head = view.head.get();
    const Node3D* base = head ? dynamic_cast<const Node3D*>(head->parent()) : nullptr;
    if (!base) continue;
    const Vec3 local = glm::transpose(orthonormalized(base->world().basis)) * heading;
    const double wanted = std::atan2(-local.x, -local.z);
    const double yaw = radians(angles_of(head->pose().basis).yaw);
    const double turn = clamp(std::remainder(wanted - yaw, TAU), -HEAD_TURN, HEAD_TURN);
    head->set_pose({rotation(UP, yaw + turn), head->position()});
  }
}

}  // namespace tess
