#include "vehicle/model/outfit/sights_art.hpp"

#include <map>
#include <optional>

#include "engine/render/model.hpp"
#include "vehicle/outside/sights.hpp"

namespace tess::SightsArt {

using namespace Sights;

namespace {

// How far a simpler model may be off: nobody sees so much of a sight from 24 m on, and from 70 m.
constexpr std::array<double, LEVELS> OFF{0.0, 0.05, 0.15};  // shares of its size

// A level that is missing shows as the full model.
MeshRef mesh(std::string_view kind, int level) {
  const ModelRef model = Model::load(model_file(kind, level));
  if (model || level == 0) return model ? model->first_mesh() : nullptr;
  return mesh(kind, 0);
}

// Adds another model's surface as one that is shown from afar.
void add_level(MeshSurface& surface, const MeshSurface& simple, double from) {
  const auto first = std::uint32_t(surface.positions.size());
  const auto add_form = [&](double error, std::vector<std::uint32_t> corners) {
    for (std::uint32_t& corner : corners) corner += first;
    surface.reduced.push_back({error, std::move(corners)});
  };
  std::erase_if(surface.reduced, [&](const MeshSurface::Reduced& form) { return form.error >= from; });
  std::vector<std::uint32_t> corners;
  for (std::size_t i = 0; i < simple.corner_count(); ++i) corners.push_back(simple.corner(i));
  add_form(from, std::move(corners));
  for (const MeshSurface::Reduced& form : simple.reduced)
    if (form.error > from) add_form(form.error, form.indices);
  MeshSurface::Reduced whole;
  for (std::size_t i = 0; i < surface.corner_count(); ++i) whole.indices.push_back(surface.corner(i));
  add_surface(surface, simple);
  surface.indices = std::move(whole.indices);
}

// All three levels at once, so that a sight is one thing to draw.
MeshRef battle_mesh(std::string_view kind) {
  static std::map<std::string, MeshRef, std::less<>> known;
  if (const auto found = known.find(kind); found != known.end()) return found->second;
  const MeshRef near = mesh(kind, 0);
  MeshRef& all = known[std::string(kind)];
  if (!near) return all;
  all = Mesh::make();
  for (int i = 0; i < near->size(); ++i) {
    MeshSurface surface = near->surface(i);
    for (int level = 1; level < LEVELS; ++level) {
      const MeshRef simple = mesh(kind, level);
      MeshSurface same;  // nothing when that model has none of the paint
      for (int k = 0; k < simple->size(); ++k)
        if (simple->material(k)->name == near->material(i)->name) same = simple->surface(k);
      add_level(surface, same, OFF[level]);
    }
    all->add(std::move(surface), near->material(i));
  }
  return all;
}

std::optional<Vec3> find_eye(const Model::Part& part, const Transform& above) {
  const Transform pose = above * part.pose;
  if (part.name == "SightEye") return pose.origin;
  for (const Model::Part& below : part.parts)
    if (const std::optional<Vec3> eye = find_eye(below, pose)) return eye;
  return {};
}

// Of the device in unit size.
Vec3 eye_point(std::string_view kind) {
  const ModelRef model = Model::load(model_file(kind, 0));
  const std::optional<Vec3> eye = model ? find_eye(model->root(), {}) : std::nullopt;
  return eye.value_or(Vec3(0, 0.6, -0.54));
}

void paint_enamel(MeshNode& node, const MaterialRef& paint) {
  if (!node.mesh) return;
  for (int i = 0; i < node.mesh->size(); ++i) {
    const MaterialRef& own = node.mesh->material(i);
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
  MeshNode& body = parent.add<MeshNode>("Sight body", battle ? battle_mesh(kind) : mesh(kind, 0));
  body.set_scale(size);
  paint_enamel(body, paint);
  Node3D& axis = parent.add<Node3D>("Observation axis");
  axis.set_position(eye_point(kind) * size);
  return axis;
}

void resize(Node& parent, Node3D& axis, std::string_view kind, const Vec3& size) {
  for (MeshNode* body : parent.below<MeshNode>()) body->set_scale(size);
  axis.set_position(eye_point(kind) * size);
}

}  // namespace tess::SightsArt
