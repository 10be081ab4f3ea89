/*
 * Builds an observation device from its model files, one per level of detail, and puts a node at
 * its eye. The models are in unit size: build and resize scale both the bodies and the eye point
 * by the same size, so the two stay together.
 */
#include "vehicle/model/sights_art.hpp"

#include <optional>

#include "engine/render/model.hpp"
#include "vehicle/outside/sights.hpp"

namespace tess::Sights {

namespace {

constexpr std::array<VisibleRange, LEVELS> RANGES{{{0, 24}, {24, 70}, {70, 0}}};  // m, by level of detail

// A level that is missing shows as the full model.
MeshRef mesh(std::string_view kind, int level) {
  const ModelRef model = Model::load(model_file(kind, level));
  // Level 0 has nothing to fall back on and may give null, which also ends the recursion.
  if (model || level == 0) return model ? model->first_mesh() : nullptr;
  return mesh(kind, 0);
}

// Goes depth first and multiplies the poses on the way down, so the point is in the space of the
// whole model. The first part of that name wins.
std::optional<Vec3> find_eye(const Model::Part& part, const Transform& above) {
  const Transform pose = above * part.pose;
  if (part.name == "SightEye") return pose.origin;
  for (const Model::Part& below : part.parts) {
    if (const auto eye = find_eye(below, pose)) return eye;
  }
  return {};
}

// Of the device in unit size.
Vec3 eye_point(std::string_view kind) {
  const ModelRef model = Model::load(model_file(kind, 0));
  const auto eye = model ? find_eye(model->root(), {}) : std::nullopt;
  // Stands in where the model or its eye part is missing; at a size of 0.5 it ends up 0.3 high and
  // at -0.27 along z.
  return eye.value_or(Vec3(0, 0.6, -0.54));
}

void paint_enamel(MeshNode& node, const MaterialRef& paint) {
  if (!node.mesh) return;
  for (int i = 0; i < node.mesh->size(); ++i) {
    const MaterialRef& own = node.mesh->material(i);
    // Set on the node, not in the mesh, which other nodes may show in another paint.
    if (own && own->name == "Sight enamel") node.set_surface_material(i, paint);
  }
}

}  // namespace

std::string model_file(std::string_view kind, int level) {
  std::string file = std::string(PATH) + std::string(kind);
  if (level > 0) file += "_lod" + std::to_string(level);
  return file + ".glb";
}

Node3D& build(Node& parent, std::string_view kind, const Vec3& size, const MaterialRef& paint, bool battle) {
  // Outside battle there is just the full model, without a range, so it shows at every distance.
  for (int level = 0; level < (battle ? int(RANGES.size()) : 1); ++level) {
    const std::string name = level == 0 ? "Sight body" : "Sight LOD " + std::to_string(level);
    auto& body = parent.add<MeshNode>(name, mesh(kind, level));
    body.set_scale(size);
    if (battle) body.range = RANGES[level];
    paint_enamel(body, paint);
  }
  auto& axis = parent.add<Node3D>("Observation axis");
  axis.set_position(eye_point(kind) * size);
  return axis;
}

void resize(Node& parent, Node3D& axis, std::string_view kind, const Vec3& size) {
  for (MeshNode* body : parent.below<MeshNode>()) body->set_scale(size);
  axis.set_position(eye_point(kind) * size);
}

}  // namespace tess::Sights
