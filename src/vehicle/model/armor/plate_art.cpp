/*
 * Draws a plain armour plate as parallel slabs, with spacer bars in the gaps between them and
 * fastener heads on the outermost one. For each layer, build() takes the triangles of the outer
 * face, extrudes them inward into a mesh, and returns the same corners with their shifted copies
 * for collision. Layer nodes are marked and added in the order of the returned volumes, so a
 * caller can match the two by counting.
 */
#include "vehicle/model/armor/plate_art.hpp"

#include "engine/render/shapes.hpp"
#include "engine/scene/marks.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/model/common/art_marks.hpp"

namespace tess::PlateArt {

using namespace Plate;

namespace {

constexpr double METALLIC = 0.35;

// A slab between its outer face and the same face moved inward. Faces are shaded
// smoothly over their bulge, the edges stay sharp.
MeshSurface slab_surface(const Dict& plate, int layer, std::span<const Vec3> face, const Vec3& inward) {
  MeshSurface surface;
  std::vector<int> groups;
  for (std::size_t i = 0; i + 2 < face.size(); i += 3) {
    // The two faces are wound oppositely, so that each looks out of the slab.
    add_triangle(surface, face[i], face[i + 2], face[i + 1]);
    add_triangle(surface, face[i] + inward, face[i + 1] + inward, face[i + 2] + inward);
    // One number per triangle, in the order they are added: 0 for the outer face, 1 for the inner
    // one, -1 for walls, which stay flat. Whoever adds triangles must add as many numbers.
    groups.insert(groups.end(), {0, 1});
  }
  // inward.z is negative, so this moves outward from the layer's middle: by 0.01 m for 20 mm.
  const double front = layer_center(plate, layer) - inward.z / 2;
  const bool curved = plate.real("curve") != 0;
  const Polygon corners = face.empty() ? Polygon() : outline(plate);
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Vec2 &from = corners[i], &to = corners[(i + 1) % corners.size()], middle = (from + to) / 2.0;
    const auto add_wall = [&](const Vec2& start, const Vec2& end) {
      const Vec3 a = point_at(plate, start, front), b = point_at(plate, end, front);
      add_quad(surface, a, b, b + inward, a + inward);
      groups.insert(groups.end(), {-1, -1});
    };
    // A single straight wall would cut across the bulge, so on curved plates each side bends at
    // its midpoint.
    if (curved) {
      add_wall(from, middle);
      add_wall(middle, to);
    } else {
      add_wall(from, to);
    }
  }
  make_smooth_normals(surface, groups);
  return surface;
}

void add_spacers(Node3D& parent, const Dict& plate, int layer, const MaterialRef& paint) {
  const double gap = plate.real("gap", 0.12), thickness = plate.real("thickness") / 1000;
  // The middle of the gap behind this layer: with a gap of 0.12 m, 20 mm plates and a centre at
  // 0.14 m, it lies at 0.07 m.
  const double depth = layer_center(plate, layer) - (gap + thickness) / 2;
  for (const double side : {-0.31, 0.31}) {
    Geometry::box(parent, "Armor spacer", {0.065, 0.71 * plate.real("height"), gap},
                  point_at(plate, {side, 0}, depth), paint);
  }
}

// Heads of bolts or rivets along all four edges.
void add_fasteners(Node3D& parent, const Dict& plate, const MaterialRef& paint) {
  constexpr double EDGE = 0.44, REACH = 0.34, INSET = 0.89;  // shares
  constexpr int BOLTED = 2;
  const int sides = plate.whole("joint") == BOLTED ? 6 : 10;
  const MeshSurface head = Shapes::cylinder({.bottom = 0.026, .top = 0.026, .height = 0.021, .sides = sides});
  // Heads are centred 8 mm above the outer face and are 21 mm high, so they sink 2.5 mm into it
  // and leave no slit.
  const double depth = layer_center(plate, layers(plate) - 1) + plate.real("thickness") / 2000 + 0.008;
  const Polygon corners = outline(plate);
  const Basis outward = rotation(RIGHT, PI / 2);
  MeshSurface heads;
  const auto add_head = [&](const Vec2& share) {
    add_surface(heads, head, {outward, point_at(plate, on_polygon(share, corners) * INSET, depth)});
  };
  const Cell count = fasteners(plate);
  // Five heads stand at -0.34, -0.17, 0, 0.17 and 0.34. The max avoids a division by zero when
  // there is just one.
  const auto along = [&](int i, int of) { return 2 * REACH * i / std::max(1, of - 1) - REACH; };
  for (const double edge : {-EDGE, EDGE}) {
    for (int i = 0; i < count.x; ++i) add_head({along(i, count.x), edge});
    for (int i = 0; i < count.y; ++i) add_head({edge, along(i, count.y)});
  }
  Geometry::mesh(parent, "Fasteners", Mesh::make(std::move(heads)), paint);
}

}  // namespace

std::vector<std::vector<Vec3>> build(Node3D& parent, const Dict& plate, const Color& tint) {
  const MaterialRef paint = Geometry::material(tint, METALLIC);
  const MaterialRef edge = Geometry::material(tint.darkened(0.22), METALLIC);
  const Vec3 inward{0, 0, -plate.real("thickness") / 1000};
  std::vector<std::vector<Vec3>> volumes;
  for (int layer = 0; layer < layers(plate); ++layer) {
    std::vector<Vec3> corners = slab_triangles(plate, layer);
    const MeshRef slab = Mesh::make(slab_surface(plate, layer, corners, inward));
    Geometry::mesh(parent, "Armor layer", slab, paint).marks().set(ArtMarks::ARMOR_LAYER, true);
    if (layer > 0) add_spacers(parent, plate, layer, edge);
    // The count is taken before the loop because the vector grows within it; otherwise the loop
    // would never end.
    for (std::size_t i = 0, face = corners.size(); i < face; ++i) corners.push_back(corners[i] + inward);
    volumes.push_back(std::move(corners));
  }
  if (plate.whole("joint") != 0) add_fasteners(parent, plate, edge);
  return volumes;
}

}  // namespace tess::PlateArt
