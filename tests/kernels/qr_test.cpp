#include "kernels/qr.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace tess {
namespace {

std::string random_code(std::size_t size) {
  std::mt19937 dice(1);
  std::string text(size, ' ');
  for (char& c : text) c = char('!' + dice() % 94);
  return text;
}

struct Picture {
  int width = 0, height = 0;
  std::vector<std::uint8_t> grey;
};

// A card of some pattern and text-like noise with the code enlarged in its corner.
Picture card(const std::vector<std::uint8_t>& code, int pixels_per_module) {
  const int side = int(std::lround(std::sqrt(code.size()))), edge = side * pixels_per_module;
  Picture card{std::max(1280, edge + 200), std::max(720, edge + 100), {}};
  std::mt19937 dice(2);
  for (int y = 0; y < card.height; ++y) {
    for (int x = 0; x < card.width; ++x) {
      const bool letters =
          y % 40 < 18 && x % 600 < 400 && (x / 3 * 7 + y / 40 * 13 + y % 40 / 4 * 5) % 11 < 4;
      card.grey.push_back(std::uint8_t(letters ? 230 : 30 + y / 12 + dice() % 6));
    }
  }
  const int left = card.width - edge - 40, top = card.height - edge - 30;
  for (int y = 0; y < edge; ++y) {
    for (int x = 0; x < edge; ++x) {
      card.grey[std::size_t(top + y) * card.width + left + x] =
          code[std::size_t(y / pixels_per_module) * side + x / pixels_per_module];
    }
  }
  return card;
}

TEST(Qr, CodesSurviveOnACard) {
  for (const std::size_t size : {1, 17, 600, 1500, 2953}) {
    const std::string text = random_code(size);
    const auto code = Kernels::share_qr_encode(text);
    ASSERT_FALSE(code.empty()) << size;
    const auto side = std::size_t(std::lround(std::sqrt(code.size())));
    ASSERT_EQ(side * side, code.size());
    EXPECT_EQ(code.front(), 255);
    EXPECT_EQ(code[4 * side + 4], 0) << "the border is four modules wide";
    for (const int pixels : {5, 2}) {
      const Picture picture = card(code, pixels);
      EXPECT_EQ(Kernels::share_qr_decode(picture.grey, picture.width, picture.height), text)
          << size << " bytes at " << pixels << " pixels a module";
    }
  }
}

TEST(Qr, RefusesWhatIsNoCode) {
  EXPECT_TRUE(Kernels::share_qr_encode("").empty());
  EXPECT_TRUE(Kernels::share_qr_encode(random_code(2954)).empty());
  EXPECT_TRUE(Kernels::share_qr_encode("装甲").empty());
  const std::vector<std::uint8_t> blank(10000, 200);
  EXPECT_EQ(Kernels::share_qr_decode(blank, 100, 100), "");
  EXPECT_EQ(Kernels::share_qr_decode(blank, 100, 99), "");
  EXPECT_EQ(Kernels::share_qr_decode({}, 0, 0), "");
}

}  // namespace
}  // namespace tess
