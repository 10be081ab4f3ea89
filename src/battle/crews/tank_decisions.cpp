// What to do next: every possible action gets a score, and the highest wins.

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "battle/crews/tank_ai.hpp"

namespace tess {

constexpr double MEMORY = 3.6;  // s that they know where an enemy was

struct TankAI::Situation {
  Tactics::Role role = Tactics::Role::CAPTURE;
  bool urgent = false, has_target = false, close = false, pressed = false, threatened = false, safe = false;
  bool unsearched = false, report = false, on_point = false, valid_shot = false, settled = false,
       reloading = false, fired = false;
  bool disabled = false, can_face = false, vulnerable = false, starting = false;
  double gap = INF;  // m to the target
};

TankAI::Status TankAI::read() const {
  Status now;
  const Condition& condition = tank.condition;
  const auto drive = [&](int side) {
    return tank.road ? tank.road->drive_health(condition, side)
                     : tank.tracks->drive_efficiency(condition, side);
  };
  now.drive = tank.road ? (drive(0) + drive(1)) / 2 : std::min(drive(0), drive(1));
  now.steer = tank.road ? tank.road->steering_health(condition) : std::max(drive(0), drive(1));
  now.transmission = tank.plant.transmission_health();
  now.view = tank.optics.driver_sees() && condition.rates[std::size_t(Duty::DRIVER)] > 0.05;
  now.mobile = now.view && tank.plant.can_start() && now.mobility() > 0.075;
  const double engine = tank.plant.condition;
  now.critical = now.drive < 0.41 || now.steer < 0.36 || now.transmission < 0.38 || engine < 0.32;
  now.armed = fire.weapon != AiFireControl::NONE && !fire.harmless;
  now.burning = !tank.damage.fires.empty();
  now.repairable = (now.critical || !now.view || !now.armed || engine < 0.64 || now.drive < 0.61) &&
                   tank.work.available(tank);
  now.crew_loss = 1 - tank.damage.effective_crew() / std::max(1.0, double(condition.crew.size()));
  const double reserve = clamp(std::round(0.12 * tank.report.ammo), 2, 10);
  now.low_supply = tank.gunnery.ammo < reserve;
  return now;
}

// Whether it does better to go where it is going: to turn round takes a heavy vehicle ten seconds, and
// an enemy who comes and goes behind a wall would make it turn to and fro.
bool TankAI::under_way() const {
  constexpr double LONGEST = 12;  // s, of a vehicle that is whole
  return (now_ - action_since_) * clamp(strength(), 0.4, 1) < LONGEST && known(movement_goal) &&
         !reached(movement_goal);
}

TankAI::Situation TankAI::assess() const {
  Situation now;
  const Contact* target = visible();
  const Status& own = *status;
  now.role = order ? order->role : Tactics::Role::CAPTURE;
  now.urgent = order && order->urgent;
  now.has_target = target && target->samples > 1;  // a glimpse changes no plan
  if (now.has_target) now.gap = contact->distance;
  now.close = now.gap < std::max(26.0, 3.6 * length_);
  now.pressed = now_ < pressure_until_;
  now.threatened = target || now.pressed || ((action == SHIFT || action == RETREAT) && under_way());
  now.safe = !now.threatened || const_cast<Positions&>(positions_).sheltered(map_, tank, threat_point());
  now.unsearched = contact && now_ - contact->time <= MEMORY &&
                   (contact->combat_id != searched_target_ || contact->time > searched_time_);
  now.report = team_report() != nullptr;
  now.on_point =
      flat_distance(tank.world_position(), objective_) < (order ? order->objective_radius : 21) - 2;
  now.valid_shot = fire.flight > 0 && fire.blocked.empty() && !fire.futile;
  now.settled = engagement_since_ >= 0 && now_ - engagement_since_ > lerp(7.5, 3.9, profile.roam);
  const WeaponState* gun = tank.gunnery.state(fire.weapon);
  now.reloading = fire.weapon > 0 && gun && gun->cooldown > 0.95;
  now.fired = now_ - last_shot_ < 1.4;
  now.disabled = !own.mobile;
  now.can_face = fire.can_line_up && !(front_gap_ < 0.55 * length_ + 1.25 && boxed_in() && !rear_clear_);
  now.vulnerable = own.critical || !own.armed || own.crew_loss > 0.46 || own.burning;
  now.starting = opening();
  return now;
}

void TankAI::score(const Situation& now) {
  const Status& own = *status;
  const Temperament& crew = profile;
  const bool defends = now.role == Tactics::Role::DEFEND;
  decisions.fill(-INF);

  if (!now.disabled) {
    double& value = decisions[ORDER] = 48;
    if (now.urgent) value += 14;
    if (defends) value += 8 * crew.guard;
    if (defends && now.on_point) value += 12 * crew.guard;
  }
  if (!now.disabled && own.armed && now.has_target) {
    double& value = decisions[ENGAGE] = 30 + 40 * fire.quality + 13 * crew.attack;
    if (!now.valid_shot) value += now.can_face ? 22 : -35;
    if (now.reloading) value -= 14 + 8 * crew.roam;
    if (now.close && now.valid_shot) value += 18;
  }
  if (now.has_target && !now.close && own.armed && !now.disabled && (!now.starting || now.pressed)) {
    double& value = decisions[SHIFT] = 43 + 12 * crew.roam;
    if (!now.valid_shot && now.gap < std::max(80.0, 1.2 * fire.reach)) value += 9;
    if (now.settled) value += 10 + 8 * crew.roam;
    if (now.reloading && (now.fired || action == SHIFT)) value += 10;  // until the gun is loaded
    value += 7 * fire.failures + 3.5 * std::min(2, fire.deflections);
    if (now.pressed) value += 7 * crew.caution;
    if (now.urgent && !now.on_point) value -= 17;
    if (now.gap > std::max(118.0, 1.29 * fire.reach)) value -= 18;
    if (now.on_point && defends) value -= 11 * crew.guard;
  }
  if (!now.has_target && !now.disabled && !now.starting && (now.unsearched || now.report)) {
    double& value = decisions[SEARCH] = 49 + 12 * crew.roam + (now.unsearched ? 7 : 5 * crew.support);
    if (now.urgent) value -= 14;
    if (now.on_point && defends) value -= 24 * crew.guard;
  }
  if (now.close && !now.disabled) {
    double& value = decisions[CLOSE] = 54 + 13 * crew.caution;
    if (fire.heading_problem || fire.pitch_problem) value += 22;
    if (now.reloading || !now.valid_shot) value += 21;
    if (now.gap < 1.65 * length_) value += 14;
    if (now.settled) value += 9;
  }
  if (!now.disabled && now.threatened && (now.vulnerable || (now.pressed && own.low_supply))) {
    double& value = decisions[RETREAT] = 77 + 18 * crew.caution;
    if (own.burning) value += 18;
    if (!own.armed) value += 12;
  }
  if (own.repairable) decisions[REPAIR] = now.safe ? 97 : now.disabled ? 65 : 26;
  if (own.burning && tank.work.extinguishers(tank) > 0) decisions[EXTINGUISH] = 150;
  decisions[HOLD] = now.disabled ? 72 : 14;
  for (int next = 0; next < ACTIONS; ++next) {
    if (now_ < hopeless_until_[std::size_t(next)]) decisions[std::size_t(next)] = -INF;
  }
}

void TankAI::decide() {
  status = read();
  const Situation now = assess();
  score(now);
  auto stay = decisions;
  stay[action] += now_ - action_since_ < 1.2 ? 6.5 : 2;
  const auto best = Action(std::ranges::max_element(stay) - stay.begin());
  const auto moves = [](Action what) {
    return what == ORDER || what == SHIFT || what == SEARCH || what == CLOSE || what == RETREAT;
  };
  constexpr double BREATHER = 20;  // s that a retreat lasts
  const bool rests = action == RETREAT && now_ - action_since_ < BREATHER;
  const bool urgent = best == RETREAT || (best == CLOSE && action != SHIFT);
  const bool goes_on = !now.disabled && !urgent && moves(action) && moves(best) && (under_way() || rests);
  take(goes_on ? action : best, now.has_target);
  action_reason = reason_text();

  if (!moves(action)) return;
  const bool planned = known(movement_goal);
  const bool there = planned && now_ >= recheck_position_ && reached(movement_goal);
  if (planned && (!there || (action == RETREAT && !now.threatened))) return;
  const bool searched = searched_target_ == search_target_ && searched_time_ == search_time_;
  if (there && action == SEARCH && !searched) {  // nobody there; a look around before it goes on
    searched_target_ = search_target_;
    searched_time_ = search_time_;
    recheck_position_ = now_ + 0.9;
    return;
  }
  plan_position();
}

void TankAI::take(Action next, bool has_target) {
  if (next != action) {
    if (action == SHIFT || action == CLOSE) former_position_ = tank.world_position();
    const auto onward = [](Action what) { return what == ORDER || what == SEARCH; };
    if (!onward(action) || !onward(next)) route.clear();  // else they don't stop to think
    action = next;
    action_since_ = now_;
    movement_goal = NOWHERE;
  }
  if (action == ENGAGE) {
    if (engagement_since_ < 0) engagement_since_ = now_;
  } else if (!has_target) {
    engagement_since_ = -1;
  }
}

std::string TankAI::reason_text() const {
  switch (action) {
    case ORDER:
      return order && order->urgent ? "A 点需要支援，优先保持推进" : "按队伍分工移动到可用位置";
    case ENGAGE:
      return fire.can_line_up ? "目标在火炮有效范围，转动车体以进入射界" : "发现可直射目标，准备完成这次瞄准";
    case SHIFT: {
      if (fire.failures >= 2) return "连续未确认命中，改变交战位置";
      if (!fire.blocked.empty()) return std::string(fire.blocked) + "，改从其他位置观察";
      const WeaponState* gun = tank.gunnery.state(fire.weapon);
      return gun && gun->cooldown > 0.95 ? "装填间隙调整位置" : "当前停留过久或射击机会不足";
    }
    case SEARCH:
      return "依据最近一次目击位置搜索";
    case CLOSE:
      return fire.heading_problem || fire.pitch_problem ? "贴近目标超出射界，优先调整车体"
                                                        : "近距离错开车身，保留合适的射击机会";
    case RETREAT:
      return "受损或弹药不足，沿可通行路线脱离威胁";
    case REPAIR:
      return "进入相对安全的位置";
    case EXTINGUISH:
      return "车内存在火源，并有可用灭火器";
    default:
      return "车辆机动受限，使用剩余可用武器";
  }
}

// ---- Where to go for it

const Contact* TankAI::team_report() const {
  const Tactics::Side& side = director_.side(member.team);
  const Contact* best = nullptr;
  double most = -INF;
  for (const auto& [number, report] : side.contacts) {
    const double gap = distance(tank.world_position(), report.center), age = now_ - report.time;
    const auto observer = side.observers.find(number);
    if (age > 3.8 || gap > 92 || gap < 12 ||
        (observer != side.observers.end() && observer->second == member.number) ||
        (report.combat_id == searched_target_ && report.time <= searched_time_))
      continue;
    const double value = 54 - 0.34 * gap - 8 * age - 0.14 * distance(objective_, report.center);
    if (value <= most) continue;
    most = value;
    best = &report;
  }
  return best;
}

Vec3 TankAI::threat_point() const {
  if (contact && now_ - contact->time <= MEMORY) return contact->point;
  if (now_ < pressure_until_) return tank.world_position() - pressure_bearing_ * 52.0 + UP * 0.4;
  return NOWHERE;
}

void TankAI::plan_position() {
  const Vec3 here = tank.world_position(), threat = threat_point();
  const bool threatened = known(threat);
  const double lane = member.spawn % 2 == 0 ? -1 : 1;
  const Vec3 rear = level(tank.world().basis[2]);
  Vec3 away = threatened ? level(here - threat) : rear;
  if (length(away) < 0.3) away = rear;
  const Vec3 lateral = cross(UP, away) * lane;

  using Purpose = Positions::Purpose;
  Purpose purpose = Purpose::ORDER;
  Vec3 anchor = order ? order->at : objective_;
  if (action == ORDER) {
    if (order && known(order->waypoint) && order->waypoint != waypoint_used_) anchor = order->waypoint;
  } else if (action == SHIFT || action == CLOSE) {
    purpose = Purpose::ENGAGEMENT;
    const bool far = threatened && distance(here, threat) > 0.88 * fire.reach;
    const double advance = action == CLOSE ? std::max(8.0, 1.65 * length_) : far || fire.futile ? -15 : 6;
    anchor = here + lateral * lerp(13, 24, profile.roam) + away * advance;
  } else if (action == RETREAT) {
    purpose = Purpose::WITHDRAWAL;
    anchor = here + away * (status->critical ? 27.0 : 35.0) + lateral * 10.0;
  } else {
    purpose = Purpose::SEARCH;
    const Contact* memory = contact && now_ - contact->time <= MEMORY ? &*contact : team_report();
    if (memory) {
      search_target_ = memory->combat_id;
      search_time_ = memory->time;
      anchor = here + level(memory->center - here) * clamp(distance(here, memory->center) - 14, 6, 41) +
               lateral * 8.0;
    }
  }
  const auto spot = positions_.pick(map_, ground_, tank,
                                    {.span = {width_, length_},
                                     .anchor = anchor,
                                     .threat = threat,
                                     .purpose = purpose,
                                     .lane = lane,
                                     .caution = profile.caution,
                                     .reach = std::max(35.0, fire.reach),
                                     .friends = &director_.side(member.team).positions,
                                     .former = former_position_});
  const bool stays = spot && flat_distance(spot->point, here) <= arrival();
  if (spot && (action == ORDER || action == CLOSE || !stays)) {
    movement_goal = spot->point;
  } else if (action == ORDER) {
    using enum Tactics::Role;
    const bool holds = order && (order->role == CAPTURE || order->role == DEFEND);
    movement_goal = ground_.beside(holds ? objective_ : anchor);  // that may lie inside a house
  } else {
    movement_goal = here;
    if (action != CLOSE) {  // nowhere to go: something else, then
      constexpr double PAUSE = 4;
      hopeless_until_[action] = now_ + PAUSE;
      next_decision_ = now_;
    }
  }
  recheck_position_ = now_ + rng_.real(2.0, 3.4);
  if (action == SHIFT && distance(here, movement_goal) > 7) engagement_since_ = now_;
}

}  // namespace tess
