#include "engine/physics/trigger.hpp"

#include <algorithm>

#include "engine/physics/space.hpp"
#include "engine/physics/world.hpp"

namespace tess {

Trigger::Trigger(std::string_view name) : Body(name) {
  set_layer(0);
}

bool Trigger::holds(const Body& body) const {
  return std::ranges::any_of(inside_, [&](const Handle<Body>& one) { return one == &body; });
}

void Trigger::set_watching(bool watching) {
  watching_ = watching;
  if (!watching) inside_.clear();
}

// It is no body for Bullet: the world looks around it after each step.
void Trigger::kind_entered() {
  Node3D::kind_entered();
  World::current().triggers_.push_back(this);
}

void Trigger::kind_leaving() {
  std::erase(World::current().triggers_, this);
  inside_.clear();
  Node3D::kind_leaving();
}

}  // namespace tess
