#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace tess {

// A colour as it is stored and shown: parts 0 … 1, not linearised.
struct Color {
  double r = 0, g = 0, b = 0, a = 1;

  bool operator==(const Color&) const = default;

  Color with_alpha(double alpha) const { return {r, g, b, alpha}; }
  Color lightened(double amount) const;
  Color darkened(double amount) const;
  double luminance() const;  // of the stored parts
  std::string hex() const;   // six lower-case digits, without alpha
};

constexpr Color rgb(std::uint32_t code) {  // rgb(0xe6bb78)
  return {(code >> 16 & 255) / 255.0, (code >> 8 & 255) / 255.0, (code & 255) / 255.0};
}

double linear_light(double part);  // the energy that a stored part 0 … 1 stands for
Color linear_light(const Color& color);
Color operator*(const Color& a, const Color& b);
Color lerp(const Color& a, const Color& b, double t);

bool is_hex_color(std::string_view text);  // 6 or 8 hex digits, with or without "#"
Color hex_color(std::string_view text, const Color& fallback = {});

}  // namespace tess
