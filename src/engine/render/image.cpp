/*
 * Reads PNG and JPEG files into rows of pixels without gaps, and writes such pixels as PNG.
 * `decode` first takes size and kind from the file's header, and lets SDL_image unpack the rest
 * only if the picture is small enough; `png` filters the rows, packs them with zlib and wraps them
 * in chunks. `pixel` and `set_pixel` translate between colours and the stored format, and
 * `converted` is built on both. An image without pixels stands for failure throughout.
 */
#include "engine/render/image.hpp"

#include <SDL2/SDL_image.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <memory>
#include <string_view>

#include "engine/core/files.hpp"

namespace tess {

namespace {

using Format = Image::Format;
using File = std::span<const std::uint8_t>;

// What the header of a file says before any pixel is decoded.
struct Header {
  ImageSize size;
  Format format = Format::RGBA;
  const char* kind = "";
};

constexpr std::array<std::uint8_t, 8> PNG_SIGNATURE{0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};

// The highest byte comes first: 1, 2 gives 1 × 256 + 2 = 258. The caller makes sure that the bytes
// exist.
std::uint32_t big_endian(File bytes, std::size_t at, int count) {
  std::uint32_t number = 0;
  for (int i = 0; i < count; ++i) number = number << 8 | bytes[at + i];
  return number;
}

std::optional<Header> png_header(File file) {
  // 33 bytes are the signature, 8, and the whole first chunk, 12 + 13, so the reads below stay
  // inside the file.
  if (file.size() < 33 || !std::equal(PNG_SIGNATURE.begin(), PNG_SIGNATURE.end(), file.begin())) return {};
  if (std::memcmp(file.data() + 12, "IHDR", 4) != 0) return {};
  std::uint32_t width = big_endian(file, 16, 4), height = big_endian(file, 20, 4);
  // Up to 16777216 a side, which fits an int.
  if (width == 0 || height == 0 || width > 1 << 24 || height > 1 << 24) return {};
  std::uint8_t color_type = file[25];
  // Palettes and grey with alpha become RGBA too, since they may hold transparency.
  Image::Format format = color_type == 0 ? Format::GREY : color_type == 2 ? Format::RGB : Format::RGBA;
  return Header{{int(width), int(height)}, format, "PNG"};
}

// Walks the segments up to the frame header, which holds the size.
std::optional<Header> jpeg_header(File file) {
  if (file.size() < 4 || file[0] != 0xff || file[1] != 0xd8) return {};
  std::size_t at = 2;
  // The size ends at at + 8, so a frame header can be read without a further check.
  while (at + 9 < file.size()) {
    if (file[at] != 0xff) return {};
    std::uint8_t marker = file[at + 1];
    // Any number of 0xff bytes may fill the space before a marker.
    if (marker == 0xff) {
      ++at;
      continue;
    }
    // These three lie in the range of the frame markers but mean something else, so they are
    // skipped like other segments.
    bool is_frame = marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
    if (is_frame) {
      // Marker, length and one byte of precision come first; then height before width.
      std::uint32_t height = big_endian(file, at + 5, 2), width = big_endian(file, at + 7, 2);
      if (width == 0 || height == 0) return {};
      return Header{{int(width), int(height)}, Format::RGB, "JPG"};
    }
    // The length counts its own two bytes but not the marker: 16 leads 18 bytes on.
    at += 2 + big_endian(file, at + 2, 2);
  }
  return {};
}

std::optional<Header> header_of(File file) {
  std::optional<Header> header = png_header(file);
  return header ? header : jpeg_header(file);
}

// Texts and colour profiles in a small file can unpack to gigabytes, and tell nothing of the picture:
// the decoder gets only what it can't do without. Those chunks begin with a capital letter.
std::vector<std::uint8_t> only_pixels(File png) {
  constexpr std::size_t FRAME = 12;  // of a chunk: its length, name and checksum
  std::vector<std::uint8_t> kept(png.begin(), png.begin() + PNG_SIGNATURE.size());
  for (std::size_t at = PNG_SIGNATURE.size(); at + FRAME <= png.size();) {
    // A chunk that claims more than is left is cut at the end of the file. The loop's condition
    // leaves at least 12 bytes, so each round moves on.
    const File chunk = png.subspan(at, std::min(png.size() - at, FRAME + big_endian(png, at, 4)));
    const bool needed = (chunk[4] & 0x20) == 0 || std::memcmp(chunk.data() + 4, "tRNS", 4) == 0;
    if (needed) kept.insert(kept.end(), chunk.begin(), chunk.end());
    at += chunk.size();
  }
  return kept;
}

std::uint8_t to_byte(double part) {
  // Rounds to the nearest step, 0.5 to 128, and cuts off what lies outside 0 … 1.
  return std::uint8_t(std::lround(std::clamp(part, 0.0, 1.0) * 255));
}

int channels(Format format) {
  return format == Format::GREY ? 1 : format == Format::RGB ? 3 : 4;
}

void write_number(std::vector<std::uint8_t>& out, std::uint32_t number) {
  for (int shift = 24; shift >= 0; shift -= 8) out.push_back(std::uint8_t(number >> shift));
}

void write_chunk(std::vector<std::uint8_t>& out, std::string_view name, File data) {
  write_number(out, std::uint32_t(data.size()));
  // Taken after the length has been written, because the checksum covers only name and data.
  std::size_t start = out.size();
  out.insert(out.end(), name.begin(), name.end());
  out.insert(out.end(), data.begin(), data.end());
  write_number(out, std::uint32_t(crc32(0, out.data() + start, uInt(out.size() - start))));
}

// Each row is led by the number of its filter: 1, the difference to the pixel on
// the left, packs drawn pictures well.
std::vector<std::uint8_t> filtered_rows(const Image& image) {
  auto step = std::size_t(image.pixel_bytes()), row = image.width() * step;
  std::vector<std::uint8_t> rows;
  rows.reserve((row + 1) * image.height());
  for (int y = 0; y < image.height(); ++y) {
    const std::uint8_t* pixels = image.bytes().data() + y * row;
    rows.push_back(1);
    // Differences wrap at 256: 10 after 250 is stored as 16, and the reader gets 250 + 16 − 256 =
    // 10 back. The first pixel has no left neighbour and is stored as it is.
    for (std::size_t i = 0; i < row; ++i)
      rows.push_back(std::uint8_t(pixels[i] - (i < step ? 0 : pixels[i - step])));
  }
  return rows;
}

}  // namespace

Image::Image(int width, int height, Format format, const Color& color) : format_(format) {
  if (width <= 0 || height <= 0) return;
  width_ = width;
  height_ = height;
  bytes_.resize(std::size_t(width) * height * pixel_bytes());
  // `resize` has already set all bytes to 0.
  if (!(color == Color{0, 0, 0, 0})) fill(color);
}

Image Image::read(const std::string& path, std::int64_t most) {
  Loaded<Bytes> file = Files::read(path);
  return file ? decode(file.content, most) : Image();
}

Image Image::decode(File file, std::int64_t most) {
  std::optional<Header> header = header_of(file);
  // Multiplied in 64 bits: 50000 × 50000 would overflow an int. `most` counts pixels, not bytes.
  if (!header || std::int64_t(header->size.width) * header->size.height > most) return {};
  const bool is_png = std::string_view(header->kind) == "PNG";
  const std::vector<std::uint8_t> pixels_of_png = is_png ? only_pixels(file) : std::vector<std::uint8_t>();
  // `file` now looks into `pixels_of_png`, which must live until the decoder is done.
  if (is_png) file = pixels_of_png;
  using Decoded = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;
  SDL_RWops* stream = SDL_RWFromConstMem(file.data(), int(file.size()));
  // The 1 lets SDL_image close the stream, also when loading fails.
  Decoded loaded(IMG_LoadTyped_RW(stream, 1, header->kind), SDL_FreeSurface);
  // The limit was checked against the header's size, so a decoder that finds another one is not
  // believed.
  if (!loaded || loaded->w != header->size.width || loaded->h != header->size.height) return {};
  // A colour key marks one colour as transparent, which grey or RGB could not keep.
  Format format = SDL_HasColorKey(loaded.get()) ? Format::RGBA : header->format;
  SDL_PixelFormatEnum pixels = format == Format::RGBA ? SDL_PIXELFORMAT_RGBA32 : SDL_PIXELFORMAT_RGB24;
  Decoded plain(SDL_ConvertSurfaceFormat(loaded.get(), pixels, 0), SDL_FreeSurface);
  if (!plain) return {};

  Image image(plain->w, plain->h, format);
  int step = plain->format->BytesPerPixel;
  for (int y = 0; y < plain->h; ++y) {
    // SDL may pad its rows, so each one starts at a multiple of the pitch and is copied by itself.
    auto* from = static_cast<const std::uint8_t*>(plain->pixels) + std::size_t(y) * plain->pitch;
    std::uint8_t* to = image.bytes_.data() + image.offset(0, y);
    // Grey arrives as RGB with three equal parts, so the first byte of each pixel is enough.
    if (format != Format::GREY)
      std::memcpy(to, from, std::size_t(plain->w) * step);
    else
      for (int x = 0; x < plain->w; ++x) to[x] = from[x * step];
  }
  return image;
}

std::optional<ImageSize> Image::size_of(File file) {
  std::optional<Header> header = header_of(file);
  if (!header) return {};
  return header->size;
}

std::vector<std::uint8_t> Image::png() const {
  if (empty()) return {};
  // Loses what is brighter than 1, as bytes end there.
  if (format_ == Format::FLOATS) return converted(Format::RGBA).png();
  std::vector<std::uint8_t> out(PNG_SIGNATURE.begin(), PNG_SIGNATURE.end());

  std::vector<std::uint8_t> header;
  write_number(header, std::uint32_t(width_));
  write_number(header, std::uint32_t(height_));
  std::uint8_t color_type = format_ == Format::GREY ? 0 : format_ == Format::RGB ? 2 : 6;
  // 8 bits for each part; the zeros are the standard packing and filtering, and no interlacing.
  header.insert(header.end(), {8, color_type, 0, 0, 0});
  write_chunk(out, "IHDR", header);

  std::vector<std::uint8_t> rows = filtered_rows(*this);
  // Room for the worst case. `size` goes in as the room there is and comes out as the bytes used.
  std::vector<std::uint8_t> packed(compressBound(rows.size()));
  auto size = uLongf(packed.size());
  if (compress2(packed.data(), &size, rows.data(), rows.size(), 6) != Z_OK) return {};
  packed.resize(size);
  write_chunk(out, "IDAT", packed);
  write_chunk(out, "IEND", {});
  return out;
}

bool Image::save_png(const std::string& path) const {
  std::vector<std::uint8_t> file = png();
  return !file.empty() && Files::write(path, file) == FileError::NONE;
}

int Image::pixel_bytes() const {
  return format_ == Format::FLOATS ? 16 : channels(format_);
}

Color Image::pixel(int x, int y) const {
  if (empty()) return {0, 0, 0, 0};
  // Places outside give the nearest edge pixel, whereas `set_pixel` ignores them.
  const std::uint8_t* at =
      bytes_.data() + offset(std::clamp(x, 0, width_ - 1), std::clamp(y, 0, height_ - 1));
  if (format_ == Format::FLOATS) {
    std::array<float, 4> parts;
    // Copied rather than cast, since the storage is an array of bytes and not of floats.
    std::memcpy(parts.data(), at, 16);
    return {parts[0], parts[1], parts[2], parts[3]};
  }
  if (format_ == Format::GREY) return {at[0] / 255.0, at[0] / 255.0, at[0] / 255.0, 1};
  return {at[0] / 255.0, at[1] / 255.0, at[2] / 255.0, format_ == Format::RGBA ? at[3] / 255.0 : 1};
}

void Image::set_pixel(int x, int y, const Color& color) {
  // Covers the empty image too, whose width is 0.
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return;
  std::uint8_t* at = bytes_.data() + offset(x, y);
  if (format_ == Format::FLOATS) {
    std::array<float, 4> parts{float(color.r), float(color.g), float(color.b), float(color.a)};
    std::memcpy(at, parts.data(), 16);
  } else if (format_ == Format::GREY) {
    // Only brightness is kept; colour and alpha are lost.
    at[0] = to_byte(color.luminance());
  } else {
    std::array<std::uint8_t, 4> parts{to_byte(color.r), to_byte(color.g), to_byte(color.b), to_byte(color.a)};
    std::copy_n(parts.begin(), channels(format_), at);
  }
}

void Image::fill(const Color& color) {
  if (empty()) return;
  // Brings the colour into the stored format once; the other pixels are copies of these bytes.
  set_pixel(0, 0, color);
  auto step = std::size_t(pixel_bytes());
  for (std::size_t at = step; at < bytes_.size(); at += step)
    std::memcpy(bytes_.data() + at, bytes_.data(), step);
}

Image Image::resized(int width, int height) const {
  Image image(width, height, format_);
  if (empty() || image.empty()) return {};
  auto step = std::size_t(pixel_bytes());
  for (int y = 0; y < height; ++y) {
    // Takes the old row under the middle of the new one, without blending: from 4 rows to 2, these
    // are rows 1 and 3. The result stays below the old height, and 64 bits keep the product from
    // overflowing.
    int row = int((2 * std::int64_t(y) + 1) * height_ / (2 * std::int64_t(height)));
    for (int x = 0; x < width; ++x) {
      int column = int((2 * std::int64_t(x) + 1) * width_ / (2 * std::int64_t(width)));
      std::memcpy(image.bytes_.data() + image.offset(x, y), bytes_.data() + offset(column, row), step);
    }
  }
  return image;
}

Image Image::converted(Format format) const {
  if (format == format_) return *this;
  Image image(width_, height_, format);
  for (int y = 0; y < height_; ++y)
    for (int x = 0; x < width_; ++x) image.set_pixel(x, y, pixel(x, y));
  return image;
}

std::size_t Image::offset(int x, int y) const {
  // Checks nothing: x and y must lie inside. The cast comes first so that big images don't
  // overflow an int.
  return (std::size_t(y) * width_ + x) * pixel_bytes();
}

}  // namespace tess
