#pragma once

#include <cstdint>
#include <vector>

namespace tess::Kernels {

// A picture as readers of printed codes want it.
struct GreyPicture {
  int width = 0, height = 0;
  std::vector<std::uint8_t> grey;  // a byte a pixel, row by row

  std::uint8_t at(int x, int y) const { return grey[std::size_t(y) * width + x]; }
  bool has(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }

  GreyPicture halved() const;
  GreyPicture doubled() const;
  // 0 for what is darker than the pixels around it, up to this distance, else 255.
  GreyPicture black_and_white(int reach) const;
};

// Rings around a dark square mark three corners of a QR code. Counts what may be one in a picture
// in black and white, and stops beyond `most`. It is less particular than readers are: they
// find no more marks than this.
int corner_marks(const GreyPicture& picture, int most);

}  // namespace tess::Kernels
