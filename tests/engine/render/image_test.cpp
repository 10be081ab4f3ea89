/*
 * Checks pictures: PNG files must give back the same pixels in three formats, decoding must yield
 * an empty image for input that is empty, missing or above the pixel limit, and resizing must copy
 * the nearest pixel. One helper paints the small image that is compared with its decoded self. The
 * test of texts builds PNG chunks by hand and slips them into a real file.
 */
#include "engine/render/image.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>

#include "engine/core/compress.hpp"
#include "engine/core/digest.hpp"

namespace tess {
namespace {

Image chequered(Image::Format format) {
  Image image(7, 5, format);
  // Red, green and blue are alike so that GREY can hold them, and only alpha changes with y.
  for (int y = 0; y < 5; ++y)
    for (int x = 0; x < 7; ++x) image.set_pixel(x, y, {x / 7.0, x / 7.0, x / 7.0, y / 5.0});
  return image;
}

TEST(Image, ComesBackFromItsPng) {
  for (auto format : {Image::Format::GREY, Image::Format::RGB, Image::Format::RGBA}) {
    auto image = chequered(format);
    auto file = image.png();
    EXPECT_EQ(Image::size_of(file), (ImageSize{7, 5}));
    EXPECT_TRUE(Image::decode(file) == image) << int(format);
    const std::uint8_t end[] = {0, 0, 0, 0, 'I', 'E', 'N', 'D', 0xae, 0x42, 0x60, 0x82};
    EXPECT_TRUE(std::equal(std::begin(end), std::end(end), file.end() - 12));
  }
}

TEST(Image, RefusesWhatItsHeaderMakesTooLarge) {
  auto file = Image(100, 100, Image::Format::GREY).png();
  // The limit counts pixels and may be reached: 100 × 100 is exactly 10,000.
  EXPECT_FALSE(Image::decode(file, 10'000).empty());
  EXPECT_TRUE(Image::decode(file, 9'999).empty());
  file.resize(file.size() / 2);
  Image::decode(file);  // cut off: whatever comes, no fault
  EXPECT_TRUE(Image::decode({}).empty());
  EXPECT_TRUE(Image::read("/no/such/picture.png").empty());
}

// Two hundred of them make a file of 1.5 MB, and would take as many gigabytes and half a minute.
TEST(Image, DoesNotUnpackTheTextsInAFile) {
  const Bytes packed = compress(std::string(7'900'000, 'a'));
  Bytes text = ByteView("zTXtname").copy();
  // One zero ends the keyword, the other names the compression method, as PNG has it for zTXt.
  text.insert(text.end(), 2, 0);
  text.insert(text.end(), packed.begin(), packed.end());
  Bytes chunk;
  const auto put = [&](std::size_t number) {
    for (int shift = 24; shift >= 0; shift -= 8) chunk.push_back(std::uint8_t(number >> shift));
  };
  // In PNG the length counts the data without the four letters of the type, while the checksum
  // covers both.
  put(text.size() - 4);
  chunk.insert(chunk.end(), text.begin(), text.end());
  put(Digest::crc32(text));

  const Image image = chequered(Image::Format::RGB);
  Bytes file = image.png();
  // Eight bytes of signature and 25 of the header chunk, which must stay first.
  constexpr int HEADER_END = 33;
  for (int i = 0; i < 200; ++i) file.insert(file.begin() + HEADER_END, chunk.begin(), chunk.end());
  const std::clock_t start = std::clock();  // of the processor
  EXPECT_TRUE(Image::decode(file) == image);
  EXPECT_LT(std::clock() - start, 4 * CLOCKS_PER_SEC);
}

TEST(Image, ResizesToTheNearestPixel) {
  Image image(2, 1, Image::Format::FLOATS);
  image.set_pixel(0, 0, {5, -1, 0, 2});
  image.set_pixel(1, 0, {1, 2, 3, 4});
  auto large = image.resized(5, 3);
  EXPECT_EQ(large.pixel(0, 2), Color(5, -1, 0, 2));
  EXPECT_EQ(large.pixel(4, 0), Color(1, 2, 3, 4));
}

}  // namespace
}  // namespace tess
