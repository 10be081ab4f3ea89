#pragma once

// How a vehicle gets from the host of an online battle to its copies on the guests.
//
// All build it from the same design. The host's one lives; a copy is frozen, takes no steps
// of its own, and moves and changes only by what stands here. Its wheels find the ground themselves.
//
//   pose       its motion, many times a second; one that is lost does not matter
//   condition  how it is; only what has changed is sent, and nothing of it may be lost
//
// What arrives is checked as a whole before anything of it is done.

#include <vector>

#include "vehicle/simulation/vehicle.hpp"

namespace tess::Replica {

// ---- Motion

Floats pose(const Vehicle& vehicle);

// Moves a copy that share of the way, 0 … 1. Far from where it belongs it jumps. False, and
// nothing happens, when the pose is not one of such a vehicle.
bool approach(Vehicle& copy, const Floats& pose, double share, double seconds);

// A vehicle's way between the poses that are heard of it: it goes on as it did (dead reckoning),
// though not for long. Then it stands where it was heard of last, as it does on a host that is still.
class Course {
 public:
  void hear(const Floats& pose, double time);  // s of the host's clock
  Floats at(double time) const;

 private:
  Floats pose_, before_;
  double time_ = 0, between_ = 0;
};

// ---- Condition

enum class Audience {
  EVERYBODY,
  PLAYER  // its own: what nobody else need know
};
Dict condition(const Vehicle& vehicle, Audience audience);

// What is new or different: keys, and of parts and guns only those.
Dict changes(const Dict& now, const Dict& before);

// The same in as few records as will do, none of them above `limit` bytes when packed. They may
// be applied one after the other.
std::vector<Dict> portions(const Dict& changes, std::size_t limit);

// Takes over any part of a condition. False, and nothing happens, when anything in it cannot be
// true of such a vehicle.
bool apply(Vehicle& copy, const Dict& record);

}  // namespace tess::Replica
