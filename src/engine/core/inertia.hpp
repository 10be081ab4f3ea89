#pragma once

// How mass lies in solids (moments of inertia): what a rigid body and the engineering figures need.
//
//   Solid all = transformed(Solid::box(size), pose) + transformed(Solid::cylinder(r, h), other);
//   Basis tensor = all.inertia(mass, center);
//
// Keep the sum: mass and centre may then change every step at no cost.

#include <span>

#include "engine/core/math.hpp"

namespace tess {

struct Solid {
  double volume = 0;  // m³
  Vec3 center{0.0};   // of the volume, m
  Basis spread{0.0};  // ∫ r·rᵀ over the volume, r taken from the centre, m⁵

  static Solid box(const Vec3& size);
  static Solid cylinder(double radius, double height);   // upright
  static Solid closed(std::span<const Vec3> triangles);  // counter-clockwise seen from outside

  // The tensor with its products, kg·m², about any point when `mass` fills the
  // volume evenly; zero without volume.
  Basis inertia(double mass, const Vec3& about) const;
};

Solid transformed(const Solid& solid, const Transform& pose);
Solid operator+(const Solid& a, const Solid& b);  // where they overlap, both count

}  // namespace tess
