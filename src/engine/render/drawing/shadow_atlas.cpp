/*
 * Keeps a depth texture with a framebuffer around it, into which several shadow maps are drawn
 * side by side. prepare() must come first; then clear() empties the whole square once, begin()
 * picks the part for each map, and bind() hands the texture to the shaders.
 */
#include "engine/render/drawing/shadow_atlas.hpp"

#include <epoxy/gl.h>

namespace tess::drawing {

void ShadowAtlas::prepare(int side, bool sixteen_bits) {
  // Called for every picture, so it returns early unless the side or the depth format has changed.
  if (frame_.get() != 0 && side_ == side && sixteen_bits_ == sixteen_bits) return;
  side_ = side;
  sixteen_bits_ = sixteen_bits;
  texture_.release();
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, texture_.make());
  glTexImage2D(GL_TEXTURE_2D, 0, sixteen_bits ? GL_DEPTH_COMPONENT16 : GL_DEPTH_COMPONENT32F, side, side, 0,
               GL_DEPTH_COMPONENT, sixteen_bits ? GL_UNSIGNED_SHORT : GL_FLOAT, nullptr);
  texture_.holds(std::size_t(side) * side * (sixteen_bits ? 2 : 4));
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  // Reading the texture gives the result of a comparison, blended between texels by the linear
  // filter, instead of a depth.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC,
                  Gpu::facts().reversed_depth ? GL_GEQUAL : GL_LEQUAL);
  glBindFramebuffer(GL_FRAMEBUFFER, frame_.make());
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, texture_.get(), 0);
  // There is no colour to draw or read, only depth.
  GLenum none = GL_NONE;
  glDrawBuffers(1, &none);
  glReadBuffer(GL_NONE);
}

void ShadowAtlas::clear() {
  glBindFramebuffer(GL_FRAMEBUFFER, frame_.get());
  // Both the scissor and a closed depth mask would hold glClear back.
  glDisable(GL_SCISSOR_TEST);
  Gpu::set({.depth_write = true});
  glClear(GL_DEPTH_BUFFER_BIT);
}

void ShadowAtlas::begin(const Vec2& corner, int map_side) {
  glBindFramebuffer(GL_FRAMEBUFFER, frame_.get());
  glViewport(int(corner.x), int(corner.y), map_side, map_side);
}

void ShadowAtlas::bind(int unit) const {
  glActiveTexture(GL_TEXTURE0 + GLenum(unit));
  glBindTexture(GL_TEXTURE_2D, texture_.get());
}

}  // namespace tess::drawing
