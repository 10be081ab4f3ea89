/*
 * Draws light into the current output as screen colours, with glow and moonlight where wanted.
 * develop() first has glow_of() build the glow, then draws the main pass, straight into the output
 * or into picture_ when a smoothing or enlarging pass follows. Each pass calls ready() before
 * run(), as run() draws with the program in use.
 */
#include "engine/render/drawing/develop.hpp"

#include "engine/render/drawing/programs.hpp"

namespace tess::drawing {

namespace {

constexpr int GLOW_SIZES = 5;

const Program& ready(const char* step, const char* feature = nullptr) {
  const Program& program = screen_program(step, feature);
  program.use();
  program.set("up", Gpu::up());
  program.set("picture", 0);
  return program;
}

void run(const Texture& picture, Blend blend = Blend::OFF) {
  picture.bind(0);
  Gpu::set({.blend = blend});
  Gpu::draw_corners();
}

const char* features(bool glowing, bool moonlit) {
  return glowing && moonlit ? "GLOW\n#define MOONLIGHT" : glowing ? "GLOW" : moonlit ? "MOONLIGHT" : nullptr;
}

}  // namespace

// Asks for the programs with and without moonlight, under the same features that develop() will
// use, so a change of moonlight meets a program already asked for.
void Developer::order_programs(bool glowing) {
  for (const bool moonlit : {false, true}) screen_program("develop", features(glowing, moonlit));
}

void Developer::develop(const Texture& light, const Finish& finish) {
  // Taken first, since the glow passes and picture_ turn drawing elsewhere.
  Gpu::Output output = Gpu::output();
  const Texture* glowing = finish.glow > 0 ? &glow_of(light, finish.bloom) : nullptr;
  // A picture that is smaller than the screen is enlarged at last: there is less to do before.
  bool enlarges = finish.smoothing == SceneView::Smoothing::OFF && light.width() < output.width;
  const char* last = enlarges                                         ? "enlarge"
                     : finish.smoothing == SceneView::Smoothing::FAST ? "smooth_fast"
                     : finish.smoothing == SceneView::Smoothing::FINE ? "smooth_fine"
                                                                      : nullptr;
  if (enlarges)
    target(picture_, light.width(), light.height(), false).begin();
  else if (last)
    target(picture_, output.width, output.height, false).begin();
  else
    Gpu::set_output(output);

  const bool moonlit = finish.moonlight > 0;
  const Program& program = ready("develop", features(glowing, moonlit));
  if (moonlit) program.set("moonlight", finish.moonlight);
  if (glowing) {
    program.set("glow_map", 1);
    program.set("glow", finish.glow);
    glowing->bind(1);
  }
  run(light);
  if (!last) return;
  Gpu::set_output(output);
  ready(last);
  run(*picture_->texture());
}

// Shrunk again and again, then spread out again and added up: near and far glow alike.
const Texture& Developer::glow_of(const Texture& light, double bloom) {
  glows_.resize(GLOW_SIZES);
  int width = light.width(), height = light.height();
  for (int i = 0; i < GLOW_SIZES; ++i) {
    // Rounded up, so a side never shrinks to 0: 5 goes 3, 2, 1, 1, 1.
    width = (width + 1) / 2;
    height = (height + 1) / 2;
    target(glows_[i], width, height, true).begin();
    const Program& program = ready(i == 0 ? "glow_gather" : "glow_shrink");
    program.set("bloom", bloom);
    run(i == 0 ? light : *glows_[i - 1]->texture());
  }
  // From the smallest up: each size has taken in all smaller ones before it is added to the next,
  // and glows_[0] ends with the sum.
  for (int i = GLOW_SIZES - 1; i > 0; --i) {
    glows_[i - 1]->begin();
    ready("glow_spread");
    run(*glows_[i]->texture(), Blend::ADD);
  }
  return *glows_[0]->texture();
}

// floats counts only when the target is made, so each slot must be asked for with the same value
// every time.
Target& Developer::target(std::unique_ptr<Target>& kept, int width, int height, bool floats) {
  if (!kept) kept = std::make_unique<Target>(width, height, Target::Options{.floats = floats});
  kept->resize(width, height);
  return *kept;
}

}  // namespace tess::drawing
