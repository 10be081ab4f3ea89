#pragma once

// The marks over the land: the cross where the gun is to point, the small ring where the
// next round would land, and how far away the last one did.

#include <string>

#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/simple.hpp"

namespace tess {

class Reticle : public Control {
 public:
  Reticle();

  void show_range(const std::string& text, bool old);  // an old one is no longer of what it points at
  void show_loading(double progress);                  // 0 … 1; 1: loaded, nothing is shown
  void make_room(bool for_sight);                      // an open gun sight has a larger mark of its own

 private:
  void draw(Canvas& canvas) override;

  bool in_sight_ = false;
  Label& range_;
  ProgressBar& loading_;
};

class PredictedImpact : public Control {
 public:
  PredictedImpact() { set_touch(Touch::IGNORE); }

 private:
  void draw(Canvas& canvas) override;
};

class ImpactDistance : public Label {
 public:
  ImpactDistance();

  void show_over(const Vec2& place, double distance, double left);  // m; s that it still shows
};

}  // namespace tess
