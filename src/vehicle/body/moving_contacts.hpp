#pragma once

// Solids on a vehicle's rigid body that stay with nodes which move by themselves: hatch
// covers, launchers, add-on panels.

#include <optional>
#include <vector>

#include "engine/physics/rigid_body.hpp"

namespace tess {

class MovingContacts {
 public:
  void add(RigidBody& solid, const Shape& shape, const Node3D& anchor);  // the shape lies in its space
  void follow(const Node3D& body);  // after anything has moved; `body` is in the solid's place
  // After the carrier has turned, for anchors that keep their place on it: that is looked up only once.
  void ride(const Node3D& carrier, const Node3D& body);
  std::vector<Collider*> take();  // they are somebody else's from now on

 private:
  struct Contact {
    Handle<Collider> collider;
    Handle<const Node3D> anchor;
    Transform pose;                 // last given to it
    std::optional<Transform> seat;  // the anchor's place on the carrier
  };
  std::vector<Contact> contacts_;
};

}  // namespace tess
