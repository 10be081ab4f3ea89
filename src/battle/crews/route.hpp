#pragma once

// Path finding: the way of one vehicle to where it wants to go, by road, across open ground, and round what
// stands there.

#include <functional>

#include "battle/crews/feelers.hpp"
#include "battle/crews/open_ground.hpp"
#include "engine/core/random.hpp"

namespace tess {

class Route {
 public:
  using Places = std::vector<Vec3>;
  struct Setup {
    Vehicle& tank;
    const Battlefield& map;
    const OpenGround& ground;
    const Feelers& feelers;
    Random& chance;
    double width = 3;                // m
    std::function<Places()> others;  // to lead round: friends who stand about, enemies
  };
  explicit Route(Setup setup) : my_(std::move(setup)) {}

  void plan(const Vec3& goal, double now);             // keeps to what it has as long as that leads there
  void follow(double near);                            // nearer than that to a corner the next leg begins
  void remember_obstacle(const Vec3& at, double now);  // the next plan leads round it
  Vec3 unknown_ahead() const;  // what stands there and no survey knows: others, and what fell off them
  void clear() { corners.clear(); }

  Places corners;        // empty: there is no way, or none was planned
  std::size_t next = 0;  // of them
  bool on_last_leg() const { return next + 1 >= corners.size(); }
  double next_plan = 0;  // s of the battle

 private:
  struct Obstacle {
    Vec3 at = NOWHERE;
    double until = 0;
    int weight = 1;  // the more, the longer the way round it may be
  };
  Obstacle* known_obstacle(const Vec3& at, double now);
  Places hindrances(double now) const;
  bool clear_to(const Vec3& there) const;
  bool on_course(const Vec3& goal) const;
  bool surprised(double now);
  void bend(const Vec3& goal);
  Places find(const Vec3& goal) const;
  Places find_by_road(const Vec3& goal) const;

  const Setup my_;
  Vec3 goal_ = NOWHERE, leg_start_{0.0};
  Places hindrances_;                  // that the plan leads round
  Vec3 roadblock_ = NOWHERE;           // that it avoids by other roads; a friend who stands there drives on
  std::array<Obstacle, 4> obstacles_;  // the latest that stopped it
  std::size_t next_obstacle_ = 0;
};

}  // namespace tess
