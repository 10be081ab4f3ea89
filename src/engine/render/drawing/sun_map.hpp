#pragma once

// The sun's shadow maps: up to four squares in one texture (cascades), each covering a farther
// and larger part of what the camera sees.

#include <array>

#include "engine/render/drawing/shadow_atlas.hpp"
#include "engine/render/lens.hpp"
#include "engine/render/lights.hpp"

namespace tess::drawing {

class SunMap {
 public:
  struct Part {
    double end = 0;            // distance from the camera, m
    double texel = 0;          // m
    Matrix clip_from_place;    // for drawing it
    Vec3 scale, shift;         // from metres along the axes to a place in the texture, for reading it
    std::array<Vec3, 3> axes;  // right, up and towards the sun
    Vec3 center;               // in the world
    double reach = 0;          // half of its side, m
  };

  // The side of the whole texture, texels; 0 for no shadows.
  static void set_size(int size, bool sixteen_bits);
  static int size();

  void fit(const Eye& eye, const Vec3& to_sun, const ShadowOptions& options);
  int count() const { return count_; }
  const Part& part(int i) const { return parts_[i]; }
  static bool may_darken(const Part& part, const Box& box);  // its shadow may fall into the part

  void clear();
  void begin(int part);  // what follows is drawn into that part
  void bind(int unit) const;

 private:
  std::array<Part, 4> parts_;
  int count_ = 0;
};

}  // namespace tess::drawing
