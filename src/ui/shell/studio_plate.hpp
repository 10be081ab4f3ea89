#pragma once

#include "engine/ui/control.hpp"

namespace tess {

// The maker's plate: a heart on brushed steel, bolted down at its corners.
class StudioPlate : public Control {
 public:
  static constexpr Vec2 SIZE{584, 312};

  StudioPlate();

  // A gleam that leans over the plate; its left end at the upper edge.
  void set_glint(double x);

 private:
  void draw(Canvas& canvas) override;
  void draw_face(Canvas& canvas) const;
  void draw_emblem(Canvas& canvas) const;
  void draw_glint(Canvas& canvas) const;

  double glint_ = -88;
};

}  // namespace tess
