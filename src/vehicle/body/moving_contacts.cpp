#include "vehicle/body/moving_contacts.hpp"

namespace tess {

void MovingContacts::add(RigidBody& solid, const Shape& shape, const Node3D& anchor) {
  contacts_.push_back({&solid.add_shape(shape), &anchor, {}});
}

void MovingContacts::follow(const Node3D& body) {
  for (Contact& contact : contacts_) {
    if (!contact.collider || !contact.anchor) continue;
    const Transform pose = contact.anchor->relative_to(body);
    if (pose == contact.pose) continue;
    contact.pose = pose;
    contact.collider->set_pose(pose);
  }
}

std::vector<Collider*> MovingContacts::take() {
  std::vector<Collider*> taken;
  for (const Contact& contact : contacts_)
    if (contact.collider) taken.push_back(contact.collider.get());
  contacts_.clear();
  return taken;
}

}  // namespace tess
