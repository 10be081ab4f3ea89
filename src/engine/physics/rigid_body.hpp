#pragma once

// A body that moves: by forces, gravity and what it runs into.
//
// Its origin is wherever its shapes were built from, not its centre of mass. The
// centre may move at any time; nothing else moves with it. Everything here is in
// the world's axes unless it says "on the body".

#include "engine/physics/body.hpp"

namespace tess {

class RigidBody : public Body {
 public:
  explicit RigidBody(std::string_view name = {});

  // ---- Mass

  double mass() const { return mass_; }  // kg
  void set_mass(double kg);
  Vec3 center() const;  // of mass, on the body: that of its shapes until it is set
  void set_center(const Vec3& point);
  Vec3 world_center() const { return world() * center(); }

  Basis inertia() const;          // about the centre, on the body, kg·m²; zero without solids
  Basis inverse_inertia() const;  // about the centre, in the world's axes; zero without solids

  // ---- Motion. Of a frozen body the velocities are only remembered.

  const Vec3& linear_velocity() const { return linear_; }    // of the centre of mass, m/s
  const Vec3& angular_velocity() const { return angular_; }  // rad/s
  void set_linear_velocity(const Vec3& velocity);
  void set_angular_velocity(const Vec3& velocity);
  Vec3 velocity_at(const Vec3& world_point) const;

  // `offset` runs from the body's origin to where it acts, in the world's axes. A
  // force acts for one step, an impulse at once.
  void apply_force(const Vec3& newtons, const Vec3& offset);
  void apply_force(const Vec3& newtons);  // at the centre of mass
  void apply_impulse(const Vec3& newton_seconds, const Vec3& offset);

  // Share of the velocity lost per second: v × max(0, 1 − damping / 60) each step.
  void set_damping(double linear, double angular);
  double linear_damping() const { return linear_damping_; }

  // How it rubs where it touches others: by the product of both. 0.7 like all that stands still.
  void set_friction(double friction);

  Vec3 gravity() const;  // m/s²
  void set_gravity_factor(double factor);

  // ---- Standing still

  bool frozen() const { return frozen_; }  // immovable, but still there for all others
  void set_frozen(bool frozen);            // freezing takes its velocities

  bool asleep() const;
  void set_asleep(bool asleep);          // wakes by itself when something touches it
  void set_can_sleep(bool can_sleep);    // when it has come to rest for two seconds
  void set_continuous(bool continuous);  // for small, fast bodies: never jumps through thin things

  // ---- Touching, as the last step left it

  bool touching() const { return touching_; }
  Body* pressed_by() const { return pressed_by_.get(); }  // of all that it touches, the hardest; or null
  Signal<Body&> touched;                                  // it touches something after having touched nothing

 protected:
  void kind_entered() override;
  void kind_leaving() override;
  void kind_processing() override;
  void solid_changed() override { inertia_known_ = false; }

 private:
  friend class World;
  friend class bullet::Presence;
  bool movable() const { return !frozen_ && !stopped_; }
  const Basis& unit_inverse() const;  // of the inertia of 1 kg, on the body
  void wake();
  void accelerate(double seconds);

  double mass_ = 1;
  Vec3 center_{0.0};
  bool own_center_ = false;
  mutable Basis unit_inverse_{0.0};
  mutable bool inertia_known_ = false;

  Vec3 linear_{0.0}, angular_{0.0};
  Vec3 force_{0.0}, moment_{0.0};  // gathered for the next step; the moment about the origin
  double linear_damping_ = 0.1, angular_damping_ = 0.1;
  double gravity_factor_ = 1, friction_ = 0.7;
  bool frozen_ = false, stopped_ = false;
  bool can_sleep_ = true, born_asleep_ = false, continuous_ = false;
  bool touching_ = false;
  Handle<Body> pressed_by_;
};

}  // namespace tess
