// The graphics levels that the renderer itself obeys.

#include <algorithm>
#include <climits>

#include "engine/core/run_facts.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/scene_view.hpp"
#include "settings/graphics.hpp"

namespace tess::Graphics {

namespace {

// By the level of their option.
constexpr double RENDER_SCALE[] = {0.5, 0.6, 0.67, 0.76, 0.83, 0.9, 1.0, 1.15, 1.25};
constexpr int SAMPLES[] = {1, 2, 4};
constexpr SceneView::Smoothing SCREEN_AA[] = {SceneView::Smoothing::OFF, SceneView::Smoothing::FAST,
                                              SceneView::Smoothing::FINE};
constexpr double MESH_LOD[] = {3.4, 1.9, 1.0, 0.8, 0.6};
constexpr double SHADOW_REACH[] = {0.25, 0.45, 0.74, 1.0, 1.22};
constexpr int DIRECTIONAL_SHADOW_ATLAS[] = {0, 1024, 2048, 2048, 4096};  // texels
constexpr int POSITIONAL_SHADOW_ATLAS[] = {0, 1024, 1024, 2048, 4096};
constexpr int SMALL_ATLAS = 1024;

// Levels themselves are not lowered on this renderer; apply() and light_shadows() cut what they
// make of them.
bool is_careful() {
  return renderer() == "compatibility";
}

}  // namespace

void apply(SceneView& view) {
  const bool sixteen_bits = RunFacts::has("android") || is_careful();
  // INT_MAX leaves the sizes of the tables as they are. With the small limit, shadow level 3 gives
  // min(2048, 1024) = 1024 for both maps, and level 0 stays 0.
  const int shadows = level(SHADOWS), most = is_careful() ? SMALL_ATLAS : INT_MAX;
  apply_antialiasing(view, level(MSAA));
  view.settings.scale = RENDER_SCALE[level(SCALE)];
  view.settings.detail = MESH_LOD[level(LOD)];
  view.settings.lamp_map = std::min(POSITIONAL_SHADOW_ATLAS[shadows], most);
  view.settings.lamp_map_16_bits = sixteen_bits;
  // Static members of SceneView: unlike the settings above, the sun's map holds for all views at
  // once.
  SceneView::sun_map = std::min(DIRECTIONAL_SHADOW_ATLAS[shadows], most);
  SceneView::sun_map_16_bits = sixteen_bits;
}

// `index` is a level of MSAA, 0 to 2. It drives one of the two methods, and the other is set to
// its neutral value, so switching leaves nothing behind.
void apply_antialiasing(SceneView& view, int index) {
  const bool on_picture = smooths_picture();
  view.settings.samples = on_picture ? 1 : SAMPLES[index];
  view.settings.smoothing = on_picture ? SCREEN_AA[index] : SceneView::Smoothing::OFF;
}

void light_shadows(SunNode& sun, double maximum) {
  // LOW is 1, so the compatibility renderer gets a single map without blending at most, while
  // level 0 still turns the shadows off.
  const int quality = is_careful() ? std::min<int>(level(SHADOWS), LOW) : level(SHADOWS);
  sun.shadows = quality > 0;
  sun.shadow.maps = quality <= 1 ? 1 : quality == 2 ? 2 : 4;
  sun.shadow.blend = quality == 4;
  // The reach follows its own option. For 400 m wanted, level 1 gives 180 m and level 4 goes
  // beyond it, to 488 m.
  sun.shadow.distance = maximum * SHADOW_REACH[level(SHADOW_DISTANCE)];
}

double projected_distance(const Camera* camera, const Vec3& point) {
  if (!camera) return 0;
  const double half = radians(camera->lens.fov / 2);
  // Apparent size falls with distance × tan(half the angle), and 31° is half of 62°. A lens of 31°
  // at 100 m gives 100 × 0.277 / 0.601, about 46 m.
  return distance(camera->world_position(), point) * std::tan(half) / std::tan(radians(31));
}

}  // namespace tess::Graphics
