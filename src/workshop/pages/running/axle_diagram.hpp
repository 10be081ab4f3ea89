#pragma once

// A wheeled vehicle from above: its hull, axles and wheels. Those that strike the hull are
// marked, and each can be tapped.

#include <map>
#include <optional>
#include <vector>

#include "engine/core/value.hpp"
#include "engine/ui/control.hpp"

namespace tess {

class AxleDiagram : public Control {
 public:
  AxleDiagram();

  using Conflicts = std::map<std::pair<int, int>, int>;  // see WheelClearance::conflicts
  void setup(const Dict& design, int axle, int side, Conflicts conflicts);

  Signal<int, int> wheel_picked;  // place of its axle in the list; side, 0 left

 private:
  struct Wheel {
    Dict axle;
    int index = 0, side = 0;  // of its axle in the list; 0 left
    Vec2 center{0.0};
    Rect area;
  };
  std::vector<Wheel> wheels() const;  // an axle's left one first
  double scale() const;               // units a metre
  Vec2 middle() const { return size() / 2.0 + Vec2(0, 3); }

  void draw(Canvas& canvas) override;
  void draw_hull(Canvas& canvas) const;
  void draw_wheel(Canvas& canvas, const Wheel& wheel) const;
  bool pointer(const Pointer& event) override;

  Dict design_;
  int axle_ = -1, side_ = 0;
  Conflicts conflicts_;
  std::optional<Vec2> start_;  // of a press
};

}  // namespace tess
