/*
 * Finds or makes the meshes of track links by style and keeps each of them in a static table for
 * the rest of the run. shoe_mesh reads a model file and falls back to the box of distant_shoe;
 * spare_shoe reworks a copy of what shoe_mesh gives. The style indexes PROFILES and the tables
 * unchecked, so it has to be one of theirs.
 */
#include "vehicle/model/running/tracks_art.hpp"

#include <array>
#include <map>

#include "engine/core/text.hpp"
#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "vehicle/design/tracks.hpp"

namespace tess::TracksArt {

using namespace Tracks;

namespace {

enum Style { STEEL, GROUSER, RUBBER, HEAVY };

}  // namespace

std::string shoe_file(int style, TrackWheels::Arrangement wheels) {
  using enum TrackWheels::Arrangement;
  const std::string_view variant = wheels == INTERLEAVED                     ? "-interleaved"
                                   : wheels == OVERLAPPING && style == HEAVY ? "-overlap"
                                                                             : "";
  return Text::format("assets/running_gear/%s%s.glb", PROFILES[style].file, variant);
}

MeshRef shoe_mesh(int style, TrackWheels::Arrangement wheels) {
  static std::map<std::string, MeshRef> known;
  const std::string file = shoe_file(style, wheels);
  // A file without a usable mesh leaves the box under its name, so it is not read again at the
  // next call.
  MeshRef& link = known[file];
  if (link) return link;
  const ModelRef model = Model::load(file);
  const MeshRef found = model ? model->first_mesh() : nullptr;
  return link = found && found->size() > 0 ? found : distant_shoe(style);
}

MeshRef distant_shoe(int style) {
  static std::array<MeshRef, PROFILES.size()> known;
  if (known[style]) return known[style];
  MeshSurface box = Shapes::box({0.975, 0.94, 0.96});
  // A face takes two triangles, that is six indices, so 24 of them keep four faces.
  box.indices.resize(4 * 6);  // neighbours hide its ends, the last two faces
  for (Vec3& corner : box.positions) corner.y += (OUTER_SHOE - INNER_WEB) / 2;
  const Color color = hex_color(style == RUBBER ? "3d4038" : "494f46");
  known[style] =
      Mesh::make(std::move(box), Material::make({.albedo = color, .metallic = 0.12, .roughness = 0.84}));
  return known[style];
}

MeshRef spare_shoe(int style) {
  static std::array<MeshRef, PROFILES.size()> known;
  if (known[style]) return known[style];
  const MeshRef in_belt = shoe_mesh(style);
  // A copy, since the belts go on using the mesh it comes from.
  MeshSurface alone = in_belt->surface(0);
  dissolve_index(alone);
  make_reduced(alone);
  return known[style] = Mesh::make(std::move(alone), in_belt->material(0));
}

}  // namespace tess::TracksArt
