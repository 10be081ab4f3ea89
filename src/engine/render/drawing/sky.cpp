/*
 * Paints the surroundings into a small cube map that smooth surfaces mirror, and draws the sky
 * behind a picture. update() repaints the cube only when the fingerprint of what it shows has
 * changed, and it must run before bind() or note(), which rely on its result. draw() serves both
 * the cube and the picture: it takes its view from whichever frame block is bound.
 */
#include "engine/render/drawing/sky.hpp"

#include <epoxy/gl.h>

#include <utility>

namespace tess::drawing {

namespace {

constexpr int SIDE = 32;  // pixels; five times halved for the roughest surfaces

// Right, up and back of a camera that looks through each side of the cube.
struct Side {
  Vec3 right, up, back;
};
const Side SIDES[6] = {
    {{0, 0, -1}, {0, -1, 0}, {-1, 0, 0}}, {{0, 0, 1}, {0, -1, 0}, {1, 0, 0}},
    {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}},   {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
    {{1, 0, 0}, {0, -1, 0}, {0, 0, -1}},  {{-1, 0, 0}, {0, -1, 0}, {0, 0, 1}},
};

// The frame's block seen from within the cube.
void send_frame(const FrameBlock& block) {
  // One buffer for all skies. glBufferData gives it fresh contents for each side, and draws
  // already issued keep the old ones.
  static GpuName buffer(GpuName::Kind::BUFFER);
  glBindBuffer(GL_UNIFORM_BUFFER, buffer.make());
  glBufferData(GL_UNIFORM_BUFFER, sizeof block, &block, GL_STREAM_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, Block::FRAME, buffer.get());
}

}  // namespace

void Sky::update(const Environment& environment, const FrameBlock& frame) {
  Fingerprint wanted;
  wanted.add(Gpu::run());
  if (environment.sky) {
    const std::vector<std::uint8_t>& inputs = environment.sky->values.block();
    wanted.add(environment.sky->effect);
    wanted.add(inputs.data(), inputs.size());
    wanted.add(frame.sun_direction, sizeof frame.sun_direction);
    wanted.add(frame.sun_color, sizeof frame.sun_color);
  } else {
    wanted.add(&environment.background, sizeof environment.background);
  }
  // The new value is stored even as the old one is compared, so the same surroundings are painted
  // once.
  if (wanted.value() == std::exchange(shown_, wanted.value())) return;
  paint_sides(environment, frame);
}

void Sky::paint_sides(const Environment& environment, const FrameBlock& frame) {
  // Asked before make(), after which the name is no longer 0.
  bool is_new = texture_.get() == 0;
  glActiveTexture(GL_TEXTURE0 + Unit::SKY_MAP);
  glBindTexture(GL_TEXTURE_CUBE_MAP, texture_.make());
  if (is_new) {
    for (int i = 0; i < 6; ++i)
      glTexImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + i, 0, GL_RGBA16F, SIDE, SIDE, 0, GL_RGBA, GL_HALF_FLOAT,
                   nullptr);
    glTexParameteri(GL_TEXTURE_CUBE_MAP, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    glTexParameteri(GL_TEXTURE_CUBE_MAP, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  }
  glBindFramebuffer(GL_FRAMEBUFFER, frame_.make());
  glDisable(GL_SCISSOR_TEST);
  glViewport(0, 0, SIDE, SIDE);
  Color flat = linear_light(environment.background);
  for (int i = 0; i < 6; ++i) {
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_CUBE_MAP_POSITIVE_X + i,
                           texture_.get(), 0);
    // Without a sky this flat colour is all that the side shows.
    Gpu::clear(flat);
    if (!environment.sky) continue;
    FrameBlock block = frame;
    auto write = [](float(&out)[4], const Vec3& v) {
      out[0] = float(v.x), out[1] = float(v.y), out[2] = float(v.z);
    };
    write(block.camera_right, SIDES[i].right);
    write(block.camera_up, SIDES[i].up);
    write(block.camera_back, SIDES[i].back);
    // Half a view of 1 at a distance of 1 is 45 degrees, so each side sees 90 and the six close
    // without gaps. The third number marks a lens that is not parallel.
    block.lens[0] = block.lens[1] = block.lens[2] = 1;
    std::fill_n(block.sun_color, 4, 0.f);  // the sun's own highlight is drawn by its light
    send_frame(block);
    draw(environment);
  }
  // Bound again because drawing the sky may have bound its own textures; the smaller levels are
  // made only once all six sides are complete.
  glBindTexture(GL_TEXTURE_CUBE_MAP, texture_.get());
  glGenerateMipmap(GL_TEXTURE_CUBE_MAP);
}

void Sky::bind() const {
  glActiveTexture(GL_TEXTURE0 + Unit::SKY_MAP);
  glBindTexture(GL_TEXTURE_CUBE_MAP, texture_.get());
}

// shown_ stands for the cube, so update() has to come first; the look of the sky is added because
// the picture also shows it directly.
void Sky::note(const Environment& environment, Fingerprint& print) const {
  print.add(shown_);
  if (environment.sky) note_look(*environment.sky, print);
}

void Sky::draw(const Environment& environment) {
  if (!environment.sky || !environment.sky->effect) return;
  const Program& program = program_for(*environment.sky->effect);
  if (!program.ok()) return;
  program.use();
  send_inputs(*environment.sky);
  bind_textures(*environment.sky);
  // Drawn after the opaque things, the sky fills only what they leave free. The cube's framebuffer
  // has no depth, and there the test lets everything pass.
  Gpu::set({.depth_test = true});
  Gpu::draw_corners();
}

}  // namespace tess::drawing
