#include "battle/crews/tank_ai.hpp"

#include <algorithm>
#include <cmath>

#include "ground/surfaces.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

const std::array<std::string_view, TankAI::ACTIONS> TankAI::ACTION_NAMES{
    "执行小队任务", "稳住车身瞄准", "改变射击位置", "搜索最后目击区域", "近距离调整",
    "撤向安全位置", "停稳维修",     "停稳灭火",     "原地观察"};

TankAI::TankAI(const Setup& setup)
    : tank(setup.tank),
      member(setup.member),
      profile(Tactics::PROFILES[std::size_t(setup.member.profile)]),
      map_(setup.map),
      ground_(setup.ground),
      smoke_(setup.smoke),
      director_(setup.director),
      rng_(setup.seed),
      now_(setup.now) {
  const double harder = member.difficulty - 1;
  profile.reaction *= rng_.real(0.88, 1.13);
  profile.skill = clamp(profile.skill + rng_.real(-0.07, 0.07), 0.4, 0.85);
  profile.reaction *= 1 - 0.24 * harder;
  profile.skill = clamp(profile.skill + 0.13 * harder, 0.28, 0.97);

  next_scan_ = now_ + rng_.real(0.07, 0.32);
  next_decision_ = now_ + rng_.real(0.06, 0.33);
  next_plan_ = now_ + rng_.real(0.04, 0.54);
  next_smoke_ = now_ + 2;
  next_probe_ = now_ + rng_.real(0, 0.16);
  fire.next_selection = now_ + rng_.real(0, 0.18);
  fire.solve_stagger = (member.number % 6) * 0.009;

  const Vec2 span = glm::max(RoadLayout::dimensions(tank.design()), tank.report.external_size);
  width_ = span.x;
  length_ = span.y;
  preferred_speed_ = clamp(0.29 * tank.report.estimated_kph * profile.pace, 3, 13);
  ray_.mask = Layers::SUPPORT | Layers::VEHICLE;
  ray_.except = {&tank};
  ray_.back_faces = false;
  spawn_at_ = tank.world_position();
  entry_time_ = now_;
  decisions.fill(-INF);
  state("驶离部署区", "等待分配推进路线");
}

void TankAI::state(std::string_view label, std::string_view detail) {
  behaviour = label;
  reason = detail;
}

bool TankAI::opening() const {
  const double age = now_ - entry_time_;
  return age < 5.5 || (age < 10.5 && distance(tank.world_position(), spawn_at_) < 22);
}

// ---- One step

void TankAI::tick(double seconds, double now, const Members& opponents, const Vec3& objective) {
  now_ = now;
  objective_ = objective;
  if (tank.wrecked() || tank.battle_hold) return;
  if (tank.work.mode != BattleWork::NONE) {
    fire.allowed = false;
    fire.reason = "乘员正在作业";
    brake();
    tank.aim_target.reset();
    return state(tank.work.mode == BattleWork::EXTINGUISH ? "灭火" : "战斗维修", tank.work.current.label);
  }
  if (now >= next_scan_) {
    next_scan_ = now + rng_.real(0.22, 0.32);
    if (!visible()) turn_observer();
    choose_target(opponents);
  }
  const Tactics::Assignment* assigned = director_.assignment(member.number);
  const bool changed = bool(assigned) != order.has_value() ||
                       (assigned && (assigned->role != order->role || assigned->at != order->at));
  if (changed) {
    waypoint_used_ = NOWHERE;
    if (action == ORDER) movement_goal = NOWHERE;
    next_decision_ = std::min(next_decision_, now + 0.05 + 0.025 * member.spawn);
  }
  order = assigned ? std::optional(*assigned) : std::nullopt;
  if (now >= next_probe_) {
    next_probe_ = now + rng_.real(0.13, 0.21);
    probe();
    rear_clear_ = check_rear();
  }

  check_sample();
  const Friends& friends = director_.side(member.team).bodies;
  const AiFireControl::Sight sight{sensor_, smoke_, friends, now, now < pressure_until_};
  tank.aim_target.reset();
  fire.assess(tank, visible(), profile, opening(), sight);
  if (!visible() && contact) fire.reason = "目标已离开实际视野";
  if (now >= next_decision_) {
    next_decision_ = now + rng_.real(0.27, 0.39);
    decide();
  }
  if (!status) return;
  if (!tank.plant.ignition_on && status->mobile) tank.set_engine(true);
  if (now < recovery_until_ && status->mobile && action != EXTINGUISH && action != REPAIR) {
    recover();
    fire.reason = "车辆正在脱困";
    return;
  }
  execute(seconds);

  const Contact* target = visible();
  if (!target || fire.weapon == AiFireControl::NONE) return watch();
  if (fire.flight > 0 && fire.quality >= 0.42 && (action == ENGAGE || action == CLOSE || action == HOLD))
    director_.commit_target(member, target->number, now);
  const bool near = target->distance < 32 && (action == CLOSE || action == ORDER || action == SHIFT);
  const bool may_fire = action == HOLD ? !fire.harmless : !fire.futile && (action == ENGAGE || near);
  if (fire.fire_when_ready(tank, *target, profile, react_at_, may_fire, sight)) {
    last_shot_ = now;
    const double sideways = rng_.real(-1, 1);
    fire.lay_anew({sideways, rng_.real(-1, 1)});
  } else if (!fire.blocked.empty()) {
    next_decision_ = std::min(next_decision_, now + 0.1);
  }
}

