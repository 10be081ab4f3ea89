#pragma once

// A font: one file and the platform's own faces behind it, for characters that
// the file lacks. What no face has shows as a box.
//
// Sizes are in units of the user interface; a letter's em square is `size` high.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace tess {

// A letter's shape in one size: its coverage, 0 … 255, row by row from the top.
struct GlyphPicture {
  int left = 0, top = 0;  // of the picture's corner, seen from the pen on the baseline; y runs down
  int width = 0, height = 0;
  std::vector<std::uint8_t> coverage;
};

class Font {
 public:
  // Cheap when repeated: a file is opened once. With no such file the platform's font serves.
  static std::shared_ptr<Font> load(const std::string& path);
  static std::shared_ptr<Font> platform();

  ~Font();
  Font(const Font&) = delete;
  Font& operator=(const Font&) = delete;

  // Whole units, so that lines of text stay on the grid of pixels.
  double ascent(double size) const;  // above the baseline
  double descent(double size) const;
  double line_height(double size) const { return ascent(size) + descent(size); }

  int face_for(char32_t character) const;  // its place in the chain; 0 when none has it

  // The letter `size` pixels high, moved right by `shift` (0 … 1) pixels and grown by
  // `outline` pixels on every side.
  GlyphPicture picture(int face, std::uint32_t glyph, double size, double shift, double outline = 0) const;

  struct Face;
  const Face& face(int index) const { return *faces_[index]; }

 private:
  Font() = default;

  std::vector<std::shared_ptr<Face>> faces_;  // never empty: the last resort has no file
};

}  // namespace tess
