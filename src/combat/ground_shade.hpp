#pragma once

// The dark below a vehicle, for machines that can't afford the sun's shadows: without it,
// vehicles seem to float.

#include "engine/render/drawable.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class GroundShade : public MeshNode {
 public:
  explicit GroundShade(const Vehicle& vehicle);  // belongs below the vehicle's shell
  static bool wanted();

 private:
  void frame(double seconds) override;

  Vec3 laid_{INF};  // where its last corner was when it was laid on the ground
};

}  // namespace tess
