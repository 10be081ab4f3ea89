#include "kernels/qr.hpp"

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>
#include <ZXing/ReadBarcode.h>

#include <algorithm>
#include <stdexcept>

namespace tess::Kernels {

namespace {
constexpr std::size_t MOST_BYTES = 2953;  // of the largest code at the lowest correction level
constexpr int BORDER = 4;                 // modules
constexpr int LONGEST_EDGE = 4096;        // pixels

using Grey = std::vector<std::uint8_t>;

std::string read(std::span<const std::uint8_t> grey, int width, int height) {
  const auto hints = ZXing::DecodeHints().setFormats(ZXing::BarcodeFormat::QRCode);
  const ZXing::Result result =
      ZXing::ReadBarcode({grey.data(), width, height, ZXing::ImageFormat::Lum}, hints);
  if (!result.isValid()) return {};
  return std::string(result.bytes().begin(), result.bytes().end());
}

Grey doubled(std::span<const std::uint8_t> grey, int width, int height) {
  Grey large;
  large.reserve(grey.size() * 4);
  for (int y = 0; y < height * 2; ++y) {
    const auto row = grey.subspan(std::size_t(y / 2) * width, width);
    for (const std::uint8_t pixel : row) large.insert(large.end(), 2, pixel);
  }
  return large;
}

}  // namespace

std::vector<std::uint8_t> share_qr_encode(std::string_view text) {
  const auto ascii = [](char c) { return (c & 0x80) == 0; };
  if (text.empty() || text.size() > MOST_BYTES || !std::ranges::all_of(text, ascii)) return {};
  try {
    ZXing::MultiFormatWriter writer(ZXing::BarcodeFormat::QRCode);
    const ZXing::BitMatrix modules = writer.setEccLevel(0).setMargin(BORDER).encode(std::string(text), 0, 0);
    Grey grid;
    grid.reserve(std::size_t(modules.width()) * modules.height());
    for (int y = 0; y < modules.height(); ++y)
      for (int x = 0; x < modules.width(); ++x) grid.push_back(modules.get(x, y) ? 0 : 255);
    return grid;
  } catch (const std::exception&) {
    return {};
  }
}

std::string share_qr_decode(std::span<const std::uint8_t> grey, int width, int height) {
  if (width < 1 || height < 1 || width > LONGEST_EDGE || height > LONGEST_EDGE) return {};
  if (grey.size() != std::size_t(width) * height) return {};
  try {
    // Large codes of two pixels a module are at times only found at twice their size.
    const std::string text = read(grey, width, height);
    return text.empty() ? read(doubled(grey, width, height), width * 2, height * 2) : text;
  } catch (const std::exception&) {
    return {};
  }
}

}  // namespace tess::Kernels
