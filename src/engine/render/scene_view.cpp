#include "engine/render/scene_view.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/develop.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/offscreen_view.hpp"

namespace tess {

struct SceneView::Studio {
  ScenePainter painter;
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

// The lamps that matter most where the camera is come first: only so many count.
void add_lamps(ScenePainter& painter, const std::vector<LampNode*>& nodes) {
  static std::vector<std::pair<double, Lamp>> lamps;
  lamps.clear();
  for (auto* node : nodes) {
    auto lamp = node->light();
    if (lamp.energy > 0)
      lamps.emplace_back(distance(lamp.position, painter.eye().pose.origin) - lamp.range, lamp);
  }
  std::sort(lamps.begin(), lamps.end(), [](auto& a, auto& b) { return a.first < b.first; });
  for (auto& [away, lamp] : lamps) painter.add_lamp(lamp);
}

void add_suns(ScenePainter& painter, const std::vector<SunNode*>& nodes) {
  auto* main = nodes.empty() ? nullptr : nodes.front();
  for (auto* node : nodes)
    if (node->shadows && !main->shadows) main = node;
  if (main) painter.set_sun(main->light());
  for (auto* node : nodes)
    if (node != main) painter.add_sun_without_shadows(node->light());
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
  painter.begin(eye, drawn, environments.empty() ? nowhere : environments.front()->environment,
                double(Clock::milliseconds()) / 1000);
  add_suns(painter, suns);
  add_lamps(painter, lamps);

  // Metres for each pixel, at 1 m.
  double detail = settings.detail * 2 * eye.half_view().y / pixels.y;
  for (auto* drawable : drawables)
    if (drawable->layers & camera_->layers) drawable->draw(painter, detail);

  auto output = Gpu::output();
  auto& light = studio_->light_for(drawn, settings.samples);
  painter.paint(light, !transparent);
  Gpu::set_output(output);
  develop(*light.texture());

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
