/*
 * Gathers blocks and instances in ordinary memory, then hands them to the card in two uploads.
 * Blocks are made first, send() follows, and bind() comes last, for it points into the buffer that
 * send() filled.
 */
#include "engine/render/drawing/frame_data.hpp"

#include <epoxy/gl.h>

namespace tess::drawing {

namespace {

// Every card takes blocks that begin at multiples of this.
constexpr std::size_t ALIGNMENT = 256;

}  // namespace

void FrameData::clear() {
  blocks_.clear();
  instances_.clear();
}

std::uint8_t* FrameData::make_block(int size, Place& place) {
  // Rounds the end up to a multiple: after 300 bytes the new block begins at 512, after exactly
  // 256 at 256.
  place = Place((blocks_.size() + ALIGNMENT - 1) / ALIGNMENT * ALIGNMENT);
  blocks_.resize(place + size);
  return blocks_.data() + place;
}

void FrameData::send() {
  glBindBuffer(GL_UNIFORM_BUFFER, block_buffer_.make());
  glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(blocks_.size()), blocks_.data(), GL_STREAM_DRAW);
  glBindBuffer(GL_ARRAY_BUFFER, instance_buffer_.make());
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(instances_.size() * sizeof(Instance)), instances_.data(),
               GL_STREAM_DRAW);
}

void FrameData::bind(int block, Place place, int size) const {
  glBindBufferRange(GL_UNIFORM_BUFFER, GLuint(block), block_buffer_.get(), place, size);
}

}  // namespace tess::drawing
