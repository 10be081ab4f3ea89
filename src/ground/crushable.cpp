#include "ground/crushable.hpp"

#include "engine/physics/world.hpp"

namespace tess {

namespace {

constexpr double REACH = 0.05, STEPS = 2;  // around a vehicle: m, and so far ahead of it
constexpr double HULL = 1;                 // m of height about its middle

}  // namespace

Crushable::Crushable(const Vec3& size, SurfaceKind surface) : size_(size) {
  add_shape(Shape::box(size), at(UP * (size.y / 2)));
  set_layer(Layers::SUPPORT | Layers::CRUSHABLE);
  set_mask(0);
  surface_marks(*this).surface = surface;
}

void Crushable::flatten() {
  if (std::exchange(flat_, true)) return;
  size_.y *= LEFT;
  colliders().front()->free();
  add_shape(Shape::box(size_), at(UP * (size_.y / 2)));
  set_layer(Layers::prop(size_.y));
  flattened.emit();
}

// Before its wheels get there: they would climb what still stands.
void Crushable::give_way(const RigidBody& vehicle, const Vec2& outline, double seconds) {
  const Vec3 ahead = vehicle.linear_velocity() * (STEPS * seconds);
  const Vec3 room(outline.x + 2 * REACH, HULL, outline.y + 2 * REACH);
  Body* met = World::current().in_box(room, at(ahead) * vehicle.world(), Layers::CRUSHABLE);
  if (auto* thing = dynamic_cast<Crushable*>(met)) thing->flatten();
}

}  // namespace tess
