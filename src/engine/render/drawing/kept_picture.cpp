/*
 * Decides which calls stand still, and copies their picture to and from a framebuffer of its own.
 * plan() comes first: it compares the sorted fingerprints with the last ones and settles what
 * shows() answers until the next plan(). After MAKE the caller draws those calls and saves; after
 * TAKE it loads what was saved.
 */
#include "engine/render/drawing/kept_picture.hpp"

#include <epoxy/gl.h>

#include <algorithm>
#include <utility>

namespace tess::drawing {

namespace {

void copy(unsigned from, unsigned to, int width, int height) {
  glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
  glDisable(GL_SCISSOR_TEST);
  glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT,
                    GL_NEAREST);
}

}  // namespace

KeptPicture::Use KeptPicture::plan(std::uint64_t around, std::vector<std::uint64_t>& calls,
                                   std::uint64_t over) {
  std::ranges::sort(calls);
  ++picture_;
  before_.swap(seen_);
  seen_.clear();
  // Both lists are sorted, so one walk finds the calls that stayed and hands on their `since`. A
  // match uses up its entry: if a print was there twice and now comes three times, the third
  // counts as new.
  auto known = before_.begin();
  std::size_t stayed = 0;  // calls
  for (std::size_t call : calls) {
    while (known != before_.end() && known->call < call) ++known;
    bool stays = known != before_.end() && known->call == call;
    stayed += stays;
    seen_.push_back({call, stays ? (known++)->since : picture_});
  }
  const bool same_around = around == std::exchange(around_, around),
             same_over = over == std::exchange(over_, over);
  unchanged_ = same_around && same_over && stayed == before_.size() && calls == shown_;
  if (!same_around) {
    shown_.clear();
    return Use::NOTHING;
  }
  const bool lost = !std::ranges::includes(calls, shown_);
  // Being equal, not greater, asks for a new kept picture just once: a call first seen in picture
  // 5 does so in picture 25.
  const bool rested = std::ranges::any_of(
      seen_, [&](const Seen& seen) { return picture_ - seen.since == REST && !shows(seen.call); });
  if (!shown_.empty() && !lost && !rested) return Use::TAKE;
  shown_.clear();
  // A remake takes in whatever was in the last picture, too, even if it has not rested for the
  // full time.
  for (const Seen& seen : seen_)
    if (seen.since != picture_) shown_.push_back(seen.call);
  return shown_.empty() ? Use::NOTHING : Use::MAKE;
}

bool KeptPicture::shows(std::uint64_t call) const {
  return std::ranges::binary_search(shown_, call);
}

bool KeptPicture::can_keep(int samples) {
  // OpenGL ES cannot blit into a multisampled framebuffer, as load() would have to.
  return samples <= 1 || epoxy_is_desktop_gl();
}

void KeptPicture::save(int samples) {
  Gpu::Output output = Gpu::output();
  // Limited before it is compared, or a wish beyond the card's limit would make new buffers at
  // every save.
  samples = std::min(samples, Gpu::facts().most_samples);
  if (frame_.get() == 0 || width_ != output.width || height_ != output.height || samples_ != samples) {
    width_ = output.width;
    height_ = output.height;
    samples_ = samples;
    glBindFramebuffer(GL_FRAMEBUFFER, frame_.make());
    auto add = [&](GpuName& name, GLenum format, GLenum place, int bytes) {
      glBindRenderbuffer(GL_RENDERBUFFER, name.make());
      glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? samples : 0, format, width_, height_);
      name.holds(std::size_t(width_) * height_ * bytes * std::max(samples, 1));
      glFramebufferRenderbuffer(GL_FRAMEBUFFER, place, GL_RENDERBUFFER, name.get());
    };
    add(light_, GL_RGBA16F, GL_COLOR_ATTACHMENT0, 8);
    add(depth_, GL_DEPTH_COMPONENT32F, GL_DEPTH_ATTACHMENT, 4);
  }
  copy(output.frame, frame_.get(), width_, height_);
  Gpu::set_output(output);
}

void KeptPicture::load() const {
  Gpu::Output output = Gpu::output();
  copy(frame_.get(), output.frame, width_, height_);
  Gpu::set_output(output);
}

}  // namespace tess::drawing
