#pragma once

// Images made from code.
//
//   auto arrow = line_icon("M4 10h12M11 5l5 5-5 5");

#include <string_view>
#include <vector>

#include "engine/render/texture.hpp"

namespace tess {

// Icons of one stroke with round ends and corners. The path is that of SVG: M L H V C S
// Q T A Z, upper case for places, lower case for steps. Reading stops at the first thing
// it does not know.
struct IconStyle {
  double grid = 20;  // side of the square that the path is drawn in
  double scale = 2;  // pixels a unit of that grid; the canvas draws it anew in the size that it shows
  double stroke = 1.55;
  Color color{0.796, 0.78, 0.714};
};

TextureRef line_icon(std::string_view path, const IconStyle& style = {});

bool is_line_icon(const TextureRef& texture);
Image redrawn_icon(const TextureRef& icon, int side);  // so many pixels wide and high

// From left to right through the colours, each at its share of the width, in rising order.
struct ColorStop {
  double at;  // 0 … 1
  Color color;
};
Image gradient(const std::vector<ColorStop>& stops, int width = 512, int height = 2);

}  // namespace tess
