#pragma once

// Obstacle avoidance: what stands close round a vehicle, felt low above the ground, where garden walls are.

#include "engine/physics/world.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class Feelers {
 public:
  Feelers(Vehicle& tank, const Vec2& span);  // m, its width and length

  void feel();                       // what follows is as of then
  bool rear_free(double room);       // as of now: so many metres behind it
  double ahead = INF;                // m from its middle to what is before it
  bool gives_way = false;            // that drives itself
  bool left = false, right = false;  // something is near ahead on that side
  bool rear_clear = false;

  bool boxed_in() const { return left && right; }
  bool tight() const;  // there is no room to turn with a little throttle

 private:
  bool meets(const Vec3& from, const Vec3& way);

  Vehicle& tank_;
  const Vec2 span_;
  Ray ray_;
  RayHit hit_;
};

}  // namespace tess
