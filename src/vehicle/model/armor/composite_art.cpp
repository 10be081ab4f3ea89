/*
 * Makes one coloured mesh from the solids of a composite module, whole or cut open at a plane.
 * `mesh` walks through their faces, three points to a triangle. For a cut it clips each triangle,
 * then closes the opening with a lighter polygon that `cap` finds for each convex cell. Whole
 * triangles, clipped ones and caps are all convex, so `add_polygon` can fan them out from their
 * first corner.
 */
#include "vehicle/model/armor/composite_art.hpp"

#include <algorithm>

#include "vehicle/structure/free.hpp"

namespace tess::CompositeArt {

using namespace Composite;

namespace {

Color color_of(const Run& solid, View view) {
  if (view == View::CASING) return hex_color("8e927c");
  const bool known = solid.layer && solid.layer->material;
  return hex_color((known ? solid.layer->material : Materials::find("rolled"))->color);
}

void add_polygon(MeshSurface& surface, std::span<const Vec3> polygon, const Vec3& normal,
                 const Color& color) {
  // The later corner goes in first, which reverses the winding: corners 0 1 2 3 become 0 2 1 and 0
  // 3 2. Fewer than three corners, as when clipping leaves nothing, add no triangle.
  for (std::size_t i = 1; i + 1 < polygon.size(); ++i) {
    for (const Vec3& corner : {polygon[0], polygon[i + 1], polygon[i]}) {
      surface.positions.push_back(corner);
      surface.normals.push_back(normal);
      surface.colors.push_back(color);
    }
  }
}

// Where a plane cuts a convex prism; counter-clockwise seen from the plane's front.
std::vector<Vec3> cap(std::span<const Vec3> cell, const Plane& plane) {
  constexpr double SAME = 0.0001;  // m
  // A cell lists one end of the prism and then the other in the same order, so corner i is joined
  // to corner count + i.
  const std::size_t count = cell.size() / 2;
  std::vector<Vec3> points;
  const auto cut = [&](const Vec3& a, const Vec3& b) {
    const double from = plane.distance(a), to = plane.distance(b);
    // Skips edges on one side of the plane. Equal distances mean an edge parallel to it, which
    // would divide by zero below.
    if (from == to || from * to > 0) return;
    // With distances of 0.03 and -0.01 the point lies 0.75 of the way from a to b.
    const Vec3 point = a + (b - a) * (from / (from - to));
    const auto same = [&](const Vec3& other) { return distance(point, other) < SAME; };
    // A plane through a corner meets several edges in the same point, which must count once.
    if (std::ranges::none_of(points, same)) points.push_back(point);
  };
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t next = (i + 1) % count;
    cut(cell[i], cell[next]);
    cut(cell[count + i], cell[count + next]);
    cut(cell[i], cell[count + i]);
  }
  if (points.size() < 3) return {};
  const Vec3 center = Free::center(points);
  const Basis basis = Free::basis_for(plane.normal);
  const auto angle = [&](const Vec3& point) {
    return std::atan2(dot(point - center, basis[1]), dot(point - center, basis[0]));
  };
  // The edges were cut in no useful order. Going round the centre by angle gives a proper outline,
  // because the section of a convex cell is convex.
  std::ranges::sort(points, {}, angle);
  return points;
}

}  // namespace

MeshRef mesh(std::span<const Run> solids, View view) {
  std::optional<Plane> section;
  if (view == View::CUT_ACROSS) section = Plane{RIGHT, 0};
  if (view == View::CUT_ALONG) section = Plane{UP, 0};
  MeshSurface surface;
  for (const Run& solid : solids) {
    const Color color = color_of(solid, view);
    for (std::size_t i = 0; i + 2 < solid.faces.size(); i += 3) {
      const auto triangle = std::span(solid.faces).subspan(i, 3);
      const Vec3 normal = Free::normal(triangle);
      if (section)
        add_polygon(surface, Free::clip(triangle, *section), normal, color);
      else
        add_polygon(surface, triangle, normal, color);
    }
    for (std::size_t i = 0; section && i < solid.convexes.size(); ++i)
      add_polygon(surface, cap(solid.convexes[i], *section), section->normal, color.lightened(0.14));
  }
  return surface.positions.empty() ? nullptr : Mesh::make(std::move(surface));
}

}  // namespace tess::CompositeArt
