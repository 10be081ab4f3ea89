#pragma once

// A computer's crew in one vehicle: looks, decides a few times a second what to do, drives
// there, aims and fires.
//
//   TankAI pilot({.tank = vehicle, .member = member, …});
//   pilot.tick(seconds, now, opponents, objective);      // in every step of the battle
//
// Its source lies in three files: tank_ai.cpp (targets and what it hears of its shots),
// tank_decisions.cpp (what to do) and tank_driving.cpp (doing it).

#include "battle/crews/ai_fire_control.hpp"
#include "battle/crews/open_ground.hpp"
#include "battle/crews/positions.hpp"

namespace tess {

class TankAI {
 public:
  enum Action { ORDER, ENGAGE, SHIFT, SEARCH, CLOSE, RETREAT, REPAIR, EXTINGUISH, HOLD };
  static constexpr int ACTIONS = HOLD + 1;
  static const std::array<std::string_view, ACTIONS> ACTION_NAMES;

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

  struct Status {
    double drive = 0, steer = 0, transmission = 0;  // 0 … 1
    double crew_loss = 0;
    bool view = false, mobile = false, critical = false, armed = false, burning = false, repairable = false,
         low_supply = false;
    double mobility() const { return std::min({drive, steer, transmission}); }
  };

  Vehicle& tank;
  const EncounterPlan::Member& member;
  Temperament profile;
  AiFireControl fire;
  Contacts seen;
  std::optional<Contact> contact;  // its target, remembered for a while
  std::optional<Tactics::Assignment> order;
  Action action = ORDER;
  std::array<double, ACTIONS> decisions{};  // their scores; −∞: not possible
  std::optional<Status> status;             // as of the last decision
  std::string action_reason, behaviour, reason, last_engagement;
  Vec3 movement_goal = NOWHERE;
  bool arrived() const { return movement_goal.x < INF && reached(movement_goal); }
  std::vector<Vec3> route;
  std::size_t next_waypoint = 0;

 private:
  // ---- Looking
  void choose_target(const Members& opponents);
  double worth(const Contact& enemy) const;
  const Contact* visible() const;  // the target, when it is seen now
  void check_sample();

  // ---- Deciding
  struct Situation;  // all that scores go by
  Status read() const;
  void decide();
  bool under_way() const;
  Situation assess() const;
  void score(const Situation& now);
  void take(Action next, bool has_target);
  std::string reason_text() const;
  void plan_position();
  Vec3 threat_point() const;
  const Contact* team_report() const;
  bool opening() const;

  // ---- Driving
  void execute(double seconds);
  void work(BattleWork::Mode mode);
  double gun_bearing(const Vec3& point) const;
  bool face(const Vec3& point);
  bool turned_to_target() const { return now_ - faced_at_ < 3; }  // s that the hull stays so
  bool close_motion(const Contact& target, double seconds);
  void smoke_retreat();
  void drive_goal(double seconds);
  void navigate(const Vec3& goal, double seconds);
  double turn_radius() const;  // m; 0: on the spot
  void plan_route(const Vec3& goal);
  std::vector<Vec3> find_way(const Vec3& goal) const;
  std::vector<Vec3> hindrances() const;
  bool clear(const Vec3& there) const;
  bool on_course(const Vec3& goal) const;
  Vec3 unknown_ahead() const;
  bool surprised();
  bool bend_route(const Vec3& goal);
  struct Obstacle {
    Vec3 at = NOWHERE;
    double until = 0;
    int weight = 1;  // the more, the longer the way round it may be
  };
  Obstacle* known_obstacle(const Vec3& at);
  void remember_obstacle(const Vec3& at);
  void follow_route(double near);
  double strength() const;
  double wanted_speed(const Vec3& ahead) const;
  double turning_angle(double angle);
  double swing(double angle, double speed);
  double climbing(double throttle) const;
  bool backs(double angle, double speed);
  void go_forward();
  bool leaves() const;  // an enemy, for a place nearby
  Vec2 back_course(double angle, double speed, double pace) const;
  Vec2 wheel_course(double angle, double distance, double speed, double pace, double clearance);
  void watch_stall(double speed, double angle, double seconds);
  void recover();
  bool ramp(double level) const;
  void probe();
  bool check_rear(double room = 3.2);  // m behind it
  void watch();
  Vec3 observation_heading() const;
  void turn_observer();
  bool boxed_in() const { return blocked_left_ && blocked_right_; }
  bool tight() const { return front_gap_ <= 0.55 * length_ + 1.25; }
  double heading_to(const Vec3& point) const;  // radians to the right
  bool reached(const Vec3& place) const;
  double arrival() const { return tank.road ? 4.6 : 3.5; }
  void command(const Vec2& controls, bool brake = false);
  void brake() { command(Vec2(0.0), true); }
  void state(std::string_view label, std::string_view detail);

  const Battlefield& map_;
  const OpenGround& ground_;
  const SmokeField& smoke_;
  Tactics& director_;
  Random rng_;
  Perception sensor_;
  Positions positions_;
  Ray ray_;
  RayHit hit_;
  double width_ = 3, length_ = 5, preferred_speed_ = 7;  // m, m/s

  double now_ = 0;  // s of the battle, in this step
  Vec3 objective_{0.0};

  // ---- When what is due
  double next_scan_ = 0, next_decision_ = 0, next_plan_ = 0, next_probe_ = 0, next_smoke_ = 0;
  double react_at_ = 0, recheck_position_ = 0;
  std::array<double, ACTIONS> hopeless_until_{};  // no place was found for it

  // ---- What it remembers
  Vec3 spawn_at_{0.0};
  double entry_time_ = 0, action_since_ = 0, engagement_since_ = -1, last_shot_ = -10;
  Vec3 waypoint_used_ = NOWHERE, former_position_ = NOWHERE;
  double pressure_until_ = 0;
  Vec3 pressure_bearing_{0.0};
  struct Sample {
    int serial = 0, target = -1;
    double until = 0;
  };
  std::optional<Sample> sample_;  // a shot whose end it watches
  double next_sample_ = 0;
  int searched_target_ = -1, search_target_ = -1;
  double searched_time_ = -1, search_time_ = -1;

  // ---- On its way
  Vec3 destination_ = NOWHERE, leg_start_{0.0};
  std::vector<Vec3> hindrances_;
  std::array<Obstacle, 4> obstacles_;  // the latest that stopped it
  std::size_t next_obstacle_ = 0;
  double front_gap_ = INF;
  bool gives_way_ = false;  // what is ahead drives itself
  bool backing_ = false, rear_clear_ = false, blocked_left_ = false, blocked_right_ = false;
  Vec3 stuck_at_ = NOWHERE;
  int attempts_ = 0;  // to get away from there
  double attempt_since_ = 0;
  double recovery_way_ = -1;  // that it tries first: 1 forward, −1 backward
  double faced_at_ = -10;     // when it last turned its hull to a target
  double turning_ = 0;        // to the right: 1, to the left: −1
  double swing_ = 0;          // and forward meanwhile: 1, backward: −1
  double recovery_until_ = 0, recovery_turn_ = 0, forward_until_ = 0, stuck_for_ = 0;
  double without_progress_ = 0;  // s
  Vec3 progress_at_ = NOWHERE, progress_ahead_{0.0};
};

}  // namespace tess
