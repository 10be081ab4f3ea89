#pragma once

// What a canvas has recorded: triangles, ready for the graphics card.

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/render/material.hpp"

namespace tess {

struct Drawing {
  struct Corner {
    float x, y;            // pixels, from the drawing's own corner
    float u, v;            // pixels of the sheet, or 0 … 1 of a texture of its own
    std::uint8_t rgba[4];  // not multiplied by alpha
  };
  // A stretch of the triangles with the same texture; null stands for the sheet. Or,
  // without triangles, a rectangle filled by a screen effect.
  struct Part {
    TextureRef texture;
    std::uint32_t end;  // of its indices; it begins where the part before it ends
    MaterialRef effect = nullptr;
    Rect area = {};  // of the effect, in pixels
  };

  std::vector<Corner> corners;
  std::vector<std::uint32_t> indices;
  std::vector<Part> parts;
  Rect extent;           // in pixels
  unsigned edition = 0;  // of the sheet

  void clear() {
    corners.clear();
    indices.clear();
    parts.clear();
    extent = {};
  }
};

}  // namespace tess
