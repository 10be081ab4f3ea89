/*
 * Draws a rectangle of the current output with a material's own program. Pixels from the top left
 * become corners from −1 to 1, the inputs and textures are sent, and four corners are drawn with
 * blending. Without a GPU, an effect or a working program it does nothing.
 */
#include "engine/render/screen_effect.hpp"

#include <epoxy/gl.h>

#include "engine/core/clock.hpp"
#include "engine/render/drawing/drawn_copy.hpp"
#include "engine/render/drawing/programs.hpp"

namespace tess {

void fill(const Rect& pixels, const Material& effect, const Color& tint) {
  if (!Gpu::ready() || !effect.effect || pixels.empty()) return;
  const Program& program = drawing::program_for(*effect.effect);
  if (!program.ok()) return;

  auto whole = Vec2(Gpu::output().width, Gpu::output().height);
  Vec2 low = pixels.low / whole, high = pixels.high / whole;
  static drawing::DrawnCopy drawn;
  if (effect.effect->flag("reads_drawn")) {
    // Copied before drawing, as a shader cannot reliably read the target that it is drawing into.
    drawn.take(true, false);
    drawn.bind();
  }
  program.use();
  double up = Gpu::up();
  program.set("corners", Vec4(low.x * 2 - 1, (1 - low.y * 2) * up, high.x * 2 - 1, (1 - high.y * 2) * up));
  program.set("drawn_place", up > 0 ? Vec4(low.x, 1 - low.y, high.x, 1 - high.y) : Vec4(low, high));
  program.set("size", pixels.size());
  program.set("tint", tint);
  // Starts again at 0 after each hour, which keeps the number small enough for fine steps in a
  // float.
  program.set("seconds", double(Clock::milliseconds() % 3'600'000) / 1000);
  drawing::send_inputs(effect);
  drawing::bind_textures(effect);
  Gpu::set({.blend = Blend::PREMULTIPLIED});
  Gpu::draw_corners(4);
}

void prepare_fill(const Material& effect) {
  if (Gpu::ready() && effect.effect) drawing::program_for(*effect.effect);
}

}  // namespace tess
