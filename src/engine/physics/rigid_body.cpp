/*
 * Holds a moving body's mass, velocities, gathered forces and wish to sleep, and hands on to its
 * presence, while it has one, what the solver must know. Forces gather in `force_` and `moment_`
 * until `accelerate` turns them into velocity right before a solver step; impulses change the
 * velocities at once. Without a presence, waking does nothing and sleep is just remembered for
 * later.
 */
#include "engine/physics/rigid_body.hpp"

#include "engine/physics/space.hpp"
#include "engine/physics/world.hpp"

namespace tess {

RigidBody::RigidBody(std::string_view name) : Body(name) {
  set_follows_parent(false);
  set_smoothed(true);
}

// ---- Mass

void RigidBody::set_mass(double kg) {
  // Zero or less becomes a gram, because forces, impulses and the inverse inertia divide by the
  // mass.
  mass_ = std::max(kg, 0.001);
}

Vec3 RigidBody::center() const {
  return own_center_ ? center_ : solid().center;
}

void RigidBody::set_center(const Vec3& point) {
  if (own_center_ && point == center_) return;
  own_center_ = true;
  center_ = point;
  inertia_known_ = false;
  if (presence_) presence_->body_moved();
}

Basis RigidBody::inertia() const {
  return solid().inertia(mass_, center());
}

const Basis& RigidBody::unit_inverse() const {
  if (!inertia_known_) {
    const Basis unit = solid().inertia(1, center());
    // Kept for 1 kg, so a new mass leaves it valid; a new centre or new solids do not. A body
    // without solids gets zero, and so no moment can turn it.
    unit_inverse_ = glm::determinant(unit) > 0 ? glm::inverse(unit) : Basis{0.0};
    inertia_known_ = true;
  }
  return unit_inverse_;
}

Basis RigidBody::inverse_inertia() const {
  // The body may be stretched; only its turn may carry the inertia into the world's axes.
  const Basis turn = orthonormalized(world().basis);
  return turn * unit_inverse() * glm::transpose(turn) * (1 / mass_);
}

// ---- Motion

void RigidBody::set_linear_velocity(const Vec3& velocity) {
  // Setting the same value again must not wake a sleeping body.
  if (velocity == linear_) return;
  linear_ = velocity;
  wake();
}

void RigidBody::set_angular_velocity(const Vec3& velocity) {
  if (velocity == angular_) return;
  angular_ = velocity;
  wake();
}

Vec3 RigidBody::velocity_at(const Vec3& world_point) const {
  return linear_ + cross(angular_, world_point - world_center());
}

void RigidBody::apply_force(const Vec3& newtons, const Vec3& offset) {
  force_ += newtons;
  moment_ += cross(offset, newtons);
  wake();
}

void RigidBody::apply_force(const Vec3& newtons) {
  apply_force(newtons, world().direction(center()));
}

void RigidBody::apply_impulse(const Vec3& newton_seconds, const Vec3& offset) {
  if (frozen_) return;
  linear_ += newton_seconds / mass_;
  angular_ += inverse_inertia() * cross(offset - world().direction(center()), newton_seconds);
  wake();
}

void RigidBody::set_damping(double linear, double angular) {
  linear_damping_ = linear;
  angular_damping_ = angular;
}

void RigidBody::set_friction(double friction) {
  friction_ = friction;
  if (presence_) presence_->solids()->setFriction(btScalar(friction));
}

Vec3 RigidBody::gravity() const {
  return World::GRAVITY * gravity_factor_;
}

void RigidBody::set_gravity_factor(double factor) {
  gravity_factor_ = factor;
  wake();
}

void RigidBody::accelerate(double seconds) {
  linear_ += (gravity() + force_ / mass_) * seconds;
  // The moment was gathered about the origin, so the force's share at the centre comes off. A
  // force through the centre thus leaves no spin.
  angular_ += inverse_inertia() * (moment_ - cross(world().direction(center()), force_)) * seconds;
  // Strong damping stops the body but never turns it round: 90 per second over 1/60 s would give
  // −0.5, and becomes 0.
  linear_ *= std::max(0.0, 1 - linear_damping_ * seconds);
  angular_ *= std::max(0.0, 1 - angular_damping_ * seconds);
}

// ---- Standing still

void RigidBody::set_frozen(bool frozen) {
  if (frozen == frozen_) return;
  frozen_ = frozen;
  if (frozen) linear_ = angular_ = Vec3{0.0};
  touching_ = touching_ && !frozen;
  wake();
}

bool RigidBody::asleep() const {
  return presence_ ? !presence_->solids()->isActive() : born_asleep_;
}

void RigidBody::set_asleep(bool asleep) {
  born_asleep_ = asleep;
  if (!presence_) return;
  if (!asleep) return wake();
  linear_ = angular_ = Vec3{0.0};
  // Forced, since Bullet's plain setter ignores bodies that are marked never to sleep.
  presence_->solids()->forceActivationState(ISLAND_SLEEPING);
}

void RigidBody::set_can_sleep(bool can_sleep) {
  can_sleep_ = can_sleep;
  wake();
}

void RigidBody::set_continuous(bool continuous) {
  continuous_ = continuous;
  if (presence_) presence_->body_moved();
}

void RigidBody::wake() {
  if (presence_) presence_->wake();
}

// ---- In the world

void RigidBody::kind_entered() {
  Body::kind_entered();
  if (born_asleep_) set_asleep(true);
}

void RigidBody::kind_leaving() {
  touching_ = false;
  Body::kind_leaving();
}

void RigidBody::kind_processing() {
  // Makes the body immovable as freezing does, but keeps its velocities, so it goes on with them
  // afterwards.
  stopped_ = !can_process();
}

}  // namespace tess
