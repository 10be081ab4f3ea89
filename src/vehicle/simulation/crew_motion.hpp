#pragma once

// What each member of a crew is seen doing.

#include "vehicle/crew/crew_change.hpp"
#include "vehicle/crew/crew_pose.hpp"
#include "vehicle/simulation/gunnery.hpp"

namespace tess {

class CrewFigures;

class CrewMotion {
 public:
  struct Parts {
    CrewFigures& figures;
    const std::vector<CrewMember>& roster;
    const Condition& condition;
    const CrewChange& change;
    const Gunnery& gunnery;
  };
  explicit CrewMotion(const Parts& parts) : parts_(parts) {}

  void observe() { observing_ = 1.65; }  // the commander looks around for a while
  void call() { calling_ = 1.25; }       // the radio operator does his work

  // Once in a fixed step. `steering`: how hard the driver works, 0 … 1.
  void step(double steering, bool locked, double seconds);

 private:
  struct Act {
    CrewActivity work = CrewActivity::DRIVE;
    double amount = 0;
  };
  Act act_of(const CrewMember& member, double steering, bool locked) const;

  Parts parts_;
  double observing_ = 0, calling_ = 0;  // s left
};

}  // namespace tess
