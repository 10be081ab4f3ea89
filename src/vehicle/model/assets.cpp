/*
 * Puts the name into a .glb path, loads that model and returns its first mesh.
 */
#include "vehicle/model/assets.hpp"

#include "engine/render/model.hpp"

namespace tess::Assets {

MeshRef mesh(std::string_view name) {
  const ModelRef model = Model::load("assets/gun_system/" + std::string(name) + ".glb");
  return model ? model->first_mesh() : nullptr;
}

}  // namespace tess::Assets
