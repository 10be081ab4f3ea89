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
    Rect area;  // that can be tapped
    int axle = 0, side = 0;
    Vec2 center{0.0};
  };

  void draw(Canvas& canvas) override;
  void draw_hull(Canvas& canvas, const Vec2& middle, double scale) const;
  void draw_axle(Canvas& canvas, const Dict& axle, int index, const Vec2& middle, double scale);
  bool pointer(const Pointer& event) override;

  Dict design_;
  int axle_ = -1, side_ = 0;
  Conflicts conflicts_;
  std::vector<Wheel> wheels_;
  std::optional<Vec2> start_;
};

}  // namespace tess
