#include "vehicle/model/common/seen.hpp"

#include "engine/render/camera.hpp"

namespace tess {

Seen seen_at(const Vec3& place) {
  constexpr double BESIDE = 18, FAR = 105;  // m; who is beside the camera casts shadows into the picture
  constexpr double PLAIN = 20;              // m from which a step on the screen is two centimetres
  const Camera* camera = SceneView::main().camera();
  if (!camera) return Seen::CLOSE;
  const double away = distance(camera->world_position(), place);
  if (away > BESIDE && !camera->in_view(place)) return Seen::NOT;
  const double magnified = std::tan(radians(Lens().fov) / 2) / std::tan(radians(camera->lens.fov) / 2);
  return away > FAR * std::max(1.0, magnified) ? Seen::FROM_FAR
         : away > PLAIN * magnified            ? Seen::WELL
                                               : Seen::CLOSE;
}

}  // namespace tess
