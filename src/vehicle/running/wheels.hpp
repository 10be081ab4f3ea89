#pragma once

// Where the road wheels of a tracked running gear stand. Side 0 is the left one.

#include <array>
#include <string_view>

#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess::Design {

inline constexpr int MAX_WHEELS = 12;  // a side
inline constexpr auto SIDE_NAMES = std::to_array<std::string_view>({"左", "右"});

bool add_wheel(Dict design, int side);  // into the widest gap; false when the side is full
double suspension_height(const Dict& design);
double wheel_rest(const Dict& design, const Dict& wheel);  // m from the anchor down to the axle
Vec3 wheel_anchor(const Dict& design, int side, const Dict& wheel);
inline Vec3 wheel_center(const Dict& design, int side, const Dict& wheel) {
  return wheel_anchor(design, side, wheel) - Vec3(0, wheel_rest(design, wheel), 0);
}

}  // namespace tess::Design
