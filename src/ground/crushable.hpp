#pragma once

// What stops most vehicles, while heavy ones flatten it where it stands: parked cars.

#include "engine/physics/rigid_body.hpp"
#include "ground/surfaces.hpp"

namespace tess {

class Crushable : public StaticBody {
 public:
  static constexpr double HEAVY = 12'000;  // kg of a vehicle that does so
  static constexpr double LEFT = 0.3;      // of its height, when it is flat
  static bool yields_to(double mass) { return mass >= HEAVY; }

  Crushable(const Vec3& size, SurfaceKind surface);  // m; it stands on its origin

  bool is_flat() const { return flat_; }
  void flatten();
  Signal<> flattened;  // once

  // Flattens the next that a heavy vehicle touches; `outline`: its width and length, `seconds`: a step.
  static void give_way(const RigidBody& vehicle, const Vec2& outline, double seconds);

 private:
  Vec3 size_;
  bool flat_ = false;
};

}  // namespace tess
