#pragma once

// What bodies are made of (collision shapes): solids and surfaces in their own frame.
//
// A Shape is a light handle to something that never changes. Making one may take
// long, copying it costs nothing: keep shapes and give them to as many bodies as
// you like.

#include <memory>
#include <span>

#include "engine/core/geometry.hpp"
#include "engine/core/height_grid.hpp"
#include "engine/core/inertia.hpp"

namespace tess {

namespace bullet {
struct Form;
}

class Shape {
 public:
  Shape() = default;  // none

  // Solids. A box and a cylinder are centred on their origin, the cylinder stands upright.
  static Shape box(const Vec3& size);
  static Shape cylinder(double radius, double height);
  static Shape hull(std::span<const Vec3> points);  // the convex hull; what is flat gets 2 mm of body

  // Surfaces, for static bodies. Their front is where triangles wind clockwise and the sky.
  static Shape mesh(std::span<const Vec3> triangles);
  static Shape field(HeightGrid heights);

  explicit operator bool() const { return form_ != nullptr; }
  bool operator==(const Shape&) const = default;  // the very same one

  const Box& bounds() const;
  const Solid& solid() const;  // volume and how it lies; nothing for surfaces

  // Stretched along its own axes; negative factors mirror. A cylinder whose sides
  // are stretched unevenly becomes a hull, a height field can't be stretched.
  Shape scaled(const Vec3& factors) const;

  const bullet::Form& form() const { return *form_; }  // for the physics room

 private:
  explicit Shape(std::shared_ptr<const bullet::Form> form) : form_(std::move(form)) {}
  std::shared_ptr<const bullet::Form> form_;
};

}  // namespace tess
