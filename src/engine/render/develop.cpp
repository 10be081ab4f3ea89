/*
 * Draws the light map over the whole output as screen colours, in one pass without smoothing, else
 * in two by way of picture_.
 */
#include "engine/render/develop.hpp"

#include "engine/render/programs.hpp"

namespace tess {

namespace {

void run(const char* step, const char* input, const Texture& texture) {
  auto& program = screen_program(step);
  if (!program.ok()) return;
  program.use();
  program.set("up", Gpu::up());
  program.set(input, 0);
  texture.bind(0);
  Gpu::set({});
  Gpu::draw_corners();
}

}  // namespace

void Developer::develop(const Texture& light, SceneView::Smoothing smoothing) {
  if (smoothing == SceneView::Smoothing::OFF) return run("develop", "light_map", light);
  // Kept before begin() turns drawing to picture_, so that the second pass lands where the caller
  // was drawing.
  auto output = Gpu::output();
  if (!picture_) picture_ = std::make_unique<Target>(output.width, output.height);
  picture_->resize(output.width, output.height);
  picture_->begin();
  run("develop", "light_map", light);
  Gpu::set_output(output);
  run(smoothing == SceneView::Smoothing::FAST ? "smooth_fast" : "smooth_fine", "picture",
      *picture_->texture());
}

}  // namespace tess
