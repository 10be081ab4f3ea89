/*
 * Turns a wheel's record into a mesh ready to be scaled to its size. mesh_for gets the file from
 * model_file and the model from a store that lasts the whole run; if the record wants another gap
 * or tyre thickness, it bends a copy of the vertices and caches that as well. Equal wishes
 * therefore find the same mesh, by which callers can join equal wheels. The meshes share the one
 * material of paint().
 */
#include "vehicle/model/running/track_wheel_art.hpp"

#include <map>
#include <tuple>

#include "engine/core/cache.hpp"
#include "engine/core/log.hpp"
#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/running/track_wheels.hpp"

namespace tess::TrackWheelArt {

namespace {

using TrackWheelCatalog::NEUTRAL_GAP;

// A plain disc for a model that is missing.
MeshRef stand_in() {
  // Radius 1 and width 1 along x, as add_wheel's scaling expects.
  MeshSurface disc;
  add_surface(disc, Shapes::cylinder({.bottom = 1, .top = 1, .height = 1, .sides = 24}),
              pose_at({}, {0, 0, -90}));
  return Mesh::make(std::move(disc));
}

MeshRef imported(const std::string& file) {
  static std::map<std::string, MeshRef> known;
  MeshRef& mesh = known[file];
  if (!mesh) {
    const ModelRef model = Model::load(file);
    const MeshRef found = model ? model->first_mesh() : nullptr;
    mesh = found && found->size() > 0 ? found->copy() : stand_in();
    mesh->set_material(0, paint());
  }
  return mesh;
}

// Moves the discs apart and makes the tyre thicker or thinner; width and radius stay.
struct Shape {
  double gap = NEUTRAL_GAP;  // of the width
  double rubber = 1;         // of the tyre's thickness
};

void shift_discs(Vec3& point, Vec3& normal, double gap) {
  constexpr double WAS = NEUTRAL_GAP / 2;
  const double half = gap / 2, away = std::abs(point.x);
  // Inner and outer parts stretch separately, so the edge at 0.5 stays put. If the neutral gap
  // were 0.2, a gap of 0.3 would move 0.1 to 0.15 and 0.3 to 0.325.
  const double stretch = away < WAS ? half / WAS : (0.5 - half) / (0.5 - WAS);
  point.x = std::copysign(away < WAS ? away * stretch : half + (away - WAS) * stretch, point.x);
  normal.x /= stretch;
}

void stretch_tyre(Vec3& point, Vec3& normal, double rubber, double seam) {
  const Vec2 place(point.y, point.z);
  const double radius = length(place);
  if (radius <= 0.0001) return;
  // The tread stays at radius 1 and the seam moves: seam 0.8 with rubber 1.5 gives 0.7, so 0.9
  // goes to 0.85 and 0.4 to 0.35.
  const double new_seam = 1 - (1 - seam) * rubber;
  const double stretch = radius < seam ? new_seam / seam : rubber;
  const double now = radius < seam ? radius * stretch : new_seam + (radius - seam) * stretch;
  const Vec2 out = place / radius, around(-out.y, out.x), facing(normal.y, normal.z);
  const Vec2 turned = out * (dot(facing, out) / stretch) + around * (dot(facing, around) * radius / now);
  point = {point.x, out.x * now, out.y * now};
  normal = {normal.x, turned.x, turned.y};
}

MeshRef reshaped(const Mesh& mesh, const Shape& shape, double seam) {
  MeshSurface surface = mesh.surface(0);
  // The tangents would no longer fit the moved surface.
  surface.tangents.clear();
  for (std::size_t i = 0; i < surface.positions.size(); ++i) {
    shift_discs(surface.positions[i], surface.normals[i], shape.gap);
    if (shape.rubber != 1) stretch_tyre(surface.positions[i], surface.normals[i], shape.rubber, seam);
    surface.normals[i] = normalized(surface.normals[i]);
  }
  return Mesh::make(std::move(surface), paint());
}

}  // namespace

std::string model_file(const Dict& wheel) {
  std::string name = wheel.text("model");
  if (name.empty()) return {};
  const TrackWheelCatalog::Model* model = TrackWheelCatalog::find(name);
  const bool twin = TrackWheels::paired(wheel);
  if (model && twin != model->paired) name += twin ? "-twin" : "-single";
  return std::string(TrackWheelCatalog::DIRECTORY) + name + ".glb";
}

MeshRef mesh_for(const Dict& wheel) {
  const std::string file = model_file(wheel);
  if (file.empty()) return nullptr;
  const TrackWheelCatalog::Model* model = TrackWheelCatalog::find(wheel.text("model"));
  const bool twin = TrackWheels::paired(wheel);
  const MeshRef mesh = imported(file);
  const double seam = model ? model->rubber : 0;
  // Rounding lets nearly equal wishes share one mesh: a gap of 0.234 becomes 0.23. Without a known
  // seam, tyre and rim cannot be told apart, so the rubber stays 1.
  const Shape shape{.gap = twin ? snap(wheel.real("gap", NEUTRAL_GAP), 0.01) : NEUTRAL_GAP,
                    .rubber = seam > 0 ? snap(wheel.real("rubber", 1), 0.025) : 1};
  if (about_equal(shape.gap, NEUTRAL_GAP) && about_equal(shape.rubber, 1)) return mesh;
  static Cache<std::tuple<std::string, double, double>, MeshRef> adjusted(64);
  return adjusted.get({file, shape.gap, shape.rubber}, [&] { return reshaped(*mesh, shape, seam); });
}

const MaterialRef& paint() {
  static const MaterialRef shared = [] {
    const MaterialRef finish = Material::make(Effect::named("vehicle/model/running/track_wheel"));
    finish->name = "Track wheel";
    finish->set("paint_tint", Geometry::VEHICLE_PAINT);
    finish->set("surface_mask", Texture::load(std::string(LiveryCatalog::PATH) + "masks/service.png",
                                              {.filter = Texture::Filter::MIPMAPS, .repeat = true}));
    return finish;
  }();
  return shared;
}

}  // namespace tess::TrackWheelArt
