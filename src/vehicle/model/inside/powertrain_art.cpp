/*
 * Builds a module's model from a file and fits it into the module's box. key_for() picks the file,
 * assembled() joins its core with as many cylinders as asked for and slopes the sides if there is
 * a taper, and build() stretches the result to size. Meshes are cached before that stretch, so
 * modules of different sizes can share one.
 */
#include "vehicle/model/inside/powertrain_art.hpp"

#include <tuple>

#include "engine/core/cache.hpp"
#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/running/power.hpp"

namespace tess::PowertrainArt {

namespace {

const std::string FOLDER = "assets/powertrain/";

// Where cylinder i of so many stands in the model's space, where engines are 1 long, wide and high.
Transform cylinder_pose(std::string_view engine, int i, int count) {
  constexpr double FIRST = -0.343, LENGTH = 0.686;
  if (engine == "radial_gas") return {rotation(BACK, TAU * i / count), {}};
  const bool banks = engine.starts_with("v_");
  // At least 1, because the spacing and the remainder below divide by it. A V engine of 8 has rows
  // of 4 and a spacing of 0.1715; its cylinder 5 is the second in the bank at positive x, at z =
  // -0.343 + 1.5 * 0.1715 = -0.086.
  const int row = std::max(1, banks ? count / 2 : count);
  const double spacing = LENGTH / row, z = FIRST + (i % row + 0.5) * spacing;
  const Transform stretch = scaled({1, 1, spacing});
  if (!banks) return at({-0.048, 0.188, z}) * stretch;
  const double side = i < row ? -1 : 1;  // both banks lean outward
  const Basis lean = rotation(BACK, -0.27 * side), turn = rotation(UP, side < 0 ? PI : 0);
  return Transform{lean * turn, {0.267 * side, 0.154, z}} * stretch;
}

// Tanks with sloping sides: as wide as it is at the bottom, narrower by `taper` at the top.
MeshRef narrowed(const Mesh& mesh, double taper) {
  const MeshRef result = Mesh::make();
  for (int i = 0; i < mesh.size(); ++i) {
    MeshSurface surface = mesh.surface(i);
    for (std::size_t k = 0; k < surface.positions.size(); ++k) {
      Vec3 &point = surface.positions[k], &normal = surface.normals[k];
      // Falls from 1 at y = -0.5 to 1 - taper at y = 0.5: a taper of 0.4 leaves 0.8 in the middle.
      // The taper has to stay below 1, as the normal is divided by this width.
      const double width = 1 - taper * clamp(point.y + 0.5, 0, 1);
      // Tilts the normal with the slope. It needs the old x, so it comes before the point is
      // moved.
      normal = normalized({normal.x / width, normal.y + normal.x * point.x * taper / width, normal.z});
      point.x *= width;
    }
    surface.reduced.clear();
    result->add(std::move(surface), mesh.material(i));
  }
  return result;
}

MeshRef assembled(const std::string& key, int cylinders, double taper) {
  const ModelRef file = Model::load(model_file(key));
  Geometry::Batches parts;
  const auto add = [&](std::string_view name, const Transform& pose) {
    if (!file) return false;
    const Model::Part& root = file->root();
    const Model::Part* part = root.mesh && name == "Core" ? &root : root.child(name);
    if (part && part->mesh) parts.add(*part->mesh, pose * part->pose);
    return part && part->mesh;
  };
  // Without a file, or a core in it, the model is a plain box of size 1, which build() stretches
  // like the others.
  if (!add("Core", {}))
    return Mesh::make(Shapes::box(Vec3(1.0)), Geometry::material(hex_color("6a6f64"), 0.25, 0.75));
  // A file without a cylinder part simply gives the core alone.
  for (int i = 0; i < cylinders; ++i) add("Cylinder", cylinder_pose(key, i, cylinders));
  const MeshRef whole = parts.mesh();
  return taper > 0 ? narrowed(*whole, taper) : whole;
}

}  // namespace

std::string key_for(const Dict& part) {
  const ModuleKind kind = module_kind(part);
  if (kind == ModuleKind::ENGINE) return std::string(Power::engine(part).art);
  if (kind == ModuleKind::GEARBOX) return std::string(Power::gearbox(part).art);
  if (kind == ModuleKind::RADIATOR) return std::string(Power::radiator(part).art);
  if (kind == ModuleKind::FUEL) return std::string(Power::TANK_ART[Power::fuel_shape(part)]);
  return {};
}

std::string model_file(const std::string& key) {
  return key.empty() ? "" : FOLDER + key + ".glb";
}

std::string card_file(const std::string& key) {
  return FOLDER + "cards/" + key + ".png";
}

MeshNode& build(Node& parent, const Dict& part, const Vec3& size) {
  const std::string key = key_for(part);
  const int cylinders = module_kind(part) == ModuleKind::ENGINE ? Power::engine(part).cylinders : 0;
  const double taper = key == "tank_wedge" ? Power::tank_taper(part) : 0;
  static Cache<std::tuple<std::string, int, int>, MeshRef> known(50);
  // Tapers count in whole hundredths here, so 0.312 and 0.314 both become 31 and share the mesh of
  // whichever came first.
  const MeshRef mesh = known.get({key, cylinders, int(std::lround(taper * 100))},
                                 [&] { return assembled(key, cylinders, taper); });
  // The lower bound keeps a flat mesh from dividing by zero.
  const Vec3 scale = size / glm::max(mesh->bounds().size(), 1e-6);
  MeshNode& node = Geometry::mesh(parent, "Powertrain assembly", mesh, {});
  // The centre is scaled before it is taken off: a mesh 2 wide and centred at 0.5, put into a box
  // 1 wide, is halved and moved by -0.25.
  node.set_pose(at(-mesh->bounds().center() * scale) * scaled(scale));
  return node;
}

}  // namespace tess::PowertrainArt
