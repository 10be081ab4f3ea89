#pragma once

#include "engine/render/gpu.hpp"

namespace tess::drawing {

// A square depth texture that holds one or more shadow maps.
class ShadowAtlas {
 public:
  void prepare(int side, bool sixteen_bits);  // texels
  int side() const { return side_; }

  void clear();                                  // all of it
  void begin(const Vec2& corner, int map_side);  // what follows is drawn into a part, texels
  void bind(int unit) const;

 private:
  int side_ = 0;
  bool sixteen_bits_ = false;
  GpuName texture_{GpuName::Kind::TEXTURE}, frame_{GpuName::Kind::FRAME};
};

}  // namespace tess::drawing
