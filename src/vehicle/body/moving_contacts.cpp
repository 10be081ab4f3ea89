/*
 * Moves colliders on a rigid body along with the nodes they are anchored to. After add(), either
 * follow() asks each anchor for its present pose, or ride() derives it from the carrier's turn and
 * a remembered seat. Entries whose collider or anchor is gone are passed over.
 */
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

void MovingContacts::ride(const Node3D& carrier, const Node3D& body) {
  const Transform turned = carrier.relative_to(body);
  const Contact* before = nullptr;
  for (Contact& contact : contacts_) {
    if (!contact.collider || !contact.anchor) continue;
    // Kept from the first ride on, so the anchor must already be in its place on the carrier by
    // then.
    if (!contact.seat) contact.seat = contact.anchor->relative_to(carrier);
    // Only neighbours in the list share a pose, so shapes of one anchor gain from being added in a
    // row.
    const bool shared = before && before->anchor == contact.anchor;  // as the layers of a plate have it
    contact.pose = shared ? before->pose : turned * *contact.seat;
    contact.collider->set_pose(contact.pose);
    before = &contact;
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
