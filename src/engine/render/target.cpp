/*
 * Draws into textures through framebuffers and reads pixels back from them or from the window. A
 * new size only drops the framebuffer, and the next begin() builds storage to fit. With more than
 * one sample a pixel, drawing goes to samples_frame_, and resolve() averages it into the texture
 * behind frame_ when texture() or read() asks. The drawn_ flag saves repeating that copy until
 * begin() is called again.
 */
#include <epoxy/gl.h>

#include <algorithm>

#include "engine/render/gpu.hpp"
#include "engine/render/texture.hpp"

namespace tess {

Target::Target(int width, int height, const Options& options)
    : options_(options), shared_(std::make_shared<Texture>(Image(), Texture::Options{})), texture_(shared_) {
  resize(width, height);
}

void Target::resize(int width, int height) {
  // Neither side falls below 1: 0 by 300 becomes 1 by 300.
  ImageSize size{std::max(width, 1), std::max(height, 1)};
  if (size == shared_->size_) return;
  // Written into the shared texture itself, so holders of the TextureRef see the new size.
  shared_->size_ = size;
  frame_.release();
}

void Target::begin() {
  if (!Gpu::ready()) return;
  if (frame_.get() == 0) build();
  Gpu::set_output({options_.samples > 1 ? samples_frame_.get() : frame_.get(), width(), height()});
  drawn_ = true;
}

const TextureRef& Target::texture() {
  resolve();
  return texture_;
}

Image Target::read() {
  if (frame_.get() == 0) return {};
  resolve();
  Image image(width(), height(), options_.floats ? Image::Format::FLOATS : Image::Format::RGBA);
  // resolve() may leave another framebuffer bound. This one has single samples, as glReadPixels
  // requires.
  glBindFramebuffer(GL_READ_FRAMEBUFFER, frame_.get());
  glReadPixels(0, 0, width(), height(), GL_RGBA, options_.floats ? GL_FLOAT : GL_UNSIGNED_BYTE,
               image.bytes().data());
  return image;
}

void Target::build() {
  auto color = GLenum(options_.floats ? GL_RGBA16F : GL_RGBA8);
  // This texture has neither image nor file, so Texture::upload() cannot fill it: its PLAIN name
  // is made here.
  GpuName& name = shared_->names_[0];
  name.release();
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, name.make());
  glTexImage2D(GL_TEXTURE_2D, 0, GLint(color), width(), height(), 0, GL_RGBA,
               options_.floats ? GL_HALF_FLOAT : GL_UNSIGNED_BYTE, nullptr);
  const std::size_t pixels = std::size_t(width()) * height(), pixel_bytes = options_.floats ? 8 : 4;
  name.holds(pixels * pixel_bytes);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  glBindFramebuffer(GL_FRAMEBUFFER, frame_.make());
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, name.get(), 0);

  // Asking for 8 where the card can do 4 gives 4.
  int samples = std::min(options_.samples, Gpu::facts().most_samples);
  if (options_.samples > 1) {
    glBindFramebuffer(GL_FRAMEBUFFER, samples_frame_.make());
    glBindRenderbuffer(GL_RENDERBUFFER, samples_.make());
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, color, width(), height());
    samples_.holds(pixels * pixel_bytes * samples);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, samples_.get());
  }
  // Depth joins whichever framebuffer was bound last: samples_frame_ with several samples, else
  // frame_. Its sample count must match the color's, or the framebuffer is incomplete.
  if (options_.depth) {
    glBindRenderbuffer(GL_RENDERBUFFER, depth_.make());
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, options_.samples > 1 ? samples : 0,
                                     GL_DEPTH_COMPONENT32F, width(), height());
    depth_.holds(pixels * 4 * std::max(samples, 1));
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth_.get());
  }
}

void Target::resolve() {
  if (!drawn_ || options_.samples <= 1 || frame_.get() == 0) return;
  glBindFramebuffer(GL_READ_FRAMEBUFFER, samples_frame_.get());
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame_.get());
  // A scissor left on would cut the blit down to its rectangle.
  glDisable(GL_SCISSOR_TEST);
  glBlitFramebuffer(0, 0, width(), height(), 0, 0, width(), height(), GL_COLOR_BUFFER_BIT, GL_NEAREST);
  // Puts back the current output, so that a resolve in the middle of a pass does not divert later
  // drawing.
  glBindFramebuffer(GL_FRAMEBUFFER, Gpu::output().frame);
  drawn_ = false;
}

Image read_window(int width, int height) {
  if (!Gpu::ready()) return {};
  Image upside_down(width, height, Image::Format::RGBA), image = upside_down;
  glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
  glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, upside_down.bytes().data());
  auto row = std::size_t(width) * 4;
  // OpenGL gives the window's bottom row first. With a height of 3, row 0 is taken from row 2.
  for (int y = 0; y < height; ++y) {
    auto from = upside_down.bytes().subspan((height - 1 - y) * row, row);
    std::copy(from.begin(), from.end(), image.bytes().begin() + std::ptrdiff_t(y * row));
  }
  return image;
}

}  // namespace tess