// ---- Whom to fight

const Contact* TankAI::visible() const {
  const bool live =
      contact && seen.contains(contact->number) && now_ - contact->time <= Perception::SIGHT_LIFE;
  return live ? &*contact : nullptr;
}

double TankAI::worth(const Contact& enemy) const {
  const double gap = enemy.distance, threat = 1 - smoothstep(16, 56, gap);
  const double risk = (54 + 16 * profile.caution) * threat;
  const Vec3 way = normalized(enemy.point - tank.world_position());
  double value = 110 - 0.27 * gap + 16 * std::max(0.0, dot(way, -tank.world().basis[2])) + risk +
                 11 * enemy.clarity + std::min(10.0, 2.7 * enemy.width);
  if (status && !status->armed) {
    value += 0.25 * risk;
  } else if (fire.reach > 0) {
    value -= std::min(23.0, 0.16 * std::max(0.0, gap - fire.reach));
  }
  if (contact && contact->combat_id == enemy.combat_id) value += 13;
  const Tactics::Side& side = director_.side(member.team);
  for (const auto& [number, mate] : side.positions) {
    if (number == member.number || distance(mate, enemy.center) > 75 ||
        dot(normalized(mate - enemy.center), enemy.heading) <= 0.8)
      continue;
    const auto pressure = side.pressured.find(number);
    value += 14 * profile.support + (pressure != side.pressured.end() && pressure->second > now_ ? 9 : 0);
  }
  if (threat < 0.55)
    value -= (14 + 10 * profile.support) * director_.other_engagements(member, enemy.number, now_);
  return value;
}

void TankAI::choose_target(const Members& opponents) {
  seen = sensor_.contacts(tank, opponents, smoke_, now_, profile.reach, seen);
  director_.share(member.team, seen, member.number);
  const Contact* best = nullptr;
  double most = -INF;
  for (const auto& [number, enemy] : seen) {
    const double value = worth(enemy);
    if (value <= most) continue;
    most = value;
    best = &enemy;
  }
  if (!best) {
    if (contact && now_ - contact->time > Tactics::CONTACT_LIFE) contact.reset();
    return;
  }
  // Who aims with his hull stays with one enemy: others come into view and leave it as he turns.
  constexpr double PERSISTENCE = 2.5;  // s
  if (contact && best->combat_id != contact->combat_id && turned_to_target() &&
      now_ - contact->time < PERSISTENCE)
    return;
  if (!contact || best->combat_id != contact->combat_id || best->first_seen != contact->first_seen) {
    react_at_ = now_ + profile.reaction * rng_.real(0.8, 1.18);
    engagement_since_ = -1;
    const double sideways = rng_.real(-1, 1);
    fire.begin_target({sideways, rng_.real(-0.8, 0.8)});
    last_engagement.clear();
    next_decision_ = std::min(next_decision_, now_ + 0.08);
  }
  contact = *best;
}

// ---- What became of its shots

void TankAI::note_launch(int serial, double now) {
  now_ = now;
  if (now < next_sample_ || fire.flight <= 0 || !visible()) return;
  next_sample_ = now + 0.65;
  sample_ = {serial, contact->combat_id, now + fire.flight + 0.8};
}

void TankAI::check_sample() {
  if (!sample_ || !visible() || contact->combat_id != sample_->target || now_ <= sample_->until) return;
  fire.record_outcome(false, false);
  last_engagement = "未观察到弹着命中";
  sample_.reset();
}

void TankAI::note_impact(int serial, int victim, bool penetrated, double now) {
  now_ = now;
  if (!sample_ || serial != sample_->serial) return;
  const int target = sample_->target;
  sample_.reset();
  if (!visible() || contact->combat_id != target) return;
  const bool hit = victim == target;
  fire.record_outcome(hit, penetrated);
  last_engagement = !hit ? "落点未命中选定目标" : penetrated ? "命中并击穿" : "命中但未击穿";
}

void TankAI::note_pressure(const Vec3& direction, double now) {
  if (now < pressure_until_ - 3.85) return;
  pressure_bearing_ = normalized(Vec3(direction.x, 0, direction.z));
  pressure_until_ = now + 4.2;
  next_decision_ = std::min(next_decision_, now + 0.07);
}

void TankAI::lost_vehicle(int number, int combat_id, double now) {
  seen.erase(number);
  if (!contact || contact->combat_id != combat_id) return;
  contact.reset();
  fire.invalidate();
  sample_.reset();
  next_decision_ = std::min(next_decision_, now + 0.09);
}

}  // namespace tess
