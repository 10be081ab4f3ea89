#include "engine/core/inertia.hpp"

#include "engine/core/geometry.hpp"

namespace tess {

namespace {
Basis diagonal(const Vec3& v) {
  return {Vec3{v.x, 0, 0}, Vec3{0, v.y, 0}, Vec3{0, 0, v.z}};
}
}  // namespace

Spread Spread::box(const Vec3& size) {
  const double volume = size.x * size.y * size.z;
  return {volume, {}, diagonal(size * size * (volume / 12))};
}

Spread Spread::cylinder(double radius, double height) {
  const double volume = PI * radius * radius * height, across = radius * radius / 4;
  return {volume, {}, diagonal(Vec3{across, height * height / 12, across} * volume)};
}

Spread Spread::sphere(double radius) {
  const double volume = PI * radius * radius * radius * 4 / 3;
  return {volume, {}, diagonal(Vec3{radius * radius * volume / 5})};
}

Spread Spread::hull(std::span<const Vec3> points) {
  const auto triangles = convex_hull(points);
  if (triangles.empty()) return {};
  // Tetrahedra from one of the corners, so that a far-off hull loses no digits.
  const Vec3 base = triangles[0];
  Spread sum;
  for (size_t i = 0; i < triangles.size(); i += 3) {
    const Vec3 a = triangles[i] - base, b = triangles[i + 1] - base, c = triangles[i + 2] - base;
    const double volume = dot(a, cross(b, c)) / 6;
    const Vec3 corners = a + b + c;
    sum.volume += volume;
    sum.first += corners * (volume / 4);
    sum.second += (glm::outerProduct(corners, corners) + glm::outerProduct(a, a) + glm::outerProduct(b, b) +
                   glm::outerProduct(c, c)) *
                  (volume / 20);
  }
  return sum.placed(at(base));
}

Spread Spread::placed(const Transform& pose) const {
  const double scale = std::abs(glm::determinant(pose.basis));
  const Vec3 turned = pose.basis * first, shift = pose.origin;
  return {volume * scale, (turned + shift * volume) * scale,
          (pose.basis * second * glm::transpose(pose.basis) + glm::outerProduct(turned, shift) +
           glm::outerProduct(shift, turned) + glm::outerProduct(shift, shift) * volume) *
              scale};
}

Spread& Spread::operator+=(const Spread& other) {
  volume += other.volume;
  first += other.first;
  second += other.second;
  return *this;
}

Basis Spread::inertia(double mass, const Vec3& center) const {
  if (!(volume > 0)) return Basis{0.0};
  const Basis about = placed(at(-center)).second * (mass / volume);
  return diagonal(Vec3{about[0].x + about[1].y + about[2].z}) - about;
}

Basis inertia_from_shapes(std::span<const MassShape> shapes, double mass, const Vec3& center) {
  Spread sum;
  for (const MassShape& shape : shapes) sum += shape.spread.placed(shape.pose);
  return sum.inertia(mass, center);
}

Basis inverse_inertia(const Basis& tensor) {
  const double determinant = glm::determinant(tensor);
  return determinant > 0 ? glm::inverse(tensor) : Basis{0.0};
}

}  // namespace tess
