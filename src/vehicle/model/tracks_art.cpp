/*
 * Provides the meshes of track links by style and keeps them in static tables, so each is made
 * once. shoe_mesh takes a link from its model file, gives it reduced forms that suit its real
 * proportions, and falls back to the plain box of distant_shoe. The style has to be a valid index
 * of PROFILES, as nothing checks it.
 */
#include "vehicle/model/tracks_art.hpp"

#include <array>
#include <map>

#include "engine/core/text.hpp"
#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "vehicle/design/tracks.hpp"

namespace tess::Tracks {

namespace {

enum Style { STEEL, GROUSER, RUBBER, HEAVY };

// As a cube, a link would seem much thicker than it is, and keep what nobody sees from afar.
MeshRef with_true_reduced(const Mesh& link) {
  constexpr Vec3 PROPORTIONS(1, 0.09, 0.32);
  // Only the reduced forms are taken from the squeezed copy, which is 0.09 as high and 0.32 as
  // long; the link itself keeps its unit size.
  MeshSurface cube = link.surface(0), real;
  add_surface(real, cube, scaled(PROPORTIONS));
  make_reduced(real);
  cube.reduced = std::move(real.reduced);
  return Mesh::make(std::move(cube), link.material(0));
}

}  // namespace

std::string shoe_file(int style, TrackWheels::Arrangement wheels) {
  using enum TrackWheels::Arrangement;
  // Interleaved wheels have a file of their own in each style, overlapping ones only with HEAVY.
  const std::string_view variant = wheels == INTERLEAVED                     ? "-interleaved"
                                   : wheels == OVERLAPPING && style == HEAVY ? "-overlap"
                                                                             : "";
  return Text::format("assets/running_gear/%s%s.glb", PROFILES[style].file, variant);
}

MeshRef shoe_mesh(int style, TrackWheels::Arrangement wheels) {
  static std::map<std::string, MeshRef> known;
  const std::string file = shoe_file(style, wheels);
  MeshRef& link = known[file];
  if (link) return link;
  const ModelRef model = Model::load(file);
  const MeshRef found = model ? model->first_mesh() : nullptr;
  // The box is remembered under the file's name as well, so a missing file is tried once.
  return link = found && found->size() > 0 ? with_true_reduced(*found) : distant_shoe(style);
}

MeshRef distant_shoe(int style) {
  static std::array<MeshRef, PROFILES.size()> known;
  if (known[style]) return known[style];
  MeshSurface box = Shapes::box({0.975, 0.94, 0.96});
  for (Vec3& corner : box.positions) corner.y += (OUTER_SHOE - INNER_WEB) / 2;
  const Color color = hex_color(style == RUBBER ? "3d4038" : "494f46");
  known[style] =
      Mesh::make(std::move(box), Material::make({.albedo = color, .metallic = 0.12, .roughness = 0.84}));
  return known[style];
}

}  // namespace tess::Tracks
