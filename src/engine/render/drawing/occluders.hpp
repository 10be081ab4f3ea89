#pragma once

// What large boxes hide from an eye (occlusion culling).

#include <vector>

#include "engine/core/geometry.hpp"

namespace tess::drawing {

class Occluders {
 public:
  void clear() { count_ = 0; }
  // One that the eye is in hides nothing; of many only the first few count.
  void add(const Vec3& eye, const Vec3& size, const Transform& pose);
  bool hide(const Box& box) const;

 private:
  static constexpr std::size_t MOST = 16;
  std::vector<std::vector<Plane>> regions_;  // behind each box, kept for their memory
  std::size_t count_ = 0;
};

}  // namespace tess::drawing
