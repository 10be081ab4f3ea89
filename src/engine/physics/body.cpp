/*
 * Keeps a body's shapes and its rules of meeting in step with the physics world. Changes are
 * stored here and passed on to presence_ while there is one, which is from kind_entered() to
 * kind_leaving(); outside the tree the same calls only store. Shapes come by take_in() and go by
 * let_go(), and both void the sum behind solid().
 */
#include "engine/physics/body.hpp"

#include <algorithm>

#include "engine/physics/rigid_body.hpp"
#include "engine/physics/space.hpp"
#include "engine/physics/world.hpp"

namespace tess {

// ---- Colliders

void Collider::set_pose(const Transform& pose) {
  if (pose == pose_) return;
  pose_ = pose;
  if (body_ && body_->presence_) body_->presence_->pose_changed(*this);
}

void Collider::move_to(Body& other) {
  if (&other == body_) return;
  // Worked out before let_go(), which clears body_. With this body at x = 5, the shape at 1 on it
  // and the other body at 2, the new pose is 5 + 1 − 2 = 4.
  const Transform pose = other.world().inverse() * body_->world() * pose_;
  body_->let_go(*this);
  pose_ = pose;
  other.take_in(*this);
}

void Collider::ending() {
  if (body_) body_->let_go(*this);
}

// ---- Bodies

Body::Body(std::string_view name) : Node3D(name) {
  add_follower(*this);
}

Body::~Body() {
  remove_follower(*this);
  owner_gone();
}

void Body::owner_gone() {
  presence_.reset();
  // The list is emptied and body_ cleared before free(), so ending() finds no body and erases
  // nothing from the list being walked. A second call, from the destructor, finds no shapes left.
  for (Collider* collider : std::exchange(colliders_, {})) {
    collider->body_ = nullptr;
    collider->free();
  }
}

Collider& Body::add_shape(const Shape& shape, const Transform& pose) {
  Collider* collider = new Collider(*this, shape, pose);
  take_in(*collider);
  return *collider;
}

void Body::take_in(Collider& collider) {
  collider.body_ = this;
  colliders_.push_back(&collider);
  // Cleared before solid_changed(), so that an override asking for solid() gets the new sum.
  solid_known_ = false;
  solid_changed();
  if (presence_) presence_->add(collider);
}

void Body::let_go(Collider& collider) {
  if (presence_) presence_->remove(collider);
  std::erase(colliders_, &collider);
  collider.body_ = nullptr;
  solid_known_ = false;
  solid_changed();
}

const Solid& Body::solid() const {
  if (!solid_known_) {
    solid_ = {};
    for (const Collider* collider : colliders_)
      solid_ = solid_ + transformed(collider->shape().solid(), collider->pose());
    solid_known_ = true;
  }
  return solid_;
}

// ---- Who meets whom

void Body::set_layer(std::uint32_t bits) {
  if (std::exchange(layer_, bits) != bits) rules_changed();
}

void Body::set_mask(std::uint32_t bits) {
  if (std::exchange(mask_, bits) != bits) rules_changed();
}

void Body::set_passes(std::uint32_t bits) {
  if (std::exchange(passes_, bits) != bits) rules_changed();
}

// Passing through wins over the masks. Layer 1 with mask 2 meets layer 2 with mask 0, but no
// longer once the second has passes 1.
bool Body::meets(const Body& other) const {
  if ((passes_ & other.layer_) || (other.passes_ & layer_)) return false;
  return ((mask_ & other.layer_) || (other.mask_ & layer_)) && !ignores(other);
}

// Both remember it, so that either can be asked.
void Body::ignore(Body& other, bool on) {
  for (auto [one, two] : {std::pair{this, &other}, std::pair{&other, this}}) {
    // Dropping the old entry first keeps a repeated call from listing a body twice; with `on`
    // false this is all there is to do.
    std::erase_if(one->ignored_, [&](const Handle<Body>& body) { return !body || body == two; });
    if (on) one->ignored_.push_back(two);
  }
  rules_changed();
  other.rules_changed();
}

bool Body::ignores(const Body& other) const {
  return std::ranges::any_of(ignored_, [&](const Handle<Body>& body) { return body == &other; });
}

void Body::rules_changed() {
  if (presence_) presence_->rules_changed();
}

// ---- In the world

void Body::kind_entered() {
  Node3D::kind_entered();
  presence_ =
      std::make_unique<bullet::Presence>(*World::current().space_, *this, dynamic_cast<RigidBody*>(this));
}

void Body::kind_leaving() {
  presence_.reset();
  Node3D::kind_leaving();
}

void Body::kind_moved() {
  if (presence_) presence_->body_moved();
}

}  // namespace tess
