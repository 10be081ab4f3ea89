/*
 * Reads and writes PNG files at the level of their chunks, to carry a blueprint inside a picture,
 * and turns design codes into QR pictures and back. embed() and extract() are counterparts and
 * must agree on the chunk's type, byte order and checksum. Pictures to be decoded go through one
 * gate that checks the stated size first.
 */
#include "sharing/share_png.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/core/digest.hpp"
#include "kernels/qr.hpp"

namespace tess::SharePng {

namespace {

constexpr std::array<std::uint8_t, 8> SIGNATURE{0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};
constexpr std::array<std::uint8_t, 12> END{0, 0, 0, 0, 'I', 'E', 'N', 'D', 0xae, 0x42, 0x60, 0x82};
constexpr std::string_view BLUEPRINT_CHUNK = "tmVD";  // may be ignored, is ours, not to be copied blindly
constexpr std::size_t CHUNK_FRAME = 12;               // its length, type and checksum

struct Limits {
  std::int64_t edge, pixels;
};
// Both bounds apply at once: a preview may be 640 × 360 or 480 × 480, but 640 × 361 has too many
// pixels.
constexpr Limits PREVIEW{640, 640 * 360}, QR_PICTURE{4096, 8'000'000};

// Most significant byte first, as PNG stores numbers: 0, 0, 1, 2 gives 258. The caller must see to
// it that four bytes follow `at`.
std::uint32_t number_at(ByteView bytes, std::size_t at) {
  return std::uint32_t(bytes[at]) << 24 | std::uint32_t(bytes[at + 1]) << 16 |
         std::uint32_t(bytes[at + 2]) << 8 | bytes[at + 3];
}

std::string_view type_at(ByteView png, std::size_t at) {
  return png.chars().substr(at, 4);
}

void put(Bytes& out, std::uint32_t number) {
  for (int shift = 24; shift >= 0; shift -= 8) out.push_back(std::uint8_t(number >> shift));
}

// Looks at the header before any pixel costs memory.
Image decode(ByteView png, const Limits& limits) {
  if (!is_png(png) || type_at(png, 12) != "IHDR") return {};
  const std::int64_t width = number_at(png, 16), height = number_at(png, 20);
  // The edge is tested before the product, which keeps the multiplication far from overflowing.
  if (width < 1 || height < 1 || std::max(width, height) > limits.edge || width * height > limits.pixels)
    return {};
  return Image::decode(png, limits.pixels);
}

}  // namespace

bool is_png(ByteView file) {
  constexpr std::size_t SHORTEST = 33;  // signature and header
  return file.size() >= SHORTEST && std::ranges::equal(file.first(SIGNATURE.size()), SIGNATURE);
}

// ---- The chunk

Bytes embed(ByteView png, ByteView blueprint) {
  if (!is_png(png) || blueprint.empty() || !std::ranges::equal(png.last(END.size()), END)) return {};
  // The checksum covers type and data but not the length, hence this joined copy.
  Bytes typed(BLUEPRINT_CHUNK.begin(), BLUEPRINT_CHUNK.end());
  typed.insert(typed.end(), blueprint.begin(), blueprint.end());
  Bytes result(png.begin(), png.end() - END.size());
  result.reserve(png.size() + blueprint.size() + CHUNK_FRAME);
  put(result, std::uint32_t(blueprint.size()));
  result.insert(result.end(), typed.begin(), typed.end());
  put(result, Digest::crc32(typed));
  result.insert(result.end(), END.begin(), END.end());
  return result;
}

Carried extract(ByteView png, std::size_t limit) {
  Carried found;
  // Steps from chunk to chunk: the header at 8 holds 13 bytes, so the next one starts at 8 + 12 +
  // 13 = 33.
  for (std::size_t at = SIGNATURE.size(); at + CHUNK_FRAME <= png.size();) {
    const std::size_t length = number_at(png, at);
    // Compared with what is left, since adding an absurd length to `at` first could overflow.
    if (length > png.size() - at - CHUNK_FRAME) break;
    const std::string_view type = type_at(png, at + 4);
    if (type == BLUEPRINT_CHUNK) {
      // A second blueprint is refused as well, so a picture may go through embed() only once.
      if (!found.blueprint.empty() || length == 0 || length > limit)
        return {{}, "图片中的蓝图数据无效或超过大小上限。"};
      if (Digest::crc32(png.subspan(at + 4, length + 4)) != number_at(png, at + 8 + length))
        return {{}, "图片中的蓝图数据已损坏。请重新下载原始文件。"};
      found.blueprint = ByteView(png.subspan(at + 8, length)).copy();
    }
    // Only a proper end counts as success, with or without a blueprint. A file cut off earlier is
    // an error even if its blueprint was read.
    if (type == "IEND" && length == 0) return found;
    at += CHUNK_FRAME + length;
  }
  return {{}, "PNG 文件不完整。请重新下载原始文件。"};
}

Image preview(ByteView png) {
  return decode(png, PREVIEW);
}

// ---- QR codes

Image make_qr(std::string_view code) {
  if (code.size() > LONGEST_QR_CODE) return {};
  const std::vector<std::uint8_t> modules = Kernels::share_qr_encode(code);
  if (modules.empty()) return {};
  // One byte for each module of a square: 441 modules make a side of 21 and a picture of 105
  // pixels.
  const int side = int(std::lround(std::sqrt(double(modules.size()))));
  Image picture(side, side, Image::Format::GREY);
  std::ranges::copy(modules, picture.bytes().begin());
  return picture.resized(side * PIXELS_PER_MODULE, side * PIXELS_PER_MODULE);
}

std::string read_qr(ByteView png, const std::function<bool()>& goes_on) {
  const Image grey = decode(png, QR_PICTURE).converted(Image::Format::GREY);
  if (grey.empty()) return {};
  return Kernels::share_qr_decode(grey.bytes(), grey.width(), grey.height(), goes_on);
}

}  // namespace tess::SharePng
