#pragma once

// The inside of a Shape, for this room only.

#include <BulletCollision/CollisionShapes/btConcaveShape.h>
#include <BulletCollision/CollisionShapes/btConvexShape.h>

#include <memory>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/physics/shape.hpp"

namespace tess::bullet {

// A ray in a shape's frame; places on it are shares of the way from 0 to 1.
struct LocalRay {
  Vec3 from, way;
  bool back_faces = true;    // surfaces also count from behind
  bool from_inside = false;  // a solid that holds the start counts, at the start
};

struct Touch {
  double share = 1;
  Vec3 normal{0.0};  // against the ray, of any length
};

// The corners and edges of a solid, for meeting the ground; round ones are faceted.
struct Outline {
  std::vector<Vec3> corners;
  std::vector<std::array<int, 2>> edges;
  std::vector<Plane> planes;
};

struct Form {
  Box bounds;
  Solid solid;
  Outline outline;  // empty for surfaces
  std::unique_ptr<btCollisionShape> native;

  virtual ~Form() = default;
  // Shortens `touch` to a nearer one and answers true, or leaves it alone.
  virtual bool meet(const LocalRay& ray, Touch& touch) const = 0;
  virtual Shape scaled(const Vec3& factors) const = 0;

  void set_native(std::unique_ptr<btCollisionShape> shape) {
    native = std::move(shape);
    native->setUserPointer(this);  // from Bullet's shape back to this
  }
  bool is_solid() const { return native->isConvex(); }
  const btConvexShape& convex() const { return static_cast<const btConvexShape&>(*native); }
  btConcaveShape& surface() const { return static_cast<btConcaveShape&>(*native); }
};

std::unique_ptr<Form> make_mesh(std::span<const Vec3> triangles);
std::unique_ptr<Form> make_field(HeightGrid heights);

inline btVector3 to_bullet(const Vec3& v) {
  return {btScalar(v.x), btScalar(v.y), btScalar(v.z)};
}
inline Vec3 from_bullet(const btVector3& v) {
  return {v.x(), v.y(), v.z()};
}
inline btMatrix3x3 to_bullet(const Basis& b) {  // rows from columns
  return {btScalar(b[0].x), btScalar(b[1].x), btScalar(b[2].x), btScalar(b[0].y), btScalar(b[1].y),
          btScalar(b[2].y), btScalar(b[0].z), btScalar(b[1].z), btScalar(b[2].z)};
}
inline Basis from_bullet(const btMatrix3x3& m) {
  return {from_bullet(m.getColumn(0)), from_bullet(m.getColumn(1)), from_bullet(m.getColumn(2))};
}
inline btTransform to_bullet(const Transform& t) {
  return btTransform(to_bullet(t.basis), to_bullet(t.origin));
}
inline Transform from_bullet(const btTransform& t) {
  return {from_bullet(t.getBasis()), from_bullet(t.getOrigin())};
}

}  // namespace tess::bullet
