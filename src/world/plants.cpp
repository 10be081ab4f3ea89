/*
 * Turns model files into meshes ready for planting, and makes and sorts the transforms they stand
 * at. mesh() looks in a table kept for the run; on a miss prepared() copies the model's first mesh
 * and exchanges its materials, with leaves() for foliage and giving_way() for bark. Pictures that
 * a material lacks are sought beside the model by the material's name. Placements take a separate
 * path: standing() makes one, patches() groups many by ground square.
 */
#include "world/plants.hpp"

#include <map>
#include <span>
#include <tuple>
#include <unordered_map>

#include "engine/core/files.hpp"
#include "engine/render/model.hpp"
#include "world/giving_way.hpp"

namespace tess::Plants {

constexpr PerKind<Species, const char*> TREES({"assets/range_vegetation/pine.glb",
                                               "assets/range_vegetation/birch.glb",
                                               "assets/range_vegetation/oak.glb"});
constexpr PerKind<Species, const char*> DISTANT_TREES({"assets/range_vegetation/pine_distant.glb",
                                                       "assets/range_vegetation/birch_distant.glb",
                                                       "assets/range_vegetation/oak_distant.glb"});
constexpr PerKind<Undergrowth, const char*> UNDERGROWTH({"assets/range_vegetation/field_grass.glb",
                                                         "assets/range_vegetation/dry_grass.glb",
                                                         "assets/range_vegetation/roadside_reeds.glb",
                                                         "assets/range_vegetation/shrub.glb"});

namespace {

TextureRef picture_beside(const std::string& path, const std::string& name) {
  // Without a slash rfind gives npos, and adding 1 wraps to 0, so the picture is then sought by
  // its bare name.
  const std::string beside = path.substr(0, path.rfind('/') + 1) + name + ".png";
  if (!Files::has_data(beside)) return nullptr;
  return Texture::load_pattern(beside);
}

// A material without a picture wears the one of its name that lies beside the model.
TextureRef picture(const Material& material, const std::string& path) {
  if (material.albedo_texture || material.name.empty()) return material.albedo_texture;
  return picture_beside(path, material.name);
}

// `facing`: for portraits of whole crowns, where their leaves face; else null.
MaterialRef leaves(const Material& painted, const TextureRef& facing, double wind, const Color& canopy_tint) {
  // A facing picture decides the effect: with one the leaves are drawn as a distant portrait,
  // without one as leaves in the wind.
  MaterialRef material = Material::make(Effect::named(facing ? "world/distant_leaves" : "world/wind_leaves"));
  material->set("facing", facing);
  material->name = painted.name;
  material->mixing = Material::Mixing::CUTOUT;
  material->both_faces = true;
  material->set("canopy", painted.albedo_texture);
  material->set("tint", painted.albedo * canopy_tint);
  material->set("wind_strength", wind);
  return material;
}

MeshRef prepared(const std::string& path, double wind, const Color& canopy_tint) {
  ModelRef model = Model::load(path);
  MeshRef mesh = model ? model->first_mesh() : nullptr;
  if (!mesh) return nullptr;
  mesh = mesh->copy();  // others may show the model as it is
  for (int i = 0; i < mesh->size(); ++i) {
    if (!mesh->material(i)) continue;
    // The picture is set on a copy, so the loaded model's own material stays as it was.
    MaterialRef material = mesh->material(i)->copy();
    material->albedo_texture = picture(*material, path);
    // Either sign is enough, so opaque materials named "_leaves" count too. Leaves are tested
    // before bark, so a cutout material whose name ends in "bark" is still treated as leaves.
    const bool of_leaves =
        material->mixing == Material::Mixing::CUTOUT || material->name.ends_with("_leaves");
    const TextureRef facing = of_leaves ? picture_beside(path, material->name + "_facing") : nullptr;
    mesh->set_material(i, of_leaves                          ? leaves(*material, facing, wind, canopy_tint)
                          : material->name.ends_with("bark") ? giving_way(*material)
                                                             : material);
  }
  return mesh;
}

}  // namespace

MeshRef mesh(const std::string& path, double wind, const Color& canopy_tint) {
  static std::map<std::tuple<std::string, double, std::string>, MeshRef> known;
  // Wind and tint belong to the key because they are fixed in the materials. A null result is kept
  // as well, so a missing model is not tried again on later calls.
  auto [entry, is_new] = known.try_emplace({path, wind, canopy_tint.hex()});
  if (is_new) entry->second = prepared(path, wind, canopy_tint);
  return entry->second;
}

void load_ahead() {
  const auto load = [](const auto& models) {
    for (const char* path : models) Model::load(path);
  };
  load(TREES);
  load(DISTANT_TREES);
  load(UNDERGROWTH);
}

std::string label(const std::string& path) {
  const std::size_t start = path.rfind('/') + 1;
  return path.substr(start, path.rfind('.') - start);
}

Transform standing(const Vec3& point, Random& random, const Vec3& scale) {
  // The scale applies before the turn, so it stretches the plant along its own axes whichever way
  // it faces.
  return {rotation(UP, random.real(0, TAU)) * scaled(scale).basis, point};
}

std::vector<Placements> patches(const Placements& placements, double side) {
  std::vector<Placements> sorted;
  // Holds indices into sorted, not references, which would dangle when the vector grows.
  std::unordered_map<Cell, std::size_t> places;
  for (const Transform& placement : placements) {
    const Cell square{cell(placement.origin.x, side), cell(placement.origin.z, side)};
    // For a new square, the size before emplace_back is the index its list is about to get.
    auto [place, is_new] = places.try_emplace(square, sorted.size());
    if (is_new) sorted.emplace_back();
    sorted[place->second].push_back(placement);
  }
  return sorted;
}

}  // namespace tess::Plants
