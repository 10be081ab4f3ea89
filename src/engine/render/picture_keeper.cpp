/*
 * Hangs a kept picture below a camera as a node, so that it can be found from any view through
 * that camera.
 */
#include "engine/render/picture_keeper.hpp"

#include "engine/render/camera.hpp"
#include "engine/render/drawing/kept_picture.hpp"

namespace tess {

PictureKeeper::PictureKeeper(Shadows shadows)
    : picture_(std::make_unique<drawing::KeptPicture>(shadows == Shadows::WAIT)) {}
// Stands here because deleting the picture needs the complete type, which the header only
// declares.
PictureKeeper::~PictureKeeper() = default;

PictureKeeper* PictureKeeper::of(const SceneView& view) {
  if (!view.camera()) return nullptr;
  for (Node* node : view.camera()->children())
    if (auto* keeper = dynamic_cast<PictureKeeper*>(node)) return keeper;
  return nullptr;
}

}  // namespace tess
