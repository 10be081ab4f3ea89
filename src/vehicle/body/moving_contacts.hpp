#pragma once

// Solids on a vehicle's rigid body that stay with nodes which move by themselves: hatch
// covers, launchers, add-on panels.

#include <vector>

#include "engine/physics/rigid_body.hpp"

namespace tess {

class MovingContacts {
 public:
  void add(RigidBody& solid, const Shape& shape, const Node3D& anchor);  // the shape lies in its space
  void follow(const Node3D& body);  // after anything has moved; `body` is in the solid's place
  std::vector<Collider*> take();    // they are somebody else's from now on

 private:
  struct Contact {
    Handle<Collider> collider;
    Handle<const Node3D> anchor;
    Transform pose;  // last given to it
  };
  std::vector<Contact> contacts_;
};

}  // namespace tess
