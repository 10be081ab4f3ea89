#pragma once

// Long side skirts: the styles 9 … 14 of the add-on plates.

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/core/polygon.hpp"
#include "engine/core/value.hpp"

namespace tess::Long {

inline constexpr std::string_view PAGE = "long_skirts";
inline constexpr int FIRST = 9;                            // kind
inline constexpr int REAR_SLOT = 1000, FRONT_SLOT = 2000;  // of the pieces across the ends

struct Style {
  std::string_view pattern;  // of its hardware
  int count = 0;
  double gap = 0;                          // m
  double front_angle = 0, rear_angle = 0;  // °
  double front_run = 0, rear_run = 0;      // m
  double front_drop = 0, rear_drop = 0;    // shares of the height
  double front_knee = 0, rear_knee = 0;
};
extern const std::array<Style, 6> STYLES;
const Style& recipe(int kind);

// Of the older panels, one a region: −1 front, 0 middle, 1 rear.
Polygon outline(int kind, int region);
int region(int slot);

Dict brace_defaults();
Dict group_fields();
Dict cover_defaults();
Dict cover_for(int kind);  // with the style's folds

std::array<Vec2, 6> cover_profile(const Dict& plate);                       // m: the top edge with its folds
Polygon cover_outline(const Dict& plate);                                   // in shares of width and height
std::vector<Plane> cells(std::span<const Vec2> outline, const Vec3& size);  // five planes a prism

}  // namespace tess::Long
