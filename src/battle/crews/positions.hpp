#pragma once

// Where a computer's crew should stand: near what it wants, with room, off slopes, out of its
// friends' way and behind cover.

#include <optional>

#include "battle/crews/open_ground.hpp"
#include "battle/crews/perception.hpp"
#include "world/battlefield.hpp"

namespace tess {

class Positions {
 public:
  enum class Purpose { ORDER, ENGAGEMENT, WITHDRAWAL, SEARCH };

  struct Wish {
    Vec2 span{0.0};         // m, width and length of the vehicle
    Vec3 anchor{0.0};       // about there
    Vec3 threat = NOWHERE;  // what it fears
    Purpose purpose = Purpose::ORDER;
    double lane = 1;  // the side to prefer: −1 or 1
    double caution = 0, reach = 0;
    const std::map<int, Vec3>* friends = nullptr;  // its own place among them
    Vec3 former = NOWHERE;                         // where it has just been
  };
  struct Spot {
    Vec3 point{0.0};
    double score = 0;
    bool covered = false;
  };

  Positions();
  std::optional<Spot> pick(const Battlefield& map, const OpenGround& ground, Vehicle& vehicle,
                           const Wish& wish);
  bool sheltered(const Battlefield& map, Vehicle& vehicle, const Vec3& threat);

 private:
  bool room(const Battlefield& map, Vehicle& vehicle, const Wish& wish, const Vec3& point) const;
  double rate(Vehicle& vehicle, const Wish& wish, Spot& spot, double slope, const Vec3& away);
  bool hidden(const Vec3& from, const Vec3& to);

  Ray ray_;
  RayHit hit_;
};

}  // namespace tess
