#pragma once

// A plan of the proving ground, on which the player says where the next vehicle stands.

#include <vector>

#include "engine/ui/control.hpp"

namespace tess {

class DeploymentMap : public Control {
 public:
  DeploymentMap();

  Vec2 cursor{-13, 43};     // x, z in m
  double yaw = 0;           // radians
  std::vector<Vec2> units;  // the vehicles that are there

  Signal<const Vec2&> placed;

 private:
  Vec2 on_plan(const Vec2& point) const;
  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
};

}  // namespace tess
