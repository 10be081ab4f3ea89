/*
 * Shares finished copies of materials and decides how window surfaces look from afar.
 */
#include "maps/finishes.hpp"

#include <map>

#include "engine/core/files.hpp"
#include "maps/town_plan.hpp"

namespace tess {

MaterialRef finished(const Material& material, int plaster) {
  // Weak pointers let a material go with its last user; the next call makes it anew. The key holds
  // only name and plaster, so materials of the same name share the first one's copy.
  static std::map<std::pair<std::string, int>, std::weak_ptr<Material>> known;
  if (material.name != "plaster") plaster = -1;
  auto& shared = known[{material.name, plaster}];
  if (MaterialRef made = shared.lock()) return made;
  MaterialRef made = material.copy();
  const std::string picture = TownPlan::FOLDER + "finish/" + material.name + ".png";
  if (Files::has_data(picture)) made->albedo_texture = Texture::load_pattern(picture);
  if (plaster >= 0) made->albedo = PLASTERS[plaster];
  shared = made;
  return made;
}

void keep_windows(const Model::Part& part, Windows windows) {
  for (int i = 0; part.mesh && i < part.mesh->size(); ++i) {
    if (part.mesh->surface(i).reduced.empty()) continue;
    MeshSurface surface = part.mesh->surface(i);
    surface.reduced.clear();
    // A light in the dark is seen from far away, however small.
    const MaterialRef& look = part.mesh->material(i);
    const bool glows = look && look->name.ends_with("night");
    if (windows == Windows::PICTURES && !glows) make_reduced(surface, {.patchwork = false});
    // The part is const but its mesh is changed in place, so whoever shares that mesh sees the
    // change.
    part.mesh->replace(i, std::move(surface));
  }
  for (const Model::Part& inner : part.parts) keep_windows(inner, windows);
}

}  // namespace tess
