#pragma once

// What the player aims with: the cross where the gun is to point, and the small ring
// where the next round would land.

#include <string>

#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/simple.hpp"

namespace tess {

class Reticle : public Control {
 public:
  Reticle();

  void show_at(const Vec2& place);           // of the whole screen; its own origin stands there
  void show_range(const std::string& text);  // beside it; empty: nothing
  void show_loading(double progress);        // 0 … 1; 1: loaded, nothing is shown

 private:
  void draw(Canvas& canvas) override;

  Label& range_;
  ProgressBar& loading_;
};

class ImpactRing : public Control {
 public:
  ImpactRing() { set_touch(Touch::IGNORE); }

 private:
  void draw(Canvas& canvas) override;
};

}  // namespace tess
