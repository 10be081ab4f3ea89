#pragma once

// Drives one vehicle: where to is for its crew to say, how to get there is his affair. He keeps to
// his way, goes round what stands there and gets free where he is stuck.
//
//   Driver driver({.tank = vehicle, .map = map, .ground = ground, .chance = random});
//   driver.look(now);                                   // in every step, then one of these:
//   if (driver.drive_to({goal}, seconds) == Driver::ARRIVED) …

#include "battle/crews/drivetrain.hpp"
#include "battle/crews/route.hpp"

namespace tess {

class Driver {
 public:
  struct Setup {
    Vehicle& tank;
    const Battlefield& map;
    const OpenGround& ground;
    Random& chance;
    double pace = 1;                            // of the speed that the vehicle could do
    int lane = 1;                               // 0 … 2: friends on one road keep beside each other
    std::function<std::vector<Vec3>()> others;  // whom he drives round
  };
  explicit Driver(const Setup& setup);

  void look(double now);  // s of the battle
  double next_look = 0;   // at what is close
  Drivetrain health;      // that he reckons with

  // ---- What he can be told

  struct Trip {
    Vec3 goal{0.0};
    bool leaves = false;   // an enemy: near the goal he keeps his front to him
    double fastest = INF;  // m/s
  };
  enum Course { ARRIVED, DRIVES, WAITS, NO_WAY };
  Course drive_to(const Trip& trip, double seconds);
  // Turns the hull, or on it that part, to the point; false when he can't, or need not.
  bool face(const Vec3& point, const Node3D* part = nullptr);
  bool back_off(double seconds);  // straight; false when he can't
  void brake() { command(Vec2(0.0), true); }
  void free_himself();  // as long as he is stuck

  // ---- How it stands

  double arrival() const { return tank_.road ? 4.6 : 3.5; }  // m from a place: near enough
  bool arrived(const Vec3& place) const;                     // as near as he gets
  bool stuck() const { return now_ < recovery_until_; }
  bool can_back() const { return now_ >= forward_until_ && feelers.rear_clear; }
  bool can_turn() const { return !(feelers.tight() && feelers.boxed_in() && !feelers.rear_clear); }
  double strength() const;  // share of its power that still reaches the ground

  const Vec2 span;  // m, the vehicle's width and length
  Feelers feelers;
  Route route;

 private:
  void command(const Vec2& controls, bool brake = false);
  double heading_to(const Vec3& point) const;  // radians to the right
  double speed() const;                        // m/s ahead
  Vec3 next_point() const;
  double dodge(double angle) const;
  double wanted_speed(const Vec3& ahead, double fastest) const;
  double turning_angle(double angle);
  double swing(double angle, double speed);
  double climbing(double throttle) const;
  bool backs(double angle, double speed, bool leaves);
  void go_forward();
  Vec2 back_course(double angle, double speed, double pace) const;
  Vec2 wheel_course(double angle, double distance, double speed, double pace, double clearance) const;
  void watch_stall(double speed, double angle, double seconds);
  void give_up(double angle);

  Vehicle& tank_;
  const OpenGround& ground_;
  Random& chance_;
  const int lane_;
  const double usual_speed_;  // m/s
  double now_ = 0;            // s of the battle, in this step

  bool backing_ = false;
  double forward_until_ = 0;  // he doesn't back
  double turning_ = 0;        // to the right: 1, to the left: −1
  double swing_ = 0;          // and forward meanwhile: 1, backward: −1

  // ---- Whether he gets on, and how he gets free
  double stalled_ = 0, without_progress_ = 0;  // s
  Vec3 progress_at_ = NOWHERE, progress_ahead_{0.0};
  Vec3 stuck_at_ = NOWHERE;
  int attempts_ = 0;  // to get away from there
  double attempt_since_ = 0, recovery_until_ = 0;
  double recovery_way_ = -1;  // that he tries first: 1 forward, −1 backward
  double recovery_turn_ = 0;
};

}  // namespace tess
