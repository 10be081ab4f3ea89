#pragma once

#include "engine/core/color.hpp"
#include "engine/core/math.hpp"

namespace tess {

// One number a side.
struct Sides {
  double left = 0, top = 0, right = 0, bottom = 0;

  static constexpr Sides all(double width) { return {width, width, width, width}; }
  static constexpr Sides of(double across, double down) { return {across, down, across, down}; }
  bool operator==(const Sides&) const = default;
  Vec2 sum() const { return {left + right, top + bottom}; }
  Vec2 corner() const { return {left, top}; }
};

// The look of a panel, button or field.
struct BoxStyle {
  Color fill{0, 0, 0, 0};
  Color line{0, 0, 0, 0};  // of the border; a transparent one leaves the fill up to the edge
  Sides border;
  double radius = 0;
  Sides margins;  // kept free around the content

  bool operator==(const BoxStyle&) const = default;
};

}  // namespace tess
