#pragma once

// One face of a font file, open in FreeType (which draws) and HarfBuzz (which places).

#include <ft2build.h>
#include <hb.h>

#include <memory>

#include "engine/ui/text/font.hpp"
#include FT_FREETYPE_H

namespace tess {

FT_Library font_library();

struct Font::Face {
  FT_Face drawing = nullptr;  // both are null in the face of last resort, which shows boxes
  hb_font_t* placing = nullptr;
  double ascent = 0.88, descent = 0.22;  // shares of the size

  Face() = default;
  ~Face();
  Face(const Face&) = delete;
  Face& operator=(const Face&) = delete;

  static std::shared_ptr<Face> open(const std::string& path);  // null when it is no font
  std::uint32_t glyph(char32_t character) const;               // 0 when it is lacking
};

}  // namespace tess
