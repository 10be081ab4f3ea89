#pragma once

// A plant as it looks from afar: the pictures that stand for its finished model there.

#include "engine/render/image.hpp"
#include "kit/form.hpp"

namespace tess {

struct Portrait {
  static constexpr int VIEWS = 3;

  Image colors;
  // The normals as its viewer has them: to the right, up, towards him; and how far each leaf is before the
  // trunk, from −DEEPEST to DEEPEST.
  Image facing;
  static constexpr double DEEPEST = 5;  // m; distant_leaves.glsl knows it

  // Seen level from the directions in which cards through its trunk look. Each fills a quarter of the
  // pictures with `room`: metres across and up, around `middle`.
  static Portrait paint(const Form& plant, const Vec3& middle, const Vec2& room);

  static Vec3 aside(int view);  // the way to the right in that view
  static Vec2 corner(int view) { return 0.5 * Vec2(view % 2, view / 2); }  // of its quarter: 0 or 0.5
};

}  // namespace tess
