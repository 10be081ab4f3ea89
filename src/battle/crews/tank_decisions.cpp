// What to do next: every possible action gets a score, and the highest wins (utility AI).

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "battle/crews/repairs.hpp"
#include "battle/crews/tank_ai.hpp"
#include "engine/core/text.hpp"
#include "world/objective.hpp"

namespace tess {

namespace {

// What speaks for an action and against it. Most of these hold or don't; some count.
enum Circumstance {
  ALWAYS,
  URGENT,        // its side needs it at the objective
  LEADS,         // it is the one who takes the objective, whatever happens
  AWAITED,       // there, for one of these reasons, and it isn't there yet
  MEETS,         // on its way an enemy who is near or fires at it, and its gun is loaded
  DEFENDS,       // that is its part
  HOLDS_POINT,   // and it stands there
  STAYS,         // on the objective, since it has led the way
  HULL_GUN,      // only the hull aims it: to drive off sideways shows the enemy its side, and no gun
  HULL_BEARS,    // and has or will have a shot that way
  SHOT_QUALITY,  // 0 … 1
  NO_SHOT,       // at the enemy in sight, however it turns
  ONLY_TURN,     // its hull, and it has a shot
  CLOSE_SHOT,
  RELOADS,
  JUST_FIRED,  // and reloads
  SETTLED,     // it has fought from one place for long
  MISSES,      // how many in a row
  BOUNCES,
  UNDER_FIRE,
  HIDDEN_NEAR,    // it has no shot, though the enemy is within reach
  BEYOND_REACH,   // so far that to change places doesn't help
  SEEN_LATELY,    // by itself
  REPORTED_ONLY,  // by its side
  OUT_OF_ARC,     // the enemy is, of its gun
  CANT_FIRE,      // now
  TOUCHING,       // nearly
  BURNS,
  UNARMED,
  SAFE,
  CRIPPLED_IN_DANGER,
  LEFT_ALONE,  // likewise, but it has no shot, and nobody hits it or it has waited for one in vain
  IN_DANGER,   // and can drive
  CRIPPLED,
  DRIVES,
  CIRCUMSTANCES
};

struct Weight {
  TankAI::Action action;
  Circumstance when;
  double points = 0;
  double more = 0;                        // for a crew that is all …
  double Temperament::*nature = nullptr;  // … this by nature, and less for others
};

// The action with the most points wins. When one is possible at all says `assess`.
constexpr Weight WEIGHTS[]{
    {TankAI::ORDER, ALWAYS, 48},
    {TankAI::ORDER, URGENT, 14},
    {TankAI::ORDER, LEADS, 14},
    {TankAI::ORDER, DEFENDS, 0, 8, &Temperament::guard},
    {TankAI::ORDER, HOLDS_POINT, 0, 12, &Temperament::guard},

    {TankAI::ENGAGE, ALWAYS, 30},
    {TankAI::ENGAGE, SHOT_QUALITY, 40},
    {TankAI::ENGAGE, ALWAYS, 0, 13, &Temperament::attack},
    {TankAI::ENGAGE, ONLY_TURN, 22},
    {TankAI::ENGAGE, NO_SHOT, -35},
    {TankAI::ENGAGE, RELOADS, -14, -8, &Temperament::roam},
    {TankAI::ENGAGE, CLOSE_SHOT, 18},
    {TankAI::ENGAGE, HULL_BEARS, 26},
    {TankAI::ENGAGE, MEETS, 17},

    {TankAI::SHIFT, ALWAYS, 43, 12, &Temperament::roam},
    {TankAI::SHIFT, HIDDEN_NEAR, 9},
    {TankAI::SHIFT, SETTLED, 10, 8, &Temperament::roam},
    {TankAI::SHIFT, JUST_FIRED, 10},
    {TankAI::SHIFT, MISSES, 7},
    {TankAI::SHIFT, BOUNCES, 3.5},
    {TankAI::SHIFT, UNDER_FIRE, 0, 7, &Temperament::caution},
    {TankAI::SHIFT, AWAITED, -17},
    {TankAI::SHIFT, BEYOND_REACH, -18},
    {TankAI::SHIFT, HOLDS_POINT, 0, -11, &Temperament::guard},
    {TankAI::SHIFT, STAYS, -30},
    {TankAI::SHIFT, HULL_GUN, -12},

    {TankAI::SEARCH, ALWAYS, 49, 12, &Temperament::roam},
    {TankAI::SEARCH, SEEN_LATELY, 7},
    {TankAI::SEARCH, REPORTED_ONLY, 0, 5, &Temperament::support},
    {TankAI::SEARCH, AWAITED, -20},
    {TankAI::SEARCH, STAYS, -40},
    {TankAI::SEARCH, HULL_GUN, -12},
    {TankAI::SEARCH, HOLDS_POINT, 0, -24, &Temperament::guard},

    {TankAI::CLOSE, ALWAYS, 54, 13, &Temperament::caution},
    {TankAI::CLOSE, OUT_OF_ARC, 22},
    {TankAI::CLOSE, CANT_FIRE, 21},
    {TankAI::CLOSE, TOUCHING, 14},
    {TankAI::CLOSE, SETTLED, 9},
    {TankAI::CLOSE, STAYS, -20},

    {TankAI::RETREAT, ALWAYS, 77, 18, &Temperament::caution},
    {TankAI::RETREAT, BURNS, 18},
    {TankAI::RETREAT, UNARMED, 12},

    {TankAI::REPAIR, SAFE, 97},
    {TankAI::REPAIR, CRIPPLED_IN_DANGER, 65},
    {TankAI::REPAIR, LEFT_ALONE, 25},
    {TankAI::REPAIR, IN_DANGER, 26},

    {TankAI::EXTINGUISH, ALWAYS, 150},

    {TankAI::HOLD, CRIPPLED, 72},
    {TankAI::HOLD, DRIVES, 14},
};
constexpr double BONUS = 2, FRESH_BONUS = 6.5;  // points for what it does already, and has just begun
constexpr double FRESH = 1.2;                   // s

// What counts as damaged: less than such a share of what a whole vehicle has
constexpr double MOBILE = 0.075;  // of drive, steering and gear: it can't drive at all
constexpr double DRIVER = 0.05;   // of the driver's skill, likewise
constexpr double CRITICAL_DRIVE = 0.41, CRITICAL_STEERING = 0.36;  // it withdraws
constexpr double CRITICAL_GEAR = 0.38, CRITICAL_ENGINE = 0.32;     // likewise
constexpr double WORN_DRIVE = 0.61, WORN_ENGINE = 0.64;            // it repairs them when it is safe
constexpr double PATIENCE = 40;                                    // s of work, after which it goes on worn
constexpr double CREW_LOSS = 0.46;  // share of the crew whose loss makes it withdraw
constexpr double LOW_AMMO = 0.12;   // of its ammunition, but 2 … 10 rounds: under fire it withdraws

// How far the enemy is, in m, or in other lengths if those are more
constexpr double CLOSE_GAP = 26, CLOSE_LENGTHS = 3.6;    // close, in lengths of the vehicle
constexpr double TOUCHING_LENGTHS = 1.65;                // nearly touching
constexpr double WITHIN_GAP = 80, WITHIN_REACHES = 1.2;  // near enough to look for a shot; reaches of its gun
constexpr double BEYOND_GAP = 118, BEYOND_REACHES = 1.29;  // too far for that
constexpr double MEETING_GAP = 110;                        // so near that it stops for a shot
constexpr double POINT_BORDER = 2;                         // m inside the objective that count as on it
constexpr double POINT_RADIUS = 21;                        // m of an objective without an order

// How long, in s
constexpr double MEMORY = 3.6;                   // it knows where an enemy was
constexpr double PATIENT = 7.5, RESTLESS = 3.9;  // it fights from one place; crews that roam go sooner
constexpr double RELOAD = 0.95;                  // left until its gun is loaded, at least: it reloads
constexpr double REPORTED = 2, WATCHED = 150;    // since its side saw an enemy, at most so many m away
constexpr double HARASSED = 11;                  // since a hit: who can't drive away waits with his gun
constexpr double HUNTED = 20;        // since a hit: others hide from where it came before they repair
constexpr double STALEMATE = 12;     // without a shot from either side, though it knows where an enemy is
constexpr double AIMS_IN_VAIN = 20;  // without a shot, at an enemy in sight: then it does something else
constexpr double GIVES_UP_AIM = 10;  // for so long
constexpr double JUST = 1.4;         // since its last shot
constexpr double OPENING = 5.5;      // it only leaves its start
constexpr double LONG_OPENING = 10.5, START_AREA = 22;  // or so long, while it is no farther away (m)
constexpr double LONGEST_TRIP = 12;        // it goes on to where it is going; limping ones longer
constexpr double LEAST_STRENGTH = 0.4;     // share of its power that this reckons with
constexpr int MOST_RETREATS = 3;           // of one vehicle: then it fights as it is
constexpr double RETREAT_SECONDS = 20;     // a retreat lasts
constexpr double LOOK_ROUND = 0.9;         // it stays where it has searched and nobody was
constexpr double GOAL_STANDS[]{2.0, 3.4};  // at least, until it looks for another place
constexpr double SETTLED_SECONDS = 15;     // it makes do with where it stands on the objective
constexpr double HOPELESS = 4;             // it doesn't try again what it found no place for

// Where it goes, in m
constexpr double SHIFT_ASIDE[]{13, 24};              // to change places; the more it roams, the farther
constexpr double SHIFT_AWAY = 6, SHIFT_NEARER = 15;  // from the enemy, or to him if he is far
constexpr double BACK_ASIDE = 7, BACK_AWAY = 16;     // for who must keep his front to him
constexpr double NEARER_REACH = 0.88;                // share of its gun's reach that is far
constexpr double ROUNDABOUT = 1.25;                  // times the shortest way, to come from aside
constexpr double DISTANT = 70;                       // an enemy from whom it needn't draw back
constexpr double CLOSE_AWAY = 8, CLOSE_AWAY_LENGTHS = 1.65;  // from an enemy close by
constexpr double RETREAT_AWAY = 35, CRITICAL_AWAY = 27;      // the second when it hardly drives
constexpr double RETREAT_ASIDE = 10;
constexpr double SEARCH_SHORT = 14, SEARCH_ASIDE = 8;  // of where the enemy was
constexpr double SEARCH_WAY[]{6, 41};                  // at least and at most
constexpr double SHIFTED = 7;                          // from where it was: another place
constexpr double LEAST_REACH = 35;                     // of its gun, to choose a place

// Which report of its side it follows: not older, nearer or farther than that (s, m), and of these …
constexpr double REPORT_AGE = 3.8, REPORT_NEAREST = 12, REPORT_FARTHEST = 92;
// … the one that costs the fewest points for each m, each s and each m from the objective
constexpr double REPORT_GAP = 0.34, REPORT_SECOND = 8, REPORT_OBJECTIVE = 0.14;

bool moves(TankAI::Action what) {
  using enum TankAI::Action;
  return what == ORDER || what == SHIFT || what == SEARCH || what == CLOSE || what == RETREAT;
}

}  // namespace

struct TankAI::Situation {
  std::array<double, CIRCUMSTANCES> degree{};  // 0: it isn't so
  std::array<bool, ACTIONS> possible{};
  bool has_target = false, threatened = false, disabled = false;
};

TankAI::Status TankAI::read() const {
  Status now{Drivetrain::of(tank)};
  const Condition& condition = tank.condition;
  now.view = tank.optics.driver_sees() && condition.rates[std::size_t(Duty::DRIVER)] > DRIVER;
  now.mobile = now.view && tank.plant.can_start() && now.mobility() > MOBILE;
  now.pivots =
      tank.tracks && now.view && tank.plant.can_start() && std::min(now.steer, now.transmission) > MOBILE;
  const double engine = tank.plant.condition;
  now.critical = now.drive < CRITICAL_DRIVE || now.steer < CRITICAL_STEERING ||
                 now.transmission < CRITICAL_GEAR || engine < CRITICAL_ENGINE;
  now.armed = fire.weapon != AiFireControl::NONE && !fire.harmless;
  now.gunless = !now.armed || fire.misses_gun(tank);
  now.burning = !tank.damage.fires.empty();
  const bool worn = engine < WORN_ENGINE || now.drive < WORN_DRIVE;
  now.broken =
      Repairs::next(tank, {.moves = now.mobile,
                           .drives = now.mobile && !now.critical && (!worn || worked_for_ > PATIENCE),
                           .sees = now.view,
                           .armed = now.armed,
                           .rounds = !AiFireControl::spent(tank)});
  now.crew_loss = 1 - tank.damage.effective_crew() / std::max(1.0, double(condition.crew.size()));
  const double reserve = clamp(std::round(LOW_AMMO * tank.report.ammo), 2, 10);
  now.low_supply = tank.gunnery.ammo < reserve;
  return now;
}

bool TankAI::opening() const {
  const double age = now_ - entry_time_;
  return age < OPENING || (age < LONG_OPENING && distance(tank.world_position(), spawn_at_) < START_AREA);
}

// Whoever hit a vehicle that can't drive away does so again when his gun is loaded. It waits for him,
// unless it sees him and can't aim at him, or has waited in vain.
bool TankAI::harassed() const {
  if (!status || status->mobile || !status->armed || now_ - hit_at_ >= HARASSED) return false;
  if (!status->pivots && fire.needs_hull(tank, hit_from_ - tank.world_position())) return false;
  return now_ - hope_at_ <= IN_VAIN && (!visible() || can_aim());
}

// A turret without power turns a degree in a second. Where the hull doesn't turn either, that is no shot.
bool TankAI::can_aim() const {
  const bool turns = !status || status->mobile || status->pivots;
  return fire.flight > 0 && (turns || !fire.bears_late) && !fire.balked(now_);
}

bool TankAI::has_shot() const {
  return can_aim() && fire.blocked.empty() && !fire.futile;
}

bool TankAI::hunted() const {
  return status && status->mobile && now_ - hit_at_ < HUNTED && !positions_.sheltered(map_, tank, hit_from_);
}

bool TankAI::reloads() const {
  const WeaponState* gun = tank.gunnery.state(fire.weapon);
  return gun && gun->cooldown > RELOAD;
}

// Whether it does better to go where it is going: to turn round takes a heavy vehicle ten seconds, and
// an enemy who comes and goes behind a wall would make it turn to and fro.
bool TankAI::under_way() const {
  return (now_ - action_since_) * clamp(driver.strength(), LEAST_STRENGTH, 1) < LONGEST_TRIP &&
         known(movement_goal) && !arrived();
}

bool TankAI::on_objective() const {
  const double radius = order ? order->objective_radius : POINT_RADIUS;
  return flat_distance(tank.world_position(), objective_) < radius - POINT_BORDER;
}

// Wrecks or friends may fill the objective. Who is to hold it, stands on it and is stuck makes do with that:
// else he would go round the whole place again and again.
bool TankAI::makes_do() {
  const bool holds = order && (order->role == Tactics::Role::CAPTURE || order->role == Tactics::Role::DEFEND);
  if (action != ORDER || !holds || !on_objective()) return false;
  if (!arrived()) {
    movement_goal = tank.world_position();
    recheck_position_ = now_ + SETTLED_SECONDS;
  }
  return true;
}

TankAI::Situation TankAI::assess() const {
  Situation now;
  const Status& own = *status;
  const Contact* target = visible();
  const bool has_target = target && target->samples > 1;  // a glimpse changes no plan
  const double gap = has_target ? contact->distance : INF;
  const bool close = gap < std::max(CLOSE_GAP, CLOSE_LENGTHS * driver.span.y);
  const bool pressed = now_ < pressure_until_, can_drive = own.mobile;
  const bool watched = watcher() || hunted();
  now.threatened =
      target || pressed || harassed() || watched || ((action == SHIFT || action == RETREAT) && under_way());
  now.has_target = has_target;
  now.disabled = !can_drive;
  // Who can't shoot mends his gun where he stands as soon as nobody hits him: he is of no other use.
  const bool mends = own.gunless && own.broken && now_ - pressure_until_ > HARASSED;
  const bool safe = mends || (!watched && !harassed() &&
                              (!now.threatened || positions_.sheltered(map_, tank, threat_point())));

  // Two who have reached their posts and only glimpse each other would wait there for ever, and who has no
  // shot from there would let himself be hit for as long.
  const bool shot = has_shot();
  const bool waits = arrived() && contact && now_ - contact->time <= MEMORY &&
                     now_ - std::max(last_shot_, action_since_) > STALEMATE &&
                     (!shot || now_ - hit_at_ > STALEMATE);
  // And who pierces nothing from there goes round his enemy.
  const bool stays = !waits && !(target && own.armed && fire.futile);
  const bool urgent = order && order->urgent && stays, leads = order && order->leads && stays;
  const bool defends = order && order->role == Tactics::Role::DEFEND && stays;
  const bool on_point = on_objective();
  const bool answers = shot && target && fire.worth_firing(*target, 0);
  const bool turns = fire.can_line_up && driver.can_turn(), loads = fire.weapon > 0 && reloads();
  const bool unsearched = contact && now_ - contact->time <= MEMORY &&
                          (contact->combat_id != searched_target_ || contact->time > searched_time_);
  const bool settled =
      engagement_since_ >= 0 && now_ - engagement_since_ > lerp(PATIENT, RESTLESS, profile.roam);

  std::array<double, CIRCUMSTANCES>& degree = now.degree;
  degree[ALWAYS] = 1;
  degree[URGENT] = urgent;
  degree[LEADS] = leads;
  degree[AWAITED] = (urgent || leads) && !on_point;
  degree[STAYS] = leads && on_point;
  degree[MEETS] = (urgent || leads) && shot && !loads && (pressed || gap < MEETING_GAP);
  degree[HULL_GUN] = Tactics::lies_in_wait(tank);
  degree[HULL_BEARS] = degree[HULL_GUN] > 0 && (shot || turns);
  degree[DEFENDS] = defends;
  degree[HOLDS_POINT] = defends && on_point;
  degree[SHOT_QUALITY] = fire.quality;
  degree[NO_SHOT] = !shot && !turns;
  degree[ONLY_TURN] = !shot && turns;
  degree[CLOSE_SHOT] = close && shot;
  degree[RELOADS] = loads;
  degree[JUST_FIRED] = loads && (now_ - last_shot_ < JUST || action == SHIFT);  // until the gun is loaded
  degree[SETTLED] = settled;
  degree[MISSES] = fire.failures;
  degree[BOUNCES] = std::min(2, fire.deflections);
  degree[UNDER_FIRE] = pressed;
  degree[HIDDEN_NEAR] = !shot && gap < std::max(WITHIN_GAP, WITHIN_REACHES * fire.reach);
  degree[BEYOND_REACH] = gap > std::max(BEYOND_GAP, BEYOND_REACHES * fire.reach);
  degree[SEEN_LATELY] = unsearched;
  degree[REPORTED_ONLY] = !unsearched;
  degree[OUT_OF_ARC] = fire.heading_problem || fire.pitch_problem;
  degree[CANT_FIRE] = loads || !shot;
  degree[TOUCHING] = gap < TOUCHING_LENGTHS * driver.span.y;
  degree[BURNS] = own.burning;
  degree[UNARMED] = !own.armed;
  degree[SAFE] = safe;
  degree[CRIPPLED_IN_DANGER] = !safe && !can_drive;
  degree[LEFT_ALONE] =
      !safe && !can_drive && (!pressed || now_ - hope_at_ > IN_VAIN) && !harassed() && !answers;
  degree[IN_DANGER] = !safe && can_drive;
  degree[CRIPPLED] = !can_drive;
  degree[DRIVES] = can_drive;

  const bool weak = own.critical || !own.armed || own.crew_loss > CREW_LOSS || own.burning;
  std::array<bool, ACTIONS>& possible = now.possible;
  possible[ORDER] = can_drive;
  possible[ENGAGE] = can_drive && own.armed && has_target;
  possible[SHIFT] = can_drive && own.armed && has_target && !close && (!opening() || pressed);
  possible[SEARCH] = can_drive && !has_target && !opening() && (unsearched || team_report());
  // To withdraw again and again from what can't be mended helps nobody, nor does it to look for a better
  // place without a round: such a crew goes for the objective, at once if no fresh vehicle waits for it.
  const bool spent = AiFireControl::spent(tank), recovers = !spent && (own.broken || own.burning);
  const int worthwhile = recovers ? MOST_RETREATS : spent && member.remaining() <= 1 ? 0 : 1;
  possible[CLOSE] = can_drive && close && (own.armed || !spent);
  const bool gains = action == RETREAT || retreats_ < worthwhile;
  possible[RETREAT] = can_drive && now.threatened && gains && (weak || (pressed && own.low_supply));
  possible[REPAIR] = own.broken.has_value();
  possible[EXTINGUISH] = own.burning && tank.work.extinguishers(tank) > 0;
  possible[HOLD] = true;
  return now;
}

void TankAI::score(const Situation& now) {
  decisions.fill(0);
  for (const Weight& weight : WEIGHTS) {
    const double degree = now.degree[weight.when];
    if (degree == 0) continue;
    const double more = weight.nature ? weight.more * profile.*weight.nature : 0;
    decisions[weight.action] += degree * (weight.points + more);
  }
  for (std::size_t next = 0; next < ACTIONS; ++next)
    if (!now.possible[next] || now_ < hopeless_until_[next]) decisions[next] = -INF;
}

void TankAI::decide() {
  status = read();
  driver.health = *status;
  if (action == ENGAGE && now_ - std::max(last_shot_, action_since_) > AIMS_IN_VAIN)
    hopeless_until_[ENGAGE] = now_ + GIVES_UP_AIM;
  const Situation now = assess();
  score(now);
  std::array<double, ACTIONS> stay = decisions;
  stay[action] += now_ - action_since_ < FRESH ? FRESH_BONUS : BONUS;
  const auto best = Action(std::ranges::max_element(stay) - stay.begin());
  const bool rests =
      action == RETREAT && now_ - action_since_ < RETREAT_SECONDS && now_ >= hopeless_until_[RETREAT];
  const bool urgent = best == RETREAT || (best == CLOSE && action != SHIFT);
  const bool goes_on = !now.disabled && !urgent && moves(action) && moves(best) && (under_way() || rests);
  take(goes_on ? action : best, now.has_target);
  action_reason = reason_text();

  if (!moves(action)) return;
  const bool planned = known(movement_goal);
  const bool there = planned && now_ >= recheck_position_ && arrived();
  if (planned && (!there || (action == RETREAT && !now.threatened))) return;
  const bool searched = searched_target_ == search_target_ && searched_time_ == search_time_;
  if (there && action == SEARCH && !searched) {  // nobody there
    searched_target_ = search_target_;
    searched_time_ = search_time_;
    recheck_position_ = now_ + LOOK_ROUND;
    return;
  }
  plan_position();
}

void TankAI::take(Action next, bool has_target) {
  if (next != action) {
    if (action == SHIFT || action == CLOSE) former_position_ = tank.world_position();
    retreats_ += action == RETREAT;
    const auto onward = [](Action what) { return what == ORDER || what == SEARCH; };
    if (!onward(action) || !onward(next)) driver.route.clear();  // else they don't stop to think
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
      return order && order->urgent ? Text::format("%s 点需要支援，优先保持推进", OBJECTIVE_NAME)
                                    : "按队伍分工移动到可用位置";
    case ENGAGE:
      return fire.can_line_up ? "目标在火炮有效范围，转动车体以进入射界" : "发现可直射目标，准备完成这次瞄准";
    case SHIFT: {
      if (fire.failures >= 2) return "连续未确认命中，改变交战位置";
      if (!fire.blocked.empty()) return std::string(fire.blocked) + "，改从其他位置观察";
      return reloads() ? "装填间隙调整位置" : "当前停留过久或射击机会不足";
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
    if (age > REPORT_AGE || gap > REPORT_FARTHEST || gap < REPORT_NEAREST ||
        (observer != side.observers.end() && observer->second == member.number) ||
        (report.combat_id == searched_target_ && report.time <= searched_time_))
      continue;
    const double value =
        -REPORT_GAP * gap - REPORT_SECOND * age - REPORT_OBJECTIVE * distance(objective_, report.center);
    if (value <= most) continue;
    most = value;
    best = &report;
  }
  return best;
}

Vec3 TankAI::threat_point() const {
  if (contact && now_ - contact->time <= MEMORY) return contact->point;
  if (now_ < pressure_until_ || hunted()) return hit_from_;
  const Contact* enemy = watcher();
  return enemy ? enemy->point : NOWHERE;
}

// An enemy whom its side has just seen, and who can see it.
const Contact* TankAI::watcher() const {
  for (const auto& [number, report] : director_.side(member.team).contacts)
    if (now_ - report.time <= REPORTED && distance(report.center, tank.world_position()) < WATCHED &&
        !positions_.sheltered(map_, tank, report.point))
      return &report;
  return nullptr;
}

// Else it would drive there and back again.
bool TankAI::on_the_way(const Vec3& waypoint) const {
  const auto length = [&](const Vec3& from, const Vec3& to) {
    std::vector<Vec3> way = map_.road_route(from, to, {.width = driver.span.x});
    way.push_back(to);
    return way_length(from, way);
  };
  const Vec3 here = tank.world_position();
  return length(here, waypoint) + length(waypoint, order->at) < ROUNDABOUT * length(here, order->at);
}

void TankAI::plan_position() {
  const Vec3 here = tank.world_position(), threat = threat_point();
  const bool threatened = known(threat);
  const Vec3 rear = level(tank.world().basis[2]);
  Vec3 away = threatened ? level(here - threat) : rear;
  if (length(away) < 0.3) away = rear;

  using Purpose = Positions::Purpose;
  Purpose purpose = Purpose::ORDER;
  Vec3 anchor = order ? order->at : objective_;
  // From a distant enemy it doesn't draw back: each change of place brings it nearer to its post.
  const Vec3 onward = level(anchor - here);
  const bool gains = action == SHIFT && threatened && distance(here, threat) > DISTANT &&
                     flat_distance(here, anchor) > SHIFT_ASIDE[1];
  const double lane = gains ? (dot(cross(UP, away), onward) < 0 ? -1 : 1) : member.spawn % 2 == 0 ? -1 : 1;
  const Vec3 lateral = cross(UP, away) * lane;
  if (action == ORDER) {
    if (order && known(order->waypoint) && order->waypoint != waypoint_used_) {
      if (on_the_way(order->waypoint))
        anchor = order->waypoint;
      else
        waypoint_used_ = order->waypoint;
    }
  } else if (action == SHIFT || action == CLOSE) {
    purpose = Purpose::ENGAGEMENT;
    const bool far = threatened && distance(here, threat) > NEARER_REACH * fire.reach;
    const double advance = action == CLOSE      ? std::max(CLOSE_AWAY, CLOSE_AWAY_LENGTHS * driver.span.y)
                           : far || fire.futile ? -SHIFT_NEARER
                                                : SHIFT_AWAY;
    anchor = here + lateral * lerp(SHIFT_ASIDE[0], SHIFT_ASIDE[1], profile.roam) +
             (gains ? onward * SHIFT_NEARER : away * advance);
    if (action == SHIFT && advance > 0 && !gains && Tactics::lies_in_wait(tank))
      anchor = here + lateral * BACK_ASIDE + away * BACK_AWAY;
  } else if (action == RETREAT) {
    purpose = Purpose::WITHDRAWAL;
    anchor = here + away * (status->critical ? CRITICAL_AWAY : RETREAT_AWAY) + lateral * RETREAT_ASIDE;
  } else {
    purpose = Purpose::SEARCH;
    const Contact* memory = contact && now_ - contact->time <= MEMORY ? &*contact : team_report();
    if (memory) {
      search_target_ = memory->combat_id;
      search_time_ = memory->time;
      const double way = clamp(distance(here, memory->center) - SEARCH_SHORT, SEARCH_WAY[0], SEARCH_WAY[1]);
      anchor = here + level(memory->center - here) * way + lateral * SEARCH_ASIDE;
    }
  }
  std::optional<Positions::Spot> spot = positions_.pick(map_, ground_, tank,
                                                        {.span = driver.span,
                                                         .anchor = anchor,
                                                         .threat = threat,
                                                         .purpose = purpose,
                                                         .lane = lane,
                                                         .caution = profile.caution,
                                                         .reach = std::max(LEAST_REACH, fire.reach),
                                                         .friends = &director_.side(member.team).positions,
                                                         .former = former_position_});
  const bool holds = order && (order->role == Tactics::Role::CAPTURE || order->role == Tactics::Role::DEFEND);
  if (spot && action == ORDER && holds &&
      flat_distance(spot->point, objective_) > order->objective_radius - POINT_BORDER)
    spot.reset();  // beside the objective it is of no use
  const bool stays = spot && flat_distance(spot->point, here) <= driver.arrival();
  if (spot && (action == ORDER || action == CLOSE || !stays)) {
    movement_goal = spot->point;
  } else if (action == ORDER) {
    movement_goal = ground_.beside(holds ? objective_ : anchor);  // that may lie inside a house
  } else {
    movement_goal = here;
    const bool shot = has_shot();
    const bool backs = driver.can_back() && (fire.heading_problem || fire.pitch_problem || reloads());
    const bool stays_close = action == CLOSE && (shot || backs);
    if (!stays_close) {  // nowhere to go: something else, then
      hopeless_until_[action] = now_ + HOPELESS;
      next_decision_ = now_;
    }
  }
  recheck_position_ = now_ + rng_.real(GOAL_STANDS[0], GOAL_STANDS[1]);
  if (action == SHIFT && distance(here, movement_goal) > SHIFTED) engagement_since_ = now_;
}

}  // namespace tess
