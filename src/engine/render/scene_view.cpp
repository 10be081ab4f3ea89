/*
 * Draws a view of the world: draw() hands the camera's eye, the lights, occluders and drawables to
 * a ScenePainter, lets it paint light into a target of the view's own, and develops that into the
 * output that was current at the start. Work that would only repeat the last picture is left out:
 * the painting first, and the developing too where a PictureKeeper still shows the result.
 * rehearse() sends a single item through the same painter into a tiny target. Both start with
 * begin(), which must come before anything is added to the painter.
 */
#include "engine/render/scene_view.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/drawing/develop.hpp"
#include "engine/render/drawing/gpu_timer.hpp"
#include "engine/render/drawing/scene_painter.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/offscreen_view.hpp"
#include "engine/render/picture_keeper.hpp"

namespace tess {

using drawing::ScenePainter;

struct SceneView::Studio {
  ScenePainter painter;
  drawing::Developer developer;
  drawing::GpuTimer timer;
  std::unique_ptr<Target> light, rehearsal;
  drawing::Developer::Finish finish;  // of the last picture

  // Gives back a target of the wanted size, making a new one only if there is none or the number
  // of samples differs; a mere change of size goes through resize(). Sides are rounded and kept at
  // 1 or more, so 0.3 pixels still give a target of 1.
  static Target& fit(std::unique_ptr<Target>& target, const Vec2& pixels, int samples) {
    int width = std::max(int(std::lround(pixels.x)), 1), height = std::max(int(std::lround(pixels.y)), 1);
    if (!target || target->samples() != samples)
      target = std::make_unique<Target>(width, height,
                                        Target::Options{.depth = true, .floats = true, .samples = samples});
    target->resize(width, height);
    return *target;
  }
};

namespace {

// Pixels of a picture that nobody sees. Drivers care whether a side is a power of two.
const Vec2 REHEARSAL(12, 7);

// Only so many lamps count: first those with shadows, then by how near their light is.
void add_lamps(ScenePainter& painter, const std::vector<LampNode*>& nodes) {
  static std::vector<std::pair<double, Lamp>> lamps;
  lamps.clear();
  for (LampNode* node : nodes) {
    Lamp lamp = node->light();
    if (lamp.energy <= 0) continue;
    // Distance to the edge of the lamp's light, negative inside it: 30 m away with a range of 5
    // gives 25, 8 m away with a range of 10 gives −2 and goes first. Taking off 1e6 puts every
    // lamp with shadows ahead of the plain ones while keeping their order among themselves.
    double away = distance(lamp.position, painter.eye().pose.origin) - lamp.range;
    lamps.emplace_back(lamp.shadows ? away - 1e6 : away, lamp);
  }
  // Compares the distances alone, because a Lamp has no order of its own.
  std::sort(lamps.begin(), lamps.end(), [](auto& a, auto& b) { return a.first < b.first; });
  for (auto& [away, lamp] : lamps) painter.add_lamp(lamp);
}

// The first sun that throws shadows, else the first of all, else null. begin() and
// add_other_suns() both ask here, so that no sun is added twice.
SunNode* main_sun(const std::vector<SunNode*>& suns) {
  for (SunNode* sun : suns)
    if (sun->shadows) return sun;
  return suns.empty() ? nullptr : suns.front();
}

// The nearest hide most.
void add_occluders(ScenePainter& painter, const std::vector<OccluderNode*>& nodes) {
  static std::vector<std::pair<double, OccluderNode*>> sorted;
  sorted.clear();
  const Vec3& eye = painter.eye().pose.origin;
  for (OccluderNode* node : nodes) sorted.emplace_back(distance(node->world_position(), eye), node);
  std::sort(sorted.begin(), sorted.end());
  for (auto& [away, node] : sorted) painter.add_occluder(node->size, node->world());
}

}  // namespace

// Defined here and not in the header, because the unique_ptr to Studio can only be destroyed where
// Studio is a complete type.
SceneView::SceneView() = default;
SceneView::~SceneView() = default;

SceneView& SceneView::main() {
  static SceneView view;
  return view;
}

SceneView& SceneView::of(const Node& node) {
  OffscreenView* above = node.above<OffscreenView>();
  return above ? above->view : main();
}

void SceneView::draw(const Vec2& pixels) {
  if (!Gpu::ready()) return;
  if (!camera_) {
    Gpu::clear(transparent ? Color{0, 0, 0, 0} : Color{0, 0, 0});
    return;
  }
  std::int64_t start = Clock::microseconds();
  int made = Gpu::made();
  Gpu::clear_scissor();
  Studio& studio = this->studio();
  drawing::ScenePainter& painter = studio.painter;
  // What is painted may be smaller or larger than the output: 1280 × 720 at a scale of 0.5 is
  // painted as 640 × 360. The eye keeps the output's size.
  Vec2 drawn = glm::max(glm::round(pixels * settings.scale), Vec2(1.0));
  Eye eye = camera_->drawn_eye();
  eye.size = pixels;
  begin(eye, drawn);
  // Lamps go in before the other suns, which take up places for lamps too, and all lights before
  // the drawables, whose reach depends on them.
  add_lamps(painter, lamps);
  add_other_suns();
  if (settings.occlusion && !eye.lens.parallel) add_occluders(painter, occluders);

  // Metres for each pixel, at 1 m.
  double detail = settings.detail * 2 * eye.half_view().y / pixels.y;
  if (!covered_)
    for (Drawable* drawable : drawables) drawable->draw(painter, detail, camera_->layers);

  // Painting changes the output, so it is noted here and set again before developing.
  Gpu::Output output = Gpu::output();
  auto* keeper = PictureKeeper::of(*this);
  Target& light = Studio::fit(studio.light, drawn, settings.samples);
  painter.prepare(light, !transparent, keeper ? &keeper->picture() : nullptr);
  drawing::Developer::Finish finish{.smoothing = settings.smoothing};
  const EnvironmentRef& around = surroundings();
  finish.moonlight = around->moonlight;
  if (around->glow) {
    finish.glow = around->glow_intensity;
    finish.bloom = around->glow_bloom;
  }
  // Behind a cover the first picture of the sky does: where the processor draws it, it takes long.
  const bool stands = covered_ && backdrop_ == drawn;
  // The light of the last picture can stand if the same backdrop is still behind the cover, or if
  // the painter found nothing changed. A backdrop_ other than zero means that the last picture
  // lacked its drawables, so the first one after a cover goes is painted anew.
  const bool same = stands || (painter.unchanged() && backdrop_ == Vec2(0.0));
  backdrop_ = covered_ ? drawn : Vec2(0.0);
  // Stores the new finish even when nothing gets developed, so that each picture is compared with
  // the one just before it. If only the finish changed, the old light is developed again without
  // painting.
  const bool same_finish = finish == std::exchange(studio.finish, finish);
  if (keeper) keeper->left_out = keeper->still_seen && same && same_finish;
  if (!keeper || !keeper->left_out) {
    if (timed) studio.timer.begin();
    if (!same) painter.paint(light);
    Gpu::set_output(output);
    studio.developer.develop(*light.texture(), finish);
    studio.timer.end();
  }
  counters_.graphics_ms = timed ? studio.timer.milliseconds() : -1;
  counters_.calls = painter.counts().calls;
  counters_.made = Gpu::made() - made;
  counters_.triangles = painter.counts().triangles;
  counters_.processor_ms = double(Clock::microseconds() - start) / 1000;
}

SceneView::Studio& SceneView::studio() {
  if (!studio_) studio_ = std::make_unique<Studio>();
  return *studio_;
}

const EnvironmentRef& SceneView::surroundings() const {
  // Static, since a reference to it is returned; it serves each view that has no environment.
  static const EnvironmentRef nowhere = Environment::make();
  return environments.empty() ? nowhere : environments.front()->environment;
}

void SceneView::begin(const Eye& eye, const Vec2& pixels) {
  drawing::ScenePainter& painter = studio().painter;
  painter.begin(eye, pixels, surroundings(), double(Clock::milliseconds()) / 1000);
  painter.set_lamp_maps(settings.lamp_map, settings.lamp_map_16_bits);
  drawing::SunMap::set_size(sun_map, sun_map_16_bits);
  if (SunNode* sun = main_sun(suns)) painter.set_sun(sun->light());
}

void SceneView::add_other_suns() {
  for (SunNode* sun : suns)
    if (sun != main_sun(suns)) studio().painter.add_sun_without_shadows(sun->light());
}

void SceneView::rehearse(const drawing::DrawItem& item, bool casts, Lamps lamps, Rehearsal rehearsal) {
  SceneView::Studio& studio = this->studio();
  drawing::ScenePainter& painter = studio.painter;
  // Starts a picture of its own in the view's painter, with an eye at its defaults but for the
  // size.
  begin({.size = REHEARSAL}, REHEARSAL);
  const Vec3 here(0.0);
  if (lamps != Lamps::NONE) painter.add_lamp({{.shadows = lamps == Lamps::WITH_SHADOWS}, here});
  add_other_suns();
  drawing::Reach reach = painter.reach_of(Box::around(here, Vec3(1.0)), casts ? Casting::ON : Casting::OFF);
  // Set by hand, so that the item is drawn wherever the default eye happens to look.
  reach.seen = true;
  // Keeps the lowest bit that is set: 0110 becomes 0010, and 0 stays 0.
  reach.maps &= -reach.maps;  // one is as good as all
  painter.add(item, reach);

  const Gpu::Output output = Gpu::output();
  Target& target = Studio::fit(studio.rehearsal, REHEARSAL, settings.samples);
  if (rehearsal == Rehearsal::PROGRAMS) {
    painter.order_programs(target, !transparent);
    drawing::Developer::order_programs(surroundings()->glow);
  } else {
    painter.rehearse(target, !transparent);
  }
  Gpu::set_output(output);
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
