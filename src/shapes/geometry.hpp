#pragma once

// The toolkit for building things to look at in code: shared materials, meshes,
// boxes and cylinders as nodes, one mesh made of many, and boxes to stand on.

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"
#include "engine/physics/body.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/light_nodes.hpp"

namespace tess::Geometry {

inline const Color VEHICLE_PAINT = hex_color("777d63");

// ---- Materials. Whoever asks for the same look gets the same one: copy it before changing it.

MaterialRef material(const Color& color, double metallic = 0, double roughness = 0.85);
// Textured along all three axes, `repeat` times a metre; in the world's space or the object's own.
MaterialRef finish(const Color& color, const std::string& texture, double repeat, double metallic,
                   double roughness, bool world_anchored = true);

// ---- Nodes

MeshNode& mesh(Node& parent, std::string_view name, MeshRef shape, MaterialRef paint, const Vec3& at = {});
MeshNode& box(Node& parent, std::string_view name, const Vec3& size, const Vec3& at, MaterialRef paint);
MeshNode& cylinder(Node& parent, std::string_view name, double radius, double height, const Vec3& at,
                   MaterialRef paint, int sides = 14);  // upright

// A box that is solid too; its visible part is the child "Surface".
StaticBody& body(Node& parent, std::string_view name, const Vec3& size, const Vec3& at, MaterialRef paint,
                 const Angles& turned = {});

// ---- Rings

// Lies flat around the y axis. Teeth stand on its outer rim or, `inward`, in the bore.
struct Annulus {
  double outer = 0, inner = 0, height = 0;  // radii, m
  int teeth = 0;
  bool inward = false;
  Vec2 outer_axes{1.0};  // stretch the outer rim alone along x and z
};
MeshSurface annulus(const Annulus& ring);

// A solid of revolution about the z axis, from its rear (+z) to its front, smooth
// around each band. A profile that turns back makes a hollow.
struct Station {
  double radius = 0, z = 0;
  Color color = {1, 1, 1};  // of the band that ends here
};
MeshSurface lathe(std::span<const Station> stations, int sides);

// ---- Many meshes as one

void add_box(MeshSurface& surface, const Vec3& size, const Transform& pose);

// With a surface for each material.
class Batches {
 public:
  void add(const Mesh& source, const Transform& pose, const MaterialRef& paint = {});  // null: its own
  MeshRef mesh() const;

 private:
  std::vector<std::pair<MaterialRef, MeshSurface>> surfaces_;
};

// ---- A simple hull: a box that narrows towards its ends and its roof. It stands in for a vehicle where no
// compiled design is at hand; in the game there always is one.

// Corner i is on the roof when bit 2 is set, at the rear for bit 1, to the right for bit 0.
std::array<Vec3, 8> hull_corners(const Dict& hull);
MeshSurface hull_mesh(const std::array<Vec3, 8>& corners);

// ---- Light for a whole scene: a workshop, or the open field

struct Scenery {
  EnvironmentNode& surroundings;
  SunNode& sun;
};
Scenery paint_world(Node& root, bool indoor);

}  // namespace tess::Geometry
