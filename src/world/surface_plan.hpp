#pragma once

// A map's ground seen from above, as the ground's material reads it. Of every pixel
//   red    is bare earth: from 0.6 on a road, at 1 the ruts where water stands,
//   green  is paving,
//   blue   is crops,
//   alpha  is the open sky over it: less under trees and along walls.
//
//   SurfacePlan plan(area);
//   plan.paint(lane, [](const Vec2& point, Color& ground) { ground.r = 0.8; });
//   plan.apply(*material);

#include <memory>

#include "engine/core/geometry.hpp"
#include "engine/render/material.hpp"

namespace tess {

class SurfacePlan {
 public:
  explicit SurfacePlan(const Rect& area, double pixel = 0.3);  // m; all of it open meadow
  SurfacePlan(const Rect& area, Image image);                  // row 0 at the low z edge

  const Image& image() const { return image_; }

  // Calls change(point, color) for every pixel whose middle lies in the part.
  template <class F>
  void paint(const Rect& part, F&& change) {
    const Vec2 pixel = area_.size() / Vec2(image_.width(), image_.height());
    const Vec2 from = (part.low - area_.low) / pixel, to = (part.high - area_.low) / pixel;
    const int right = std::min(int(std::ceil(to.x - 0.5)), image_.width()),
              bottom = std::min(int(std::ceil(to.y - 0.5)), image_.height());
    for (int y = std::max(int(std::ceil(from.y - 0.5)), 0); y < bottom; ++y) {
      for (int x = std::max(int(std::ceil(from.x - 0.5)), 0); x < right; ++x) {
        Color color = image_.pixel(x, y);
        change(area_.low + Vec2(x + 0.5, y + 0.5) * pixel, color);
        image_.set_pixel(x, y, color);
      }
    }
  }
  void shade(const Vec2& point, double radius, double darkness);  // under the crown of a tree

  // Shows it as it is now; call it again after changes.
  void apply(Material& ground);

 private:
  Rect area_;
  Image image_;
  std::shared_ptr<Texture> texture_;
};

}  // namespace tess
