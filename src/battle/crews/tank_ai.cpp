#include "battle/crews/tank_ai.hpp"

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"

namespace tess {

namespace {

// What a crew can do, by its temperament and by chance
constexpr double REACTION_VARIES[]{0.88, 1.13};                // times
constexpr double SKILL_VARIES = 0.07, SKILL[]{0.4, 0.85};      // more or less; at least and at most
constexpr double HARDER_REACTION = 0.24, HARDER_SKILL = 0.13;  // better for each step of difficulty
constexpr double HARDER_SKILLS[]{0.28, 0.97};                  // at least and at most

// How often, in s: each time another while, so that not all of them work in one step
constexpr double LOOKS[]{0.22, 0.32}, DECIDES[]{0.27, 0.39};
// How soon it decides anew, in s, after …
constexpr double NEW_ORDER = 0.05, NEW_ORDER_LANE = 0.025;  // an order; those in outer lanes later
constexpr double NEW_TARGET = 0.08, LOST_TARGET = 0.09, HIT = 0.07, BLOCKED_SHOT = 0.1;

// Whom to fight: the enemy with the most points
constexpr double FOR_METRE = -0.27;                          // to him
constexpr double FOR_AHEAD = 16;                             // when the hull points to him
constexpr double FOR_DANGER = 54, FOR_DANGER_FEARED = 16;    // when he is near; more by caution
constexpr double DANGER[]{16, 56};                           // m: full danger, and none
constexpr double FOR_CLARITY = 11;                           // in the middle of the view
constexpr double FOR_WIDTH = 2.7, FOR_WIDTH_MOST = 10;       // for each metre
constexpr double FOR_DANGER_UNARMED = 0.25;                  // times the danger, for who has no weapon
constexpr double FOR_BEYOND = -0.16, FOR_BEYOND_MOST = -23;  // for each metre beyond the reach of its gun
constexpr double FOR_SAME = 13;                              // that it fights already
constexpr double FOR_AIMING_AT_FRIEND = 14;                  // by support
constexpr double FOR_FRIEND_UNDER_FIRE = 9;                  // and that one is hit
constexpr double AIMS_WITHIN = 75, AIMS_ANGLE = 0.8;  // m; cosine between his front and the way to a friend
constexpr double FOR_OTHERS = -14, FOR_OTHERS_SUPPORT = -10;  // for each friend who fights him, by support
constexpr double DANGEROUS = 0.55;  // of the danger, from which on that doesn't count
// Who aims with his hull stays with one enemy: others come into view and leave it as he turns.
constexpr double PERSISTENCE = 2.5;  // s

// When it fires
constexpr double COMMITTED = 0.42;   // quality of the shot from which on friends may leave him to it
constexpr double PASSING_SHOT = 32;  // m: so near it fires on its way, too

// Shots, in s
constexpr double WATCHES = 0.65;         // between two that it watches
constexpr double GRACE = 0.8;            // after its flight a round that hasn't struck is a miss
constexpr double PRESSURE = 4.2;         // it feels under fire after a hit
constexpr double SHOOTER_GAP = 52;       // m to who fired, as it guesses
constexpr double PRESSURE_AGAIN = 0.35;  // until the next one counts

constexpr double GIVES_UP = 20;  // s without a round for its guns: then it changes to a fresh vehicle

}  // namespace

constexpr PerKind<TankAI::Action, std::string_view> TankAI::ACTION_NAMES(
    {"执行小队任务", "稳住车身瞄准", "改变射击位置", "搜索最后目击区域", "近距离调整", "撤向安全位置",
     "停稳维修", "停稳灭火", "原地观察"});

TankAI::TankAI(const Setup& setup)
    : tank(setup.tank),
      member(setup.member),
      profile(Tactics::PROFILES[setup.member.profile]),
      driver({.tank = tank,
              .map = setup.map,
              .ground = setup.ground,
              .chance = rng_,
              .pace = profile.pace,
              .lane = member.spawn,
              .others = [this] { return others(); }}),
      map_(setup.map),
      ground_(setup.ground),
      smoke_(setup.smoke),
      director_(setup.director),
      rng_(setup.seed),
      now_(setup.now) {
  const double harder = member.difficulty - 1;
  profile.reaction *= rng_.real(REACTION_VARIES[0], REACTION_VARIES[1]);
  profile.skill = clamp(profile.skill + rng_.real(-SKILL_VARIES, SKILL_VARIES), SKILL[0], SKILL[1]);
  profile.reaction *= 1 - HARDER_REACTION * harder;
  profile.skill = clamp(profile.skill + HARDER_SKILL * harder, HARDER_SKILLS[0], HARDER_SKILLS[1]);

  // Crews that begin together don't all work in one step.
  next_scan_ = now_ + rng_.real(0.07, 0.32);
  next_decision_ = now_ + rng_.real(0.06, 0.33);
  driver.route.next_plan = now_ + rng_.real(0.04, 0.54);
  driver.next_look = now_ + rng_.real(0, 0.16);
  fire.next_selection = now_ + rng_.real(0, 0.18);
  fire.solve_stagger = (member.number % 6) * 0.009;
  next_smoke_ = now_ + 2;

  spawn_at_ = tank.world_position();
  entry_time_ = supplied_at_ = now_;
  decisions.fill(-INF);
  state("驶离部署区", "等待分配推进路线");
}

void TankAI::state(std::string_view label, std::string_view detail) {
  behaviour = label;
  reason = detail;
}

bool TankAI::gives_up() const {
  return now_ - supplied_at_ > GIVES_UP;
}

// ---- One step

void TankAI::tick(double seconds, double now, const Members& opponents, const Vec3& objective) {
  now_ = now;
  objective_ = objective;
  if (tank.wrecked() || tank.battle_hold) return;
  if (member.remaining() == 1 || !AiFireControl::spent(tank)) supplied_at_ = now;
  if (can_aim() || now - hit_at_ > IN_VAIN) hope_at_ = now;
  if (tank.work.mode != BattleWork::NONE) {
    worked_at_ = now;
    worked_for_ += seconds;
  }
  if (tank.work.mode != BattleWork::NONE && !breaks_off(opponents)) {
    fire.allowed = false;
    fire.reason = "乘员正在作业";
    driver.brake();
    tank.aim_target.reset();
    return state(tank.work.mode == BattleWork::EXTINGUISH ? "灭火" : "战斗维修", tank.work.current.label);
  }
  if (now >= next_scan_) {
    next_scan_ = now + rng_.real(LOOKS[0], LOOKS[1]);
    if (!visible()) turn_observer();
    choose_target(opponents);
  }
  const Tactics::Assignment* assigned = director_.assignment(member.number);
  const bool changed = bool(assigned) != order.has_value() ||
                       (assigned && (assigned->role != order->role || assigned->at != order->at));
  if (changed) {
    waypoint_used_ = NOWHERE;
    if (action == ORDER) movement_goal = NOWHERE;
    next_decision_ = std::min(next_decision_, now + NEW_ORDER + NEW_ORDER_LANE * member.spawn);
  }
  order = assigned ? std::optional(*assigned) : std::nullopt;
  driver.look(now);

  check_sample();
  const Friends& friends = director_.side(member.team).bodies;
  const AiFireControl::Sight sight{sensor_, smoke_, friends, now, now < pressure_until_};
  tank.aim_target.reset();
  fire.assess(tank, visible(), profile, opening(), sight);
  if (!visible() && contact) fire.reason = "目标已离开实际视野";
  if (now >= next_decision_) {
    next_decision_ = now + rng_.real(DECIDES[0], DECIDES[1]);
    decide();
  }
  if (!status) return;
  if (!tank.plant.ignition_on && (status->mobile || status->pivots)) tank.set_engine(true);
  if (driver.stuck() && status->mobile && action != EXTINGUISH && action != REPAIR && !makes_do()) {
    driver.free_himself();
    state("脱困", tank.road ? "按转弯半径分段前进和倒车" : "后探安全则倒车，否则原地调整朝向");
    fire.reason = "车辆正在脱困";
    return;
  }
  execute(seconds);

  const Contact* target = visible();
  if (!target || fire.weapon == AiFireControl::NONE) return watch();
  if (fire.flight > 0 && fire.quality >= COMMITTED && (action == ENGAGE || action == CLOSE || action == HOLD))
    director_.commit_target(member, target->number, now);
  const bool passes = target->distance < PASSING_SHOT && (action == ORDER || action == SHIFT);
  const bool at_post = action == ORDER && arrived();
  const bool may_fire = action == HOLD
                            ? !fire.harmless
                            : !fire.futile && (action == ENGAGE || action == CLOSE || passes || at_post);
  if (fire.fire_when_ready(tank, *target, profile, react_at_, may_fire, sight)) {
    last_shot_ = now;
    const double sideways = rng_.real(-1, 1);
    fire.lay_anew({sideways, rng_.real(-1, 1)});
  } else if (!fire.blocked.empty()) {
    next_decision_ = std::min(next_decision_, now + BLOCKED_SHOT);
  }
}

// ---- Whom to fight

const Contact* TankAI::visible() const {
  const bool live =
      contact && seen.contains(contact->number) && now_ - contact->time <= Perception::SIGHT_LIFE;
  return live ? &*contact : nullptr;
}

double TankAI::worth(const Contact& enemy) const {
  const double gap = enemy.distance, danger = 1 - smoothstep(DANGER[0], DANGER[1], gap);
  const double risk = (FOR_DANGER + FOR_DANGER_FEARED * profile.caution) * danger;
  const Vec3 way = normalized(enemy.point - tank.world_position());
  double value = FOR_METRE * gap + FOR_AHEAD * std::max(0.0, dot(way, -tank.world().basis[2])) + risk +
                 FOR_CLARITY * enemy.clarity + std::min(FOR_WIDTH_MOST, FOR_WIDTH * enemy.width);
  if (status && !status->armed)
    value += FOR_DANGER_UNARMED * risk;
  else if (fire.reach > 0)
    value += std::max(FOR_BEYOND_MOST, FOR_BEYOND * std::max(0.0, gap - fire.reach));
  if (contact && contact->combat_id == enemy.combat_id) value += FOR_SAME;
  const Tactics::Side& side = director_.side(member.team);
  for (const auto& [number, mate] : side.positions) {
    if (number == member.number || distance(mate, enemy.center) > AIMS_WITHIN ||
        dot(normalized(mate - enemy.center), enemy.heading) <= AIMS_ANGLE)
      continue;
    const auto pressure = side.pressured.find(number);
    value += FOR_AIMING_AT_FRIEND * profile.support;
    if (pressure != side.pressured.end() && pressure->second > now_) value += FOR_FRIEND_UNDER_FIRE;
  }
  if (danger < DANGEROUS)
    value += (FOR_OTHERS + FOR_OTHERS_SUPPORT * profile.support) *
             director_.other_engagements(member, enemy.number, now_);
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
  if (contact && best->combat_id != contact->combat_id && turned_to_target() &&
      now_ - contact->time < PERSISTENCE)
    return;
  if (!contact || best->combat_id != contact->combat_id || best->first_seen != contact->first_seen) {
    react_at_ = now_ + profile.reaction * rng_.real(0.8, 1.18);
    engagement_since_ = -1;
    const double sideways = rng_.real(-1, 1);
    fire.begin_target({sideways, rng_.real(-0.8, 0.8)});
    last_engagement.clear();
    next_decision_ = std::min(next_decision_, now_ + NEW_TARGET);
  }
  contact = *best;
}

// ---- What became of its shots

void TankAI::note_launch(int serial, double now) {
  now_ = now;
  if (now < next_sample_ || fire.flight <= 0 || !visible()) return;
  next_sample_ = now + std::max(WATCHES, fire.flight + 0.1);  // slow rounds are watched to their end, too
  sample_ = {serial, contact->combat_id, now + fire.flight + GRACE};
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
  if (now < pressure_until_ - PRESSURE + PRESSURE_AGAIN) return;
  now_ = now;
  pressure_until_ = now + PRESSURE;
  take_alarm(tank.world_position() - level(direction) * SHOOTER_GAP + UP * 0.4);
  next_decision_ = std::min(next_decision_, now + HIT);
}

// Somebody who means it ill is there.
void TankAI::take_alarm(const Vec3& from) {
  pressure_bearing_ = level(tank.world_position() - from);
  hit_at_ = now_;
  hit_from_ = from;
}

void TankAI::lost_vehicle(int number, int combat_id, double now) {
  seen.erase(number);
  if (!contact || contact->combat_id != combat_id) return;
  contact.reset();
  fire.invalidate();
  sample_.reset();
  next_decision_ = std::min(next_decision_, now + LOST_TARGET);
}

}  // namespace tess
