#include "engine/render/scene_view.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/develop.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/gpu_timer.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/offscreen_view.hpp"

namespace tess {

struct SceneView::Studio {
  ScenePainter painter;
  Developer developer;
  GpuTimer timer;
  std::unique_ptr<Target> light;
  int samples = 0;

  Target& light_for(const Vec2& pixels, int wanted) {
    int width = std::max(int(std::lround(pixels.x)), 1), height = std::max(int(std::lround(pixels.y)), 1);
    if (!light || samples != wanted)
      light = std::make_unique<Target>(width, height,
                                       Target::Options{.depth = true, .floats = true, .samples = wanted});
    samples = wanted;
    light->resize(width, height);
    return *light;
  }
};

namespace {

// Only so many lamps count: first those with shadows, then by how near their light is.
void add_lamps(ScenePainter& painter, const std::vector<LampNode*>& nodes) {
  static std::vector<std::pair<double, Lamp>> lamps;
  lamps.clear();
  for (auto* node : nodes) {
    auto lamp = node->light();
    if (lamp.energy <= 0) continue;
    double away = distance(lamp.position, painter.eye().pose.origin) - lamp.range;
    lamps.emplace_back(lamp.shadows ? away - 1e6 : away, lamp);
  }
  std::sort(lamps.begin(), lamps.end(), [](auto& a, auto& b) { return a.first < b.first; });
  for (auto& [away, lamp] : lamps) painter.add_lamp(lamp);
}

SunNode* main_sun(const std::vector<SunNode*>& suns) {
  for (auto* sun : suns)
    if (sun->shadows) return sun;
  return suns.empty() ? nullptr : suns.front();
}

// The nearest hide most.
void add_occluders(ScenePainter& painter, const std::vector<OccluderNode*>& nodes) {
  static std::vector<std::pair<double, OccluderNode*>> sorted;
  sorted.clear();
  auto& eye = painter.eye().pose.origin;
  for (auto* node : nodes) sorted.emplace_back(distance(node->world_position(), eye), node);
  std::sort(sorted.begin(), sorted.end());
  for (auto& [away, node] : sorted) painter.add_occluder(node->size, node->world());
}

}  // namespace

SceneView::SceneView() = default;
SceneView::~SceneView() = default;

SceneView& SceneView::main() {
  static SceneView view;
  return view;
}

SceneView& SceneView::of(const Node& node) {
  auto* above = node.above<OffscreenView>();
  return above ? above->view : main();
}

void SceneView::draw(const Vec2& pixels) {
  if (!Gpu::ready()) return;
  if (!camera_) {
    Gpu::clear(transparent ? Color{0, 0, 0, 0} : Color{0, 0, 0});
    return;
  }
  auto start = Clock::microseconds();
  Gpu::clear_scissor();
  if (!studio_) studio_ = std::make_unique<Studio>();
  auto& painter = studio_->painter;
  auto drawn = glm::max(glm::round(pixels * settings.scale), Vec2(1.0));
  auto eye = camera_->drawn_eye();
  eye.size = pixels;
  static const auto nowhere = Environment::make();
  auto& surroundings = environments.empty() ? nowhere : environments.front()->environment;
  painter.begin(eye, drawn, surroundings, double(Clock::milliseconds()) / 1000);
  painter.set_lamp_maps(settings.lamp_map, settings.lamp_map_16_bits);
  if (auto* sun = main_sun(suns)) painter.set_sun(sun->light());
  add_lamps(painter, lamps);
  for (auto* sun : suns)
    if (sun != main_sun(suns)) painter.add_sun_without_shadows(sun->light());

  if (settings.occlusion && !eye.lens.parallel) add_occluders(painter, occluders);

  // Metres for each pixel, at 1 m.
  double detail = settings.detail * 2 * eye.half_view().y / pixels.y;
  for (auto* drawable : drawables) drawable->draw(painter, detail, camera_->layers);

  auto output = Gpu::output();
  if (timed) studio_->timer.begin();
  auto& light = studio_->light_for(drawn, settings.samples);
  painter.paint(light, !transparent);
  Gpu::set_output(output);
  Developer::Glow glow;
  if (surroundings->glow) glow = {surroundings->glow_intensity, surroundings->glow_bloom};
  studio_->developer.develop(*light.texture(), glow, settings.smoothing);

  studio_->timer.end();
  counters_.graphics_ms = timed ? studio_->timer.milliseconds() : -1;
  counters_.calls = painter.counts().calls;
  counters_.triangles = painter.counts().triangles;
  counters_.processor_ms = double(Clock::microseconds() - start) / 1000;
}

void SceneView::add(Camera& camera) {
  cameras_.push_back(&camera);
  if (!camera_) camera_ = &camera;
}

void SceneView::remove(Camera& camera) {
  std::erase(cameras_, &camera);
  if (camera_ == &camera) camera_ = cameras_.empty() ? nullptr : cameras_.back();
}

}  // namespace tess
