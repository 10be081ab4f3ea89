/*
 * Calculates with colours: lighter and darker shades, mixing, linear light, and hex text in both
 * directions. The functions change nothing but their results. Apart from hex(), they do not clamp,
 * so arguments outside 0 … 1 can lead to parts outside it.
 */
#include "engine/core/color.hpp"

#include <cctype>
#include <cmath>

namespace tess {
namespace {

int digit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  const char lower = char(c | 0x20);
  // Setting bit 0x20 turns A–F into a–f and moves no other character into that range.
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

std::string_view bare(std::string_view text) {
  return text.starts_with('#') ? text.substr(1) : text;
}

}  // namespace

Color Color::lightened(double amount) const {
  // Moves each part by a share of its distance to white: 0.2 lightened by 0.5 becomes 0.6.
  return {r + (1 - r) * amount, g + (1 - g) * amount, b + (1 - b) * amount, a};
}

Color Color::darkened(double amount) const {
  return {r * (1 - amount), g * (1 - amount), b * (1 - amount), a};
}

double Color::luminance() const {
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

std::string Color::hex() const {
  static constexpr char DIGITS[] = "0123456789abcdef";
  std::string text;
  for (const double part : {r, g, b}) {
    // Clamped before scaling, so that both digit indices stay below 16. A part of 0.5 gives 127.5,
    // rounded to 128, written "80".
    const int byte = int(std::lround(std::fmin(std::fmax(part, 0), 1) * 255));
    text += DIGITS[byte >> 4];
    text += DIGITS[byte & 15];
  }
  return text;
}

double linear_light(double part) {
  // The sRGB curve: straight near black, a power above. A stored 0.5 stands for about 0.214 of
  // full light.
  return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
}

Color linear_light(const Color& color) {
  return {linear_light(color.r), linear_light(color.g), linear_light(color.b), color.a};
}

Color operator*(const Color& a, const Color& b) {
  return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a};
}

Color lerp(const Color& a, const Color& b, double t) {
  return {a.r + (b.r - a.r) * t, a.g + (b.g - a.g) * t, a.b + (b.b - a.b) * t, a.a + (b.a - a.a) * t};
}

bool is_hex_color(std::string_view text) {
  text = bare(text);
  if (text.size() != 6 && text.size() != 8) return false;
  for (const char c : text)
    if (digit(c) < 0) return false;
  return true;
}

Color hex_color(std::string_view text, const Color& fallback) {
  if (!is_hex_color(text)) return fallback;
  text = bare(text);
  // Two digits make one part: "80" is 128 / 255, about 0.502. Dividing by 255 lets "ff" reach
  // exactly 1.
  const auto part = [&](std::size_t at) { return (digit(text[at]) * 16 + digit(text[at + 1])) / 255.0; };
  return {part(0), part(2), part(4), text.size() == 8 ? part(6) : 1.0};
}

}  // namespace tess
