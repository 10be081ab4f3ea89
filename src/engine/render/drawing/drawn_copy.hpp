#pragma once

#include "engine/render/gpu.hpp"

namespace tess::drawing {

// A copy of what has been drawn so far, for effects that look through it.
class DrawnCopy {
 public:
  // From what is being drawn into, which is to have the size and depth of a Target.
  void take(bool light, bool depth);
  void bind() const;

 private:
  GpuName frame_{GpuName::Kind::FRAME};
  GpuName light_{GpuName::Kind::TEXTURE}, depth_{GpuName::Kind::TEXTURE};
  int width_ = 0, height_ = 0;
};

}  // namespace tess::drawing
