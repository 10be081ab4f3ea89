#pragma once

// What is seen of a vehicle's state: exhaust, burning parts, a failing engine's smoke, the
// end. One hangs below every vehicle on the field.

#include <map>

#include "effects/exhaust_stream.hpp"
#include "effects/fire_effect.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class VehicleEffects : public Node {
 public:
  // Bursts live below `bursts`, and go on when the vehicle is gone.
  VehicleEffects(Vehicle& vehicle, Node3D& bursts);

  // Where fire from that point gets out of the armour.
  static Vec3 vent(const Vehicle& vehicle, const Vec3& point);

 private:
  void step(double seconds) override;
  void update_exhaust(double seconds);
  void burn(int module, bool burning);
  void check_engines();
  void show_wreck();

  Vehicle& vehicle_;
  Node3D& bursts_;
  std::vector<Handle<ExhaustStream>> exhausts_;
  std::map<int, Handle<FireEffect>> fires_, engine_smoke_;  // by module

  EnginePhase last_phase_ = EnginePhase::OFF;
  double waiting_ = 0;  // s that it has stood still with the engine idling
  bool ready_to_launch_ = false;
};

}  // namespace tess
