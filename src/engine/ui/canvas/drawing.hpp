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
  // Where a stretch of the triangles gets its colours from. An effect has no triangles:
  // it fills its extent.
  enum class Source : std::uint8_t { PLAIN, SHEET, TEXTURE, EFFECT };
  struct Part {
    Source source;
    TextureRef texture;
    MaterialRef effect;
    Rect extent;                // in pixels
    std::uint32_t corners = 0;  // how many are its own; they follow those of the part before it
    std::uint32_t indices = 0;
  };

  std::vector<Corner> corners;
  std::vector<std::uint32_t> indices;  // count from the first corner of their part
  std::vector<Part> parts;
  unsigned edition = 0;  // of the sheet

  void clear() {
    corners.clear();
    indices.clear();
    parts.clear();
  }
};

}  // namespace tess
