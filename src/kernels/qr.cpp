#include "kernels/qr.hpp"

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>
#include <ZXing/ReadBarcode.h>

#include <algorithm>
#include <stdexcept>

#include "kernels/grey_picture.hpp"

namespace tess::Kernels {

namespace {
constexpr std::size_t MOST_BYTES = 2953;         // of the largest code at the lowest correction level
constexpr int BORDER = 4;                        // modules
constexpr int LONGEST_EDGE = 4096;               // pixels
constexpr int ENOUGH = 400;                      // pixels of the shorter edge that show most codes
constexpr int MOST_MARKS = 200;                  // a code has three, and much in it looks like one
constexpr std::size_t MOST_DOUBLED = 4'000'000;  // pixels
constexpr int WIDE = 60, NARROW = 15;            // pixels: for large modules, and for small ones in a shadow

using Grey = std::vector<std::uint8_t>;

// The reader tries all triples of what looks like a corner and can't be stopped: a picture that
// is full of them would keep it busy for days.
std::string read(const GreyPicture& picture, int reach) {
  const GreyPicture printed = picture.black_and_white(reach);
  if (corner_marks(printed, MOST_MARKS) > MOST_MARKS) return {};
  const auto hints = ZXing::DecodeHints()
                         .setFormats(ZXing::BarcodeFormat::QRCode)
                         .setTryDownscale(false)
                         .setBinarizer(ZXing::Binarizer::FixedThreshold);
  const ZXing::Result result = ZXing::ReadBarcode(
      {printed.grey.data(), printed.width, printed.height, ZXing::ImageFormat::Lum}, hints);
  if (!result.isValid()) return {};
  return std::string(result.bytes().begin(), result.bytes().end());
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

std::string share_qr_decode(std::span<const std::uint8_t> grey, int width, int height,
                            const std::function<bool()>& goes_on) {
  if (width < 1 || height < 1 || width > LONGEST_EDGE || height > LONGEST_EDGE) return {};
  if (grey.size() != std::size_t(width) * height) return {};
  try {
    // In photographs codes are large, and soon found in a reduced picture.
    const GreyPicture whole{width, height, {grey.begin(), grey.end()}};
    std::vector<GreyPicture> sizes{whole};
    while (std::min(sizes.back().width, sizes.back().height) > ENOUGH) sizes.push_back(sizes.back().halved());
    for (; !sizes.empty(); sizes.pop_back())
      for (const int reach : {WIDE, NARROW}) {
        if (!goes_on()) return {};
        if (std::string text = read(sizes.back(), reach); !text.empty()) return text;
      }
    // Codes of two pixels a module are at times only found at twice their size.
    return grey.size() <= MOST_DOUBLED && goes_on() ? read(whole.doubled(), WIDE) : std::string();
  } catch (const std::exception&) {
    return {};
  }
}

}  // namespace tess::Kernels
