#pragma once

// A computer's crew in one vehicle: looks, decides a few times a second what to do, and has its
// driver and its gunner do it.
//
//   TankAI pilot({.tank = vehicle, .member = member, …});
//   pilot.tick(seconds, now, opponents, objective);      // in every step of the battle
//
// Its source lies in three files: tank_ai.cpp (targets and what it hears of its shots),
// tank_decisions.cpp (what to do) and tank_actions.cpp (doing it).

#include "battle/crews/ai_fire_control.hpp"
#include "battle/crews/driver.hpp"
#include "battle/crews/positions.hpp"
#include "engine/core/kind_table.hpp"

namespace tess {

class TankAI {
 public:
  enum Action { ORDER, ENGAGE, SHIFT, SEARCH, CLOSE, RETREAT, REPAIR, EXTINGUISH, HOLD };
  static constexpr int ACTIONS = count_kinds<Action>();
  static const PerKind<Action, std::string_view> ACTION_NAMES;

  struct Setup {
    Vehicle& tank;
    const EncounterPlan::Member& member;
    const Battlefield& map;
    const OpenGround& ground;
    const SmokeField& smoke;
    Tactics& director;
    std::uint32_t seed = 0;
    double now = 0;  // s of the battle
  };
  explicit TankAI(const Setup& setup);

  void tick(double seconds, double now, const Members& opponents, const Vec3& objective);

  // ---- What the battle tells it
  void note_launch(int serial, double now);  // of its own shell
  void note_impact(int serial, int victim, bool penetrated, double now);
  void note_pressure(const Vec3& direction, double now);  // it was hit by what flew that way
  void lost_vehicle(int number, int combat_id, double now);

  // ---- How it stands, for whoever watches it

  struct Status : Drivetrain {
    double crew_loss = 0;  // 0 … 1
    bool view = false, mobile = false, critical = false, armed = false, burning = false, low_supply = false;
    bool gunless = false;           // nothing fires, or a mere machine gun instead of a loaded gun
    bool pivots = false;            // its hull still turns on the spot, if only by one track
    std::optional<PartKey> broken;  // what it would repair next
  };

  Vehicle& tank;
  const EncounterPlan::Member& member;
  Temperament profile;
  Driver driver;
  AiFireControl fire;
  Contacts seen;
  std::optional<Contact> contact;  // its target, remembered for a while
  std::optional<Tactics::Assignment> order;
  Action action = ORDER;
  std::array<double, ACTIONS> decisions{};  // their scores; −∞: not possible
  std::optional<Status> status;             // as of the last decision
  std::string action_reason, behaviour, reason, last_engagement;
  Vec3 movement_goal = NOWHERE;
  Vec3 destination() const;  // also without one
  bool arrived() const { return movement_goal.x < INF && driver.arrived(movement_goal); }
  bool gives_up() const;  // its guns have had no round for long, and a fresh vehicle waits

 private:
  // ---- Looking
  void choose_target(const Members& opponents);
  double worth(const Contact& enemy) const;
  const Contact* visible() const;  // the target, when it is seen now
  void check_sample();
  void take_alarm(const Vec3& from);

  // ---- Deciding
  struct Situation;  // all that scores go by
  Status read() const;
  void decide();
  bool under_way() const;
  Situation assess() const;
  void score(const Situation& now);
  void take(Action next, bool has_target);
  std::string reason_text() const;
  bool on_the_way(const Vec3& waypoint) const;
  void plan_position();
  Vec3 threat_point() const;
  const Contact* watcher() const;
  const Contact* team_report() const;
  bool on_objective() const;
  bool makes_do();
  bool opening() const;
  bool harassed() const;
  bool hunted() const;
  bool reloads() const;
  bool can_aim() const;  // at the enemy in sight, within a sensible time
  bool has_shot() const;

  // ---- Doing it
  void execute(double seconds);
  void work(BattleWork::Mode mode);
  bool breaks_off(const Members& opponents);
  const Vehicle* surprise(const Members& opponents);
  bool face(const Vec3& point);
  bool turned_to_target() const { return now_ - faced_at_ < 3; }  // s that the hull stays so
  bool close_motion(const Contact& target, double seconds);
  void hide_in_smoke();
  void drive(double seconds);
  std::vector<Vec3> others() const;
  void watch();
  const Contact* nearest_report() const;  // by its side
  Vec3 danger() const;
  void turn_to_danger();
  Vec3 observation_heading() const;
  void turn_observer();
  void state(std::string_view label, std::string_view detail);

  const Battlefield& map_;
  const OpenGround& ground_;
  const SmokeField& smoke_;
  Tactics& director_;
  Random rng_;
  Perception sensor_;
  mutable Positions positions_;

  double now_ = 0;  // s of the battle, in this step
  Vec3 objective_{0.0};

  // ---- When what is due
  double next_scan_ = 0, next_decision_ = 0, next_smoke_ = 0;
  double react_at_ = 0, recheck_position_ = 0;
  std::array<double, ACTIONS> hopeless_until_{};  // no place was found for it

  // ---- What it remembers
  Vec3 spawn_at_{0.0};
  double entry_time_ = 0, action_since_ = 0, engagement_since_ = -1, last_shot_ = -10;
  Vec3 waypoint_used_ = NOWHERE, former_position_ = NOWHERE;
  double pressure_until_ = 0, hit_at_ = -INF;
  static constexpr double IN_VAIN = 15;  // s that who can't drive away waits for a shot at who hits it
  double hope_at_ = -INF;                // when it last had one, or was left alone for so long
  Vec3 pressure_bearing_{0.0}, hit_from_ = NOWHERE;  // that way flew what hit it; about there stood who fired
  struct Sample {
    int serial = 0, target = -1;
    double until = 0;
  };
  std::optional<Sample> sample_;  // a shot whose end it watches
  double next_sample_ = 0;
  int searched_target_ = -1, search_target_ = -1;
  double searched_time_ = -1, search_time_ = -1;
  double faced_at_ = -10;                        // when it last turned its hull to a target
  bool turns_to_danger_ = false;                 // until its gun points there, not only within its arc
  double work_since_ = -INF, worked_at_ = -INF;  // the last part that it repaired
  double worked_for_ = 0;                        // s altogether
  int retreats_ = 0;                             // that are over
  double supplied_at_ = 0;                       // when it last had a round, or no other vehicle to change to
  double surprised_at_ = -INF;                   // by an enemy who came near meanwhile
};

}  // namespace tess
