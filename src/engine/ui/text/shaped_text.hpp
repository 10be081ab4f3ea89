#pragma once

// Text turned into placed letters, independent of its size: it is shaped once
// and then measured, wrapped and drawn at any size.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/text/font.hpp"

namespace tess {

struct ShapedText {
  // Lengths are shares of the font size.
  struct Glyph {
    std::uint32_t id;  // in its face
    std::uint16_t face;
    float x, y;  // from the place of its cluster, y down
  };

  enum class Break : std::uint8_t { NEVER, ALLOWED, FORCED };  // a line feed forces

  // What the caret steps over: one character with its marks.
  struct Cluster {
    std::uint32_t byte;  // where it begins in the text
    std::uint32_t first_glyph;
    float advance;
    Break after;
    bool space;
  };

  std::shared_ptr<const Font> font;
  std::string text;
  std::vector<Glyph> glyphs;
  std::vector<Cluster> clusters;

  std::uint32_t glyphs_end(std::size_t cluster) const {
    return cluster + 1 < clusters.size() ? clusters[cluster + 1].first_glyph : std::uint32_t(glyphs.size());
  }
  std::size_t byte(std::size_t cluster) const {  // also for the place after the last one
    return cluster < clusters.size() ? clusters[cluster].byte : text.size();
  }
  std::size_t cluster_at(std::size_t byte) const;  // the one that holds this byte
};

// The same line of the same font is shaped once and shared for as long as it is in use. A text of
// many lines is put together from them: where one line comes or changes, the others cost little.
std::shared_ptr<const ShapedText> shape(const std::shared_ptr<const Font>& font, std::string_view text);

}  // namespace tess
