/*
 * Sends random text through the QR encoder, draws the code into a picture and expects the decoder
 * to return the same text. One painter enlarges the code cleanly on a busy card, the other
 * imitates a camera by sampling it turned, blurred and unevenly lit. The remaining tests feed
 * pictures and texts that must be refused, or that would keep a careless search busy for too long.
 */
#include "kernels/qr.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace tess {
namespace {

std::string random_code(std::size_t size) {
  // Seeded anew on each call, so a size always gives the same text, and a shorter text is the
  // beginning of a longer one.
  std::mt19937 dice(1);
  std::string text(size, ' ');
  // The 94 characters from '!' to '~', that is, visible ASCII without the space.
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
  // The card grows with the code, so that even the largest one keeps room around it.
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
  // From one byte to 2953, the most a QR code can hold as bytes.
  for (const std::size_t size : {1, 17, 600, 1500, 2953}) {
    const std::string text = random_code(size);
    const auto code = Kernels::share_qr_encode(text);
    ASSERT_FALSE(code.empty()) << size;
    const auto side = std::size_t(std::lround(std::sqrt(code.size())));
    ASSERT_EQ(side * side, code.size());
    // White outside and, four modules in on both axes, the dark corner of the first mark.
    EXPECT_EQ(code.front(), 255);
    EXPECT_EQ(code[4 * side + 4], 0) << "the border is four modules wide";
    for (const int pixels : {5, 2}) {
      const Picture picture = card(code, pixels);
      EXPECT_EQ(Kernels::share_qr_decode(picture.grey, picture.width, picture.height), text)
          << size << " bytes at " << pixels << " pixels a module";
    }
  }
}

// Turned, softened and lit from one side.
Picture photograph(const std::vector<std::uint8_t>& code, double pixels_per_module, double turn) {
  // A square turned by 0.3 needs cos + sin = 1.25 times its side, so the factor of 1.4 keeps the
  // whole code in view at the angles used here.
  const int side = int(std::lround(std::sqrt(code.size()))), edge = int(side * pixels_per_module * 1.4);
  Picture photo{edge, edge, {}};
  for (int y = 0; y < edge; ++y) {
    for (int x = 0; x < edge; ++x) {
      double sum = 0;
      for (int part = 0; part < 9; ++part) {  // of a place two pixels wide
        const double dx = (x - edge / 2.0 + part % 3 - 1) / pixels_per_module,
                     dy = (y - edge / 2.0 + part / 3 - 1) / pixels_per_module;
        // Goes backward from the pixel to the module, so turning leaves no holes. A plain cast
        // would round −0.5 to 0 and smear the first column outward; floor puts it outside.
        const int column = int(std::floor(dx * std::cos(turn) + dy * std::sin(turn) + side / 2.0)),
                  row = int(std::floor(dy * std::cos(turn) - dx * std::sin(turn) + side / 2.0));
        const bool inside = column >= 0 && row >= 0 && column < side && row < side;
        sum += inside ? 40 + 0.7 * code[std::size_t(row) * side + column] : 130;
      }
      // The light rises from 0.6 at the left to nearly 1 at the right, so a white module is about
      // 131 on one side and 218 on the other.
      photo.grey.push_back(std::uint8_t(sum / 9 * (0.6 + 0.4 * x / edge)));
    }
  }
  return photo;
}

TEST(Qr, CodesSurviveACamera) {
  for (const std::size_t size : {300, 1500}) {
    const std::string text = random_code(size);
    // The last angle is a little over a quarter turn, so the code also lies on its side.
    for (const double turn : {0.05, 0.3, 1.6}) {
      const Picture photo = photograph(Kernels::share_qr_encode(text), 4.3, turn);
      const auto read = [&](bool goes_on) {
        return Kernels::share_qr_decode(photo.grey, photo.width, photo.height, [=] { return goes_on; });
      };
      EXPECT_EQ(read(true), text) << size << " " << turn;
      // The same picture that was just read gives nothing once the callback says to stop.
      EXPECT_EQ(read(false), "");
    }
  }
}

// 3 kB as a file. Readers that try all triples of its marks need hours.
TEST(Qr, APictureFullOfCornersEndsSoon) {
  constexpr std::string_view MARK[] = {"#######", "#.....#", "#.###.#", "#.###.#",
                                       "#.###.#", "#.....#", "#######"};
  constexpr int EDGE = 1200;
  std::vector<std::uint8_t> grey;
  for (int i = 0; i < EDGE * EDGE; ++i) {
    // Marks of 7 modules repeat every 9, at 2 pixels each: 66 × 66 whole ones, which makes about
    // 14 billion triples.
    const int x = i % EDGE / 2 % 9, y = i / EDGE / 2 % 9;
    grey.push_back(x < 7 && y < 7 && MARK[y][std::size_t(x)] == '#' ? 0 : 255);
  }
  EXPECT_EQ(Kernels::share_qr_decode(grey, EDGE, EDGE), "");
}

TEST(Qr, RefusesWhatIsNoCode) {
  EXPECT_TRUE(Kernels::share_qr_encode("").empty());
  // One byte more than fits.
  EXPECT_TRUE(Kernels::share_qr_encode(random_code(2954)).empty());
  EXPECT_TRUE(Kernels::share_qr_encode("装甲").empty());
  const std::vector<std::uint8_t> blank(10000, 200);
  EXPECT_EQ(Kernels::share_qr_decode(blank, 100, 100), "");
  // Width times height does not match the 10000 pixels given.
  EXPECT_EQ(Kernels::share_qr_decode(blank, 100, 99), "");
  EXPECT_EQ(Kernels::share_qr_decode({}, 0, 0), "");
}

}  // namespace
}  // namespace tess
