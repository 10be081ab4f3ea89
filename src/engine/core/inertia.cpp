/*
 * Reckons volume, centre and second moments of solids, and turns them into inertia tensors. The
 * second moments are held about the solid's own centre and without mass, so solids can be moved
 * and added first, and `inertia` brings in mass and reference point last.
 */
#include "engine/core/inertia.hpp"

namespace tess {

namespace {

Basis diagonal(double x, double y, double z) {
  return {Vec3{x, 0, 0}, Vec3{0, y, 0}, Vec3{0, 0, z}};
}

}  // namespace

Solid Solid::box(const Vec3& size) {
  const double volume = size.x * size.y * size.z;
  const Vec3 square = size * size * (volume / 12);
  return {volume, Vec3{}, diagonal(square.x, square.y, square.z)};
}

Solid Solid::cylinder(double radius, double height) {
  const double volume = PI * radius * radius * height;
  // The axis runs along y: a disc gives r²/4 in x and z, the height h²/12 in y.
  const double across = volume * radius * radius / 4;
  return {volume, Vec3{}, diagonal(across, volume * height * height / 12, across)};
}

// Every triangle spans a tetrahedron with a point near the solid, so that little
// is lost when the solid stands far from the origin.
Solid Solid::closed(std::span<const Vec3> triangles) {
  Solid solid;
  if (triangles.size() < 3) return solid;
  const Vec3 apex = triangles[0];
  Vec3 first{0.0};
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const Vec3 a = triangles[i] - apex, b = triangles[i + 1] - apex, c = triangles[i + 2] - apex;
    const double volume = dot(a, cross(b, c)) / 6;
    const Vec3 sum = a + b + c;
    solid.volume += volume;
    first += sum * (volume / 4);
    // Second moment of a tetrahedron with one corner at the apex, which adds nothing as it is the
    // zero vector here.
    solid.spread += (glm::outerProduct(a, a) + glm::outerProduct(b, b) + glm::outerProduct(c, c) +
                     glm::outerProduct(sum, sum)) *
                    (volume / 20);
  }
  // Sheets and lists wound inside out end here, before the division.
  if (solid.volume <= 0) return {};
  const Vec3 center = first / solid.volume;
  // Gathered about the apex so far; this shifts it to the centre.
  solid.spread -= glm::outerProduct(center, center) * solid.volume;
  solid.center = apex + center;
  return solid;
}

Basis Solid::inertia(double mass, const Vec3& about) const {
  if (volume <= 0) return Basis{0.0};
  const Vec3 lever = center - about;
  const Basis each = spread / volume + glm::outerProduct(lever, lever);
  const double trace = each[0][0] + each[1][1] + each[2][2];
  // Turns second moments into inertia: the x entry becomes yy + zz, and the products change sign.
  return (Basis{trace} - each) * mass;
}

Solid transformed(const Solid& solid, const Transform& pose) {
  // Absolute, so that a mirroring pose keeps the volume positive.
  const double scale = std::abs(glm::determinant(pose.basis));
  return {solid.volume * scale, pose * solid.center,
          pose.basis * solid.spread * glm::transpose(pose.basis) * scale};
}

Solid operator+(const Solid& a, const Solid& b) {
  const double volume = a.volume + b.volume;
  if (volume <= 0) return {};
  const Vec3 gap = b.center - a.center;
  // Volumes 1 and 3 with a gap of 4 put the centre 3 from a, and the shift adds 16 · 3/4 = 12, the
  // same as 1·3² + 3·1².
  return {volume, a.center + gap * (b.volume / volume),
          a.spread + b.spread + glm::outerProduct(gap, gap) * (a.volume * b.volume / volume)};
}

}  // namespace tess
