#include "vehicle/model/common/seen.hpp"

#include "engine/render/camera.hpp"

namespace tess {

Seen seen_at(const Vec3& place) {
  constexpr double BESIDE = 18, FAR = 105;  // m; who is beside the camera casts shadows into the picture
  const Camera* camera = SceneView::main().camera();
  const double away = camera ? distance(camera->world_position(), place) : 0;
  return away > BESIDE && !camera->in_view(place) ? Seen::NOT : away > FAR ? Seen::FROM_FAR : Seen::WELL;
}

}  // namespace tess
