#pragma once

// How the ground bears a spring on a body: what tracks and road wheels share of their physics.

#include "engine/physics/rigid_body.hpp"
#include "engine/physics/world.hpp"
#include "vehicle/running/contact.hpp"

namespace tess::Contact {

// What the spring answers to the ground at `hit`. Its alignment, its speed and its mobility are found
// here; `nominal` is what it carries at rest, kg. Below a frozen body only the spring presses: of a copy
// that follows its original nobody knows how fast it comes down.
Reaction bear(const RigidBody& body, const RayHit& hit, Suspension spring, double nominal, double seconds);

}  // namespace tess::Contact
