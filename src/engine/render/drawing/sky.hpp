#pragma once

// The background of a world, and a small blurred copy of it that smooth surfaces mirror (an environment map).

#include "engine/render/drawing/frame_block.hpp"
#include "engine/render/drawing/programs.hpp"
#include "engine/render/environment.hpp"

namespace tess::drawing {

class Sky {
 public:
  // Renews what surfaces mirror when the background has changed.
  void update(const Environment& environment, const FrameBlock& frame);
  void bind() const;
  void note(const Environment& environment, Fingerprint& print) const;  // after update()

  // Where nothing has been drawn yet. The frame's block is bound.
  static void draw(const Environment& environment);

 private:
  void paint_sides(const Environment& environment, const FrameBlock& frame);

  GpuName texture_{GpuName::Kind::TEXTURE}, frame_{GpuName::Kind::FRAME};
  std::uint64_t shown_ = 0;  // all that its look depends on
};

}  // namespace tess::drawing
