/*
 * Turns chosen planes of an armour solid into flat-shaded triangles, leaving out planes that have
 * no wall.
 */
#include "vehicle/model/armor/hull_art.hpp"

namespace tess::HullArt {

MeshSurface face_mesh(const ArmorSolid& solid, std::span<const int> planes, bool from_inside) {
  MeshSurface surface;
  for (const int index : planes) {
    const ArmorFace* wall = solid.face(index);
    if (!wall) continue;
    const Vec3 normal = solid.planes[index].normal * (from_inside ? -1.0 : 1.0);
    // A fan from the first point, which needs convex walls: five points give three triangles,
    // fewer than three give none.
    for (std::size_t i = 2; i < wall->points.size(); ++i) {
      const Vec3 &a = wall->points[0], &b = wall->points[i - 1], &c = wall->points[i];
      if (from_inside)
        add_triangle(surface, a, b, c);
      else
        add_triangle(surface, a, c, b);
      surface.normals.insert(surface.normals.end(), 3, normal);
    }
  }
  return surface;
}

}  // namespace tess::HullArt
