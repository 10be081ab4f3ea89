#pragma once

#include "engine/render/gpu.hpp"

namespace tess::drawing {

// How long the graphics card takes for what is drawn between begin() and end(). The
// answer comes some frames later, so that nobody waits for the card.
class GpuTimer {
 public:
  void begin();
  void end();
  double milliseconds() const { return milliseconds_; }  // negative: not known, or not yet

 private:
  GpuName queries_[4] = {GpuName(GpuName::Kind::QUERY), GpuName(GpuName::Kind::QUERY),
                         GpuName(GpuName::Kind::QUERY), GpuName(GpuName::Kind::QUERY)};
  bool asked_[4] = {};
  int next_ = 0;
  bool running_ = false;
  double milliseconds_ = -1;
};

}  // namespace tess::drawing
