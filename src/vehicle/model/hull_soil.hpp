#pragma once

// Soil that running gear throws at the lower hull and at what hangs on it. The coat itself shows
// it: no surface is drawn twice. One hangs below the model of every vehicle in battle.

#include "engine/core/math.hpp"
#include "engine/scene/node.hpp"

namespace tess {

class VehicleModel;

class HullSoil : public Node {
 public:
  explicit HullSoil(const VehicleModel& model) : Node("Hull soil"), model_(model) {}
  void show(double amount, double wetness);  // each 0 … 1

 private:
  const VehicleModel& model_;
  Vec2 soil_{0.0};  // as shown
};

}  // namespace tess
