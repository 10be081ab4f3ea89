/*
 * Makes the shared materials and the nodes that models are put together from. Materials come from
 * caches keyed by the values that go into them, so equal requests can share one object. The node
 * helpers end in mesh(), which names and places a node and hands it to its parent; body() adds a
 * shape to collide with. Batches gathers the surfaces of many meshes by material into a single
 * mesh.
 */
#include "vehicle/model/geometry.hpp"

#include <algorithm>
#include <tuple>

#include "engine/core/cache.hpp"
#include "engine/render/shapes.hpp"

namespace tess::Geometry {

namespace {

using Parts = std::array<double, 4>;

Parts parts(const Color& color) {
  return {color.r, color.g, color.b, color.a};
}

}  // namespace

// What is answered may be in use on other parts too, so changing it in place would change them as
// well.
MaterialRef material(const Color& color, double metallic, double roughness) {
  static Cache<std::tuple<Parts, double, double>, MaterialRef> known(384);
  return known.get({parts(color), metallic, roughness}, [&] {
    return Material::make({.albedo = color, .metallic = metallic, .roughness = roughness});
  });
}

MaterialRef finish(const Color& color, const std::string& texture, double repeat, double metallic,
                   double roughness, bool world_anchored) {
  // Each argument is in the key; one left out would hand a later caller the finish of an earlier
  // one.
  static Cache<std::tuple<Parts, std::string, double, double, double, bool>, MaterialRef> known(96);
  return known.get({parts(color), texture, repeat, metallic, roughness, world_anchored}, [&] {
    return Material::make(
        {.albedo = color,
         .albedo_texture = Texture::load(texture, {.filter = Texture::Filter::MIPMAPS, .repeat = true}),
         .metallic = metallic,
         .roughness = roughness,
         .mapping = world_anchored ? Material::Mapping::WORLD : Material::Mapping::OBJECT,
         .uv_scale = Vec3(repeat)});
  });
}

MeshNode& mesh(Node& parent, std::string_view name, MeshRef shape, MaterialRef paint, const Vec3& at) {
  // The parent takes ownership, so the reference answered lives no longer than the node does
  // there.
  auto node = std::make_unique<MeshNode>(std::move(shape), std::move(paint));
  node->set_name(name);
  node->set_position(at);
  return parent.add(std::move(node));
}

MeshNode& box(Node& parent, std::string_view name, const Vec3& size, const Vec3& at, MaterialRef paint) {
  return mesh(parent, name, Mesh::make(Shapes::box(size)), std::move(paint), at);
}

MeshNode& cylinder(Node& parent, std::string_view name, double radius, double height, const Vec3& at,
                   MaterialRef paint, int sides) {
  const Shapes::Cylinder shape{.bottom = radius, .top = radius, .height = height, .sides = sides};
  return mesh(parent, name, Mesh::make(Shapes::cylinder(shape)), std::move(paint), at);
}

StaticBody& body(Node& parent, std::string_view name, const Vec3& size, const Vec3& at, MaterialRef paint,
                 const Angles& turned) {
  auto node = std::make_unique<StaticBody>(name);
  node->set_pose(pose(at, turned));
  node->add_shape(Shape::box(size));
  // Drawn at the body's origin with the size of its shape, so what is seen and what is touched
  // move together.
  box(*node, "Surface", size, {}, std::move(paint));
  return parent.add(std::move(node));
}

void Batches::add(const Mesh& source, const Transform& pose, const MaterialRef& paint) {
  for (int i = 0; i < source.size(); ++i) {
    // A given paint overrules the mesh's own materials and brings all its surfaces into one batch.
    // Without it, two meshes of steel and brass give two batches, not four.
    const MaterialRef& shown = paint ? paint : source.material(i);
    auto batch = std::ranges::find(surfaces_, shown, &std::pair<MaterialRef, MeshSurface>::first);
    if (batch == surfaces_.end()) batch = surfaces_.insert(batch, {shown, {}});
    add_surface(batch->second, source.surface(i), pose);
  }
}

MeshRef Batches::mesh() const {
  const MeshRef whole = Mesh::make();
  for (const auto& [paint, surface] : surfaces_) whole->add(surface, paint);
  return whole;
}

}  // namespace tess::Geometry
