#pragma once

// A picture in memory. Row 0 is the top row; a pixel's channels lie side by side.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/color.hpp"

namespace tess {

struct ImageSize {
  int width = 0, height = 0;
  bool operator==(const ImageSize&) const = default;
};

class Image {
 public:
  // Bytes per channel are 1, except FLOATS: four 32-bit floats a pixel, any range.
  enum class Format : std::uint8_t { GREY, RGB, RGBA, FLOATS };
  static constexpr std::int64_t MOST_PIXELS = 8192 * 8192;

  Image() = default;  // empty
  Image(int width, int height, Format format, const Color& fill = {0, 0, 0, 0});

  // PNG and JPEG. The header is read first: a picture of more pixels than `most`
  // is refused before anything is decoded. Empty when it cannot be read.
  static Image read(const std::string& path, std::int64_t most = MOST_PIXELS);
  static Image decode(std::span<const std::uint8_t> file, std::int64_t most = MOST_PIXELS);
  static std::optional<ImageSize> size_of(std::span<const std::uint8_t> file);  // from the header alone

  std::vector<std::uint8_t> png() const;  // ends in a bare 12-byte IEND chunk
  bool save_png(const std::string& path) const;

  bool empty() const { return bytes_.empty(); }
  int width() const { return width_; }
  int height() const { return height_; }
  Format format() const { return format_; }
  int pixel_bytes() const;
  std::span<const std::uint8_t> bytes() const { return bytes_; }
  std::span<std::uint8_t> bytes() { return bytes_; }

  Color pixel(int x, int y) const;  // the nearest pixel when outside; alpha 1 where there is none
  void set_pixel(int x, int y, const Color& color);
  void fill(const Color& color);

  Image resized(int width, int height) const;  // nearest neighbour
  Image converted(Format format) const;

  bool operator==(const Image&) const = default;

 private:
  std::size_t offset(int x, int y) const;

  int width_ = 0, height_ = 0;
  Format format_ = Format::RGBA;
  std::vector<std::uint8_t> bytes_;
};

}  // namespace tess
