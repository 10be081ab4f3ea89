#pragma once

// A vehicle's headlamps: they show it the way in the dark, and others where it is. They shine
// for as long as it has power.

#include <functional>

#include "engine/render/light_nodes.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class Headlights : public Node3D {
 public:
  // Belongs below the vehicle's shell.
  Headlights(Vehicle& vehicle, std::function<bool()> is_dark);

 private:
  void frame(double seconds) override;
  bool wanted() const;
  void look_ahead();

  Vehicle& vehicle_;
  const std::function<bool()> is_dark_;
  Node3D& lit_;
  LampNode* beam_ = nullptr;                        // none without lamps
  double reach_ = 0, energy_ = 0, look_again_ = 0;  // what the beam comes to; s
};

}  // namespace tess
