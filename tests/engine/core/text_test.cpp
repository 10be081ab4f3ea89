/*
 * Tests formatting, text handling that counts characters instead of bytes, and strict reading of
 * numbers and UTF-8. The tables pair inputs with exact results, many of them where the C library
 * would answer differently. Formatting is lenient and leaves what it cannot fill as it stands,
 * while the readers refuse doubtful input as a whole.
 */
#include "engine/core/text.hpp"

#include <gtest/gtest.h>

#include <cmath>

namespace tess {
namespace {

TEST(Text, FormatsLikeThePatternsOfTheGame) {
  const std::pair<std::string, const char*> cases[] = {
      {Text::format("%s 加入了房间。%d%%", "乙", 50), "乙 加入了房间。50%"},
      {Text::format("车辆 %02d · %.1f km/h", 7, 41.25), "车辆 07 · 41.2 km/h"},
      {Text::format("%+.1f %+0.2f %+d", 1.0, -0.5, 3), "+1.0 -0.50 +3"},
      {Text::format("%.1f %.0f %+.1f %d", -0.04, -0.4, -0.04, -0.9), "0.0 0 +0.0 0"},
      {Text::format("%d %d %d", 3.99, -3.99, 1e300), "3 -3 9223372036854775807"},
      {Text::format("%s %s %s", 2.5, -7, std::string("x")), "2.5 -7 x"},
      {Text::format("%5.1f|%-4d|%4s|%05.1f", 2.0, 3, "甲", -2.0), "  2.0|3   |   甲|-02.0"},
      {Text::format("100% of %s", "it"), "100% of it"},
      {Text::format("%s %s", 1), "1 %s"},
      {Text::format("%.2f", 1e300).substr(0, 3), "100"},
      {Text::size(1023) + " " + Text::size(1468006), "1023 B 1.4 MiB"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
}

TEST(Text, CountsCharactersNotBytes) {
  const std::string name = "　装甲 Größe\t";
  // The first character is the ideographic space U+3000, which is trimmed like a tab.
  EXPECT_EQ(Text::trim(name), "装甲 Größe");
  EXPECT_EQ(Text::trim(" 　 "), "");
  EXPECT_EQ(Text::length("装甲 Größe"), 8u);
  EXPECT_EQ(Text::first("装甲 Größe", 5), "装甲 Gr");
  EXPECT_EQ(Text::part("装甲 Größe", 5, 2), "öß");
  // Σ becomes σ even at the end of a word, where Greek spelling would have ς.
  EXPECT_EQ(Text::lower("ÄÖ ŻÓŁW ΆΣ ЁЖ Ｔ"), "äö żółw άσ ёж ｔ");
  EXPECT_EQ(Text::words("  a　b \n c"), (std::vector<std::string_view>{"a", "b", "c"}));
  // Four bytes make one character, and a byte that is not UTF-8 becomes U+FFFD.
  EXPECT_EQ(Text::characters("a装\xF0\x9F\x98\x80\xFF"), U"a装\U0001F600\uFFFD");
}

TEST(Text, ReadsNumbersStrictly) {
  for (const char* text : {"0", "-12", "+7"}) EXPECT_TRUE(Text::is_whole(text)) << text;
  for (const char* text : {"", "-", "1.0", " 1", "1e3", "１"}) EXPECT_FALSE(Text::is_whole(text)) << text;
  EXPECT_EQ(Text::to_whole("+7"), 7);
  // 2^63 does not fit, and is refused instead of being cut to the greatest number.
  EXPECT_FALSE(Text::to_whole("9223372036854775808"));
  EXPECT_EQ(Text::to_real("-2.5e1"), -25);
  // strtod would accept inf, nan and 0x10.
  for (const char* text : {"", "inf", "nan", "1x", "+-1", "0x10"}) EXPECT_FALSE(Text::to_real(text)) << text;
  EXPECT_EQ(Text::from_utf8("\xEF\xBB\xBFok"), "ok");
  // In turn: an overlong zero, a surrogate, a value above U+10FFFF, a sequence cut short and a
  // lone continuation byte.
  for (const char* bytes : {"\xC0\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xE4\xBA", "\x80"})
    EXPECT_FALSE(Text::from_utf8(bytes));
}

}  // namespace
}  // namespace tess
