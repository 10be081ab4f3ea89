/*
 * Copies the picture drawn so far, its light, its depth or both, into textures that shaders can
 * read while drawing goes on into the original. take() makes a texture when it is first wanted and
 * lets go of both when the output changes its size; bind() then puts them at the units that
 * programs.cpp gives to drawn_picture and drawn_depth. The output that take() finds is set again
 * at its end.
 */
#include "engine/render/drawing/drawn_copy.hpp"

#include <epoxy/gl.h>

#include "engine/render/drawing/programs.hpp"

namespace tess::drawing {

namespace {

void make_texture(GpuName& name, GLint format, GLenum channels, const Gpu::Output& size) {
  name.release();
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, name.make());
  glTexImage2D(GL_TEXTURE_2D, 0, format, size.width, size.height, 0, channels, GL_FLOAT, nullptr);
  // Light may be smoothed between pixels; depth may not, since a mean of two depths would lie on
  // neither surface.
  int filter = channels == GL_RGBA ? GL_LINEAR : GL_NEAREST;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  // Four half floats make 8 bytes a pixel, one float of depth 4: light at 1920 x 1080 holds
  // 16,588,800.
  name.holds(std::size_t(size.width) * size.height * (channels == GL_RGBA ? 8 : 4));
}

}  // namespace

void DrawnCopy::take(bool light, bool depth) {
  Gpu::Output output = Gpu::output();
  bool fits = frame_.get() != 0 && width_ == output.width && height_ == output.height;
  if (!fits) {
    width_ = output.width;
    height_ = output.height;
    light_.release();
    depth_.release();
  }
  if (light && light_.get() == 0) make_texture(light_, GL_RGBA16F, GL_RGBA, output);
  if (depth && depth_.get() == 0) make_texture(depth_, GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, output);

  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame_.make());
  glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, light_.get(), 0);
  glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth_.get(), 0);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, output.frame);
  // The scissor clips a blit, too, and would leave old pixels in the copy.
  glDisable(GL_SCISSOR_TEST);
  int parts = (light ? GL_COLOR_BUFFER_BIT : 0) | (depth ? GL_DEPTH_BUFFER_BIT : 0);
  glBlitFramebuffer(0, 0, width_, height_, 0, 0, width_, height_, GLbitfield(parts), GL_NEAREST);
  Gpu::set_output(output);
}

void DrawnCopy::bind() const {
  glActiveTexture(GL_TEXTURE0 + Unit::DRAWN);
  glBindTexture(GL_TEXTURE_2D, light_.get());
  glActiveTexture(GL_TEXTURE0 + Unit::DRAWN_DEPTH);
  glBindTexture(GL_TEXTURE_2D, depth_.get());
}

}  // namespace tess::drawing
