#pragma once

// The test field: driving lanes, a ramp, strips to shake the suspension, and five
// armoured targets. Free driving happens here, and battles too.

#include "world/battlefield.hpp"

namespace tess {

// A plate to shoot at.
struct FiringTarget {
  Handle<StaticBody> body;
  Handle<MeshNode> face;  // takes the colour of what became of the last shot
  double plate = 0;       // mm of steel
  double health = 100;
  bool hit = false;
};

class ProvingGround : public Battlefield {
 public:
  ProvingGround();

  std::vector<FiringTarget> targets;
  FiringTarget* target_at(const Vec3& point);  // the nearest

  void build_step(int step) override;
  Transform spawn_pose(int team, int slot) const override;
  Vec3 support_point(int team) const override;
  // Past the buildings and beside the targets; begins with `start`.
  std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller& who,
                               const Vec3& blocked) const override;

 private:
  void build_field();
  void build_target(int number);
};

}  // namespace tess
