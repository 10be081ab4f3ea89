#pragma once

// A height field as Bullet sees it, and how bodies rest on it.
//
// Bullet would take the ground for loose triangles: a thin plate that has sunk in by
// more than half its thickness in one step would be pushed out downwards. Here the
// ground is solid below its surface, and pushes up however deep something went.

#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>
#include <BulletCollision/CollisionShapes/btConcaveShape.h>

#include "engine/core/geometry.hpp"
#include "engine/core/height_grid.hpp"

namespace tess::bullet {

class FieldSurface : public btConcaveShape {
 public:
  FieldSurface(const HeightGrid& field, const Box& bounds);  // both must outlive it

  const HeightGrid& field() const { return field_; }
  double highest(const Rect& area) const;  // sample there; −INF outside the grid
  struct Cells {
    int left, top, right, bottom;  // samples, both ends included
  };
  Cells samples_in(const Rect& area) const;

  void processAllTriangles(btTriangleCallback* callback, const btVector3& low,
                           const btVector3& high) const override;
  void getAabb(const btTransform& pose, btVector3& low, btVector3& high) const override;
  void calculateLocalInertia(btScalar, btVector3& inertia) const override { inertia.setZero(); }
  void setLocalScaling(const btVector3&) override {}
  const btVector3& getLocalScaling() const override;
  const char* getName() const override { return "height field"; }

 private:
  const HeightGrid& field_;
  const Box& bounds_;
};

// Teaches the dispatcher how compound bodies meet height fields.
void add_field_contacts(btCollisionDispatcher& dispatcher);

}  // namespace tess::bullet
