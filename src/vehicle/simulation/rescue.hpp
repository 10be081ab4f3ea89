#pragma once

// Nobody is held for good: whoever drives in vain for some seconds comes free from between trees and
// things, off whatever he lies on, and from his side or roof.

#include <array>

#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/simulation/running_gear.hpp"

namespace tess {

class Rescue {
 public:
  Rescue(RigidBody& body, const Dict& design, const Report& report);

  void crush(double seconds) const;  // what gives way to him; in each step before the wheels
  // Once in a fixed step, after the wheels; `carried`: N on all of them.
  void step(const DriveOrder& order, double carried, double seconds);

 private:
  void break_out(bool tries, double seconds);
  void tow_back();
  void slip_off(const DriveOrder& order);
  void stand_up();

  RigidBody& body_;
  const Report& report_;
  const Vec2 size_;  // m, its width and length
  // s for which he has got nowhere, has had his wheels in the air, and has lain on his side.
  double held_ = 0, hung_ = 0, upset_ = 0;
  Vec3 held_at_{0.0};
  double held_yaw_ = 0;
  bool breaks_out_ = false;
  std::array<Transform, 2> came_by_;  // where he last drove freely, the later place first
};

}  // namespace tess
