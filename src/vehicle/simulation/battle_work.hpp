#pragma once

// What a crew can do for its own vehicle in the middle of a battle, while it stands still:
// repair one damaged part after the other, or put out the fires.

#include <deque>
#include <set>
#include <string>

#include "engine/scene/node3d.hpp"
#include "vehicle/damage/hit_zone.hpp"

namespace tess {

class Vehicle;

class BattleWork {
 public:
  enum Mode { NONE, REPAIR, EXTINGUISH };  // these numbers are sent

  bool available(const Vehicle& vehicle) const;       // something can be repaired
  std::string begin(Vehicle& vehicle, Mode wanted);   // empty when it has begun, else why not
  std::string toggle(Vehicle& vehicle, Mode wanted);  // begins it, or gives it up when it goes on
  void tick(Vehicle& vehicle, double seconds);
  void stop(Vehicle& vehicle, const std::string& message, std::string_view voice = {});

  double progress() const;                            // 0 … 1; of the whole job
  double seconds_left(const Vehicle& vehicle) const;  // at the present rate
  double rate(const Vehicle& vehicle) const;          // of the work, by who is still able

  // Bottles are used up and never refilled.
  int extinguishers(const Vehicle& vehicle) const;  // that still work
  void spend_extinguisher(Vehicle& vehicle, int module);
  bool spent(int module) const { return spent_.contains(module); }

  struct Task {
    PartKey key;
    std::string label;
    Handle<Node3D> anchor;
    double duration = 0;  // s at a rate of 1
    double health = 1;    // of the part, when the job began
    Breakable kind;
  };
  // A peer's copy writes these.
  Mode mode = NONE;
  Task current;
  double remaining = 0, total = 0, finished = 0;  // s of work
  bool paused = false;                            // until the vehicle stands still again

 private:
  bool repairable(const Vehicle& vehicle, const HitZone& zone) const;
  int next_extinguisher(const Vehicle& vehicle) const;  // module; −1 for none
  void start_next(Vehicle& vehicle);

  std::deque<Task> tasks_;
  std::set<int> spent_;  // extinguishers
};

}  // namespace tess
