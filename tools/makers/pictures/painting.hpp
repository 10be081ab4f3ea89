#pragma once

#include <string>

#include "engine/render/image.hpp"
#include "kit/outputs.hpp"

namespace tess {

// A picture whose every pixel is asked for by the place of its middle, 0 … 1 from the
// top left.
template <class Paint>
Image painted(int width, int height, Image::Format format, Paint paint) {
  Image image(width, height, format);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) image.set_pixel(x, y, paint(Vec2((x + 0.5) / width, (y + 0.5) / height)));
  return image;
}

inline void save_picture(const std::string& path, const Image& image) {
  save_output(path, image.png());
}

}  // namespace tess
