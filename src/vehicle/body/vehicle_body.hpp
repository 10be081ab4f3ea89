#pragma once

// A vehicle as a thing, without a picture of it: the frames on which its parts hang
// and turn, and the shapes that touch the ground and other vehicles. What is seen
// hangs on the same frames, see vehicle/model.
//
// Turret traverse and gun yaw are radians, positive to the left; elevation is in
// degrees, positive upward. Angles are those beyond the design's own pose.

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/physics/rigid_body.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess {

// A solid on the vehicle's rigid body that follows a frame.
struct Contact3D {
  Collider* collider = nullptr;
  Transform offset;  // in the frame's space
};

struct TurretFrame {
  int id = 0;
  Dict settings;                // the design's record
  Node3D* exterior = nullptr;   // "Turret 3", in turret space: what is outside the armour
  Node3D* interior = nullptr;   // "Turret interior 3", in the same place
  Transform ring_pose;          // as designed, in vehicle space
  double ring_clearance = 0;    // m, radius of the way into the hull; 0 without a ring
  std::optional<double> angle;  // as last set
  std::vector<Contact3D> contacts;
  bool thrown = false;  // torn off: its frames are no longer part of the vehicle
};

// Outside and inside the armour runs a chain each: the mount, what traverses in it, what
// elevates in that, and the frame of the barrel, in which parts stand as designed.
struct GunFrame {
  int id = 0;
  int host = 0;     // 0 the hull, else a turret's id
  int coax_id = 0;  // the gun on whose barrel frame it stands
  struct Chain {
    Node3D *mount = nullptr, *yaw = nullptr, *pitch = nullptr, *barrel = nullptr;
  };
  Chain outer, inner;
};

class VehicleBody : public Node3D {
 public:
  explicit VehicleBody(Shared<DesignContext> context);

  const DesignContext& context() const { return *context_; }
  const Dict& design() const { return context_->design; }

  Node3D& shell() const { return *shell_; }  // "Exterior": the hull's outside, and all turrets' frames
  Node3D& cabin() const { return *cabin_; }  // "InteriorModules"
  const std::vector<TurretFrame>& turrets() const { return turrets_; }
  const std::vector<GunFrame>& guns() const { return guns_; }       // coaxial ones last
  const std::vector<Node3D*>& modules() const { return modules_; }  // where each of the design's stands
  const TurretFrame* turret(int id) const;                          // null when there is none
  const GunFrame* gun(int id) const;
  Node3D& outside(int host) const;  // the frame of the host's space; the hull's for an unknown one
  Node3D& inside(int host) const;

  // Makes it solid. The shapes go onto `body`, whose frame must be this node's parent space.
  void add_contacts(RigidBody& body);

  // ---- Turning

  void set_turret_angle(int id, double radians);  // only turrets on a ring turn
  void swivel_gun(int id, double radians);
  void elevate_gun(int id, double degrees);

  // Tears a turret off: its frames and contacts go to a body of their own, which is answered.
  RigidBody& throw_turret(int id, RigidBody& carrier, double mass, std::span<Collider* const> guns);

 private:
  void add_turret(const Dict& turret);
  void add_gun(const Dict& gun);

  Shared<DesignContext> context_;
  Node3D *shell_ = nullptr, *cabin_ = nullptr;
  std::vector<TurretFrame> turrets_;
  std::vector<GunFrame> guns_;
  std::vector<Node3D*> modules_;
};

}  // namespace tess
