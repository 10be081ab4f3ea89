/*
 * Completes the caller's spring, passed by value, with what the contact point tells and leaves the
 * force to suspension().
 */
#include "vehicle/simulation/bearing.hpp"

namespace tess::Contact {

Reaction bear(const RigidBody& body, const RayHit& hit, Suspension spring, double nominal, double seconds) {
  spring.alignment = dot(hit.normal, body.world().basis[1]);
  // Below a frozen body, speed and mobility stay as the caller passed them.
  if (!body.frozen()) {
    spring.normal_speed = dot(body.velocity_at(hit.point), hit.normal);
    spring.step_mobility = seconds * mobility(hit.point - body.world_center(), hit.normal,
                                              body.inverse_inertia(), body.mass(), nominal);
  }
  return suspension(spring);
}

}  // namespace tess::Contact
