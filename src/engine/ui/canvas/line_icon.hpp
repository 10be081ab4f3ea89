#pragma once

// Line icons from path data: one stroke with round ends and corners.
//
//   auto arrow = Texture::make(line_icon("M4 10h12M11 5l5 5-5 5"));
//
// The data is that of SVG paths: M L H V C S Q T A Z, upper case for places,
// lower case for steps. Reading stops at the first thing it does not know.

#include <string_view>

#include "engine/render/image.hpp"

namespace tess {

struct IconStyle {
  double grid = 20;  // side of the square that the path is drawn in
  double scale = 2;  // pixels a unit of that grid
  double stroke = 1.55;
  Color color{0.796, 0.78, 0.714};
};

Image line_icon(std::string_view path, const IconStyle& style = {});

}  // namespace tess
