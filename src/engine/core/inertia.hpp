#pragma once

// How hard a body is to turn, from the shapes it is made of.

#include <span>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

// A shape around its own origin: volume (m³) and the sums of p and of p·pᵀ over it.
// It is all that inertia needs to know, whatever the mass and the centre of mass,
// so a body works it out once and keeps it.
struct Spread {
  double volume = 0;
  Vec3 first{0.0};
  Basis second{0.0};

  static Spread box(const Vec3& size);
  static Spread cylinder(double radius, double height);  // upright, along y
  static Spread sphere(double radius);
  static Spread hull(std::span<const Vec3> points);  // the convex hull of the points

  Spread placed(const Transform& pose) const;
  Spread& operator+=(const Spread& other);

  // The tensor (kg·m²) about `center`, in the axes of the shape, products of
  // inertia included; the mass is shared by volume. Zero without volume.
  Basis inertia(double mass, const Vec3& center) const;
};

struct MassShape {
  Spread spread;
  Transform pose;
};

Basis inertia_from_shapes(std::span<const MassShape> shapes, double mass, const Vec3& center);
Basis inverse_inertia(const Basis& tensor);  // zero for a tensor that cannot be inverted

}  // namespace tess
