/*
 * Finds the modelled parts by name and answers either their shared mesh or a new copy of their
 * nodes. A box with the same usual bounds takes the place of a part that cannot be loaded, so
 * callers scale and place both alike. On smoothbore parts, mount() swaps materials for the
 * finishes listed here, matched by the material's name.
 */
#include "vehicle/model/guns/assets.hpp"

#include <map>

#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"

namespace tess::Assets {

namespace {

constexpr std::string_view STEEL = "assets/finish/coated-steel.png";

// A model without a mesh counts as missing, so callers have one null check to make.
ModelRef load(std::string_view name) {
  const ModelRef model = Model::load(model_file(name));
  return model && model->first_mesh() ? model : nullptr;
}

// What a part fills at its own size: barrels run ahead from their origin, rangefinders stand on it.
Box usual_bounds(std::string_view name) {
  // A barrel mounted with size {0.08, 0.08, 4} thus gets a box 0.16 m wide from z = -4 to z = 0.
  if (name.ends_with("_barrel")) return {{-1, -1, -1}, {1, 1, 0}};
  if (name.ends_with("_rangefinder")) return {{-0.5, 0, -0.5}, {0.5, 1, 0.5}};
  return {Vec3(-0.5), Vec3(0.5)};
}

MeshRef stand_in(std::string_view name) {
  static std::map<std::string, MeshRef, std::less<>> known;
  // A new name enters with a null mesh, which is filled in below; later calls find the finished
  // box.
  const auto [found, is_new] = known.try_emplace(std::string(name));
  if (is_new) {
    const Box box = usual_bounds(name);
    MeshSurface surface;
    Geometry::add_box(surface, box.size(), at(box.center()));
    found->second = Mesh::make(std::move(surface), Geometry::material(Geometry::VEHICLE_PAINT));
  }
  return found->second;
}

void repaint(MeshNode& node) {
  for (int i = 0; i < node.mesh->size(); ++i) {
    const MaterialRef& own = node.mesh->material(i);
    // The finish is set on the node and not in the mesh, which other copies may share. Materials
    // with unlisted names stay as they are.
    if (const MaterialRef finish = own ? smoothbore_finish(own->name) : nullptr)
      node.set_surface_material(i, finish);
  }
}

}  // namespace

std::string model_file(std::string_view name) {
  return "assets/gun_system/" + std::string(name) + ".glb";
}

MeshRef mesh(std::string_view name) {
  const ModelRef model = load(name);
  return model ? model->first_mesh() : stand_in(name);
}

Node3D& mount(Node& parent, std::string_view name, const Vec3& size, const Vec3& at) {
  const ModelRef model = load(name);
  Node3D& root = parent.add(model ? model->make_nodes() : std::make_unique<MeshNode>(stand_in(name)));
  if (name.starts_with("smoothbore_")) {
    // The root may be a mesh itself, so it is looked at as well as the nodes below it.
    if (auto* node = dynamic_cast<MeshNode*>(&root)) repaint(*node);
    for (MeshNode* node : root.below<MeshNode>())
      if (node->mesh) repaint(*node);
  }
  root.set_scale(size);
  root.set_position(at);
  return root;
}

MaterialRef smoothbore_finish(std::string_view material) {
  struct Look {
    std::string_view name, color;
    double repeat, metallic, roughness;  // without a repeat it has no texture
  };
  constexpr Look LOOKS[] = {
      {"Olive baked enamel", "747a64", 2.0, 0.24, 0.77}, {"Phosphated steel", "484f46", 2.7, 0.28, 0.75},
      {"Machined collars", "777b6c", 0, 0.31, 0.67},     {"Dark woven sleeve", "4f5448", 2.7, 0.02, 0.92},
      {"Blackened recess", "30362f", 0, 0.18, 0.81},     {"Chamber witness mark", "8b795b", 0, 0.27, 0.72},
  };
  // Made at the first call. The names kept are views of string literals, so they outlive LOOKS,
  // which is local to the call.
  static const auto finishes = [&] {
    std::vector<std::pair<std::string_view, MaterialRef>> made;
    for (const Look& look : LOOKS) {
      const Color color = hex_color(look.color);
      made.emplace_back(look.name, look.repeat > 0
                                       ? Geometry::finish(color, std::string(STEEL), look.repeat,
                                                          look.metallic, look.roughness, false)
                                       : Geometry::material(color, look.metallic, look.roughness));
    }
    return made;
  }();
  for (const auto& [name, finish] : finishes)
    if (name == material) return finish;
  return nullptr;
}

}  // namespace tess::Assets
