/*
 * Writes bytes as hex or base64 text, reads base64 back, and unpacks 32-bit floats into doubles.
 * The functions keep no state between calls. The two readers first require a length divisible by
 * four and give no partial result when the input is wrong.
 */
#include "engine/core/bytes.hpp"

#include <array>
#include <bit>
#include <cmath>

namespace tess {
namespace {

constexpr std::string_view BASE64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// The reverse table, where -1 marks characters outside the alphabet. "=" is among them, so padding
// anywhere but at the end is refused.
constexpr std::array<std::int8_t, 256> base64_values() {
  std::array<std::int8_t, 256> values{};
  values.fill(-1);
  for (std::size_t i = 0; i < BASE64.size(); ++i)
    values[static_cast<unsigned char>(BASE64[i])] = std::int8_t(i);
  return values;
}

}  // namespace

std::string hex(ByteView bytes) {
  constexpr std::string_view DIGITS = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const std::uint8_t byte : bytes) {
    text += DIGITS[byte >> 4];
    text += DIGITS[byte & 15];
  }
  return text;
}

std::string base64(ByteView bytes) {
  std::string text;
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (std::size_t i = 0; i < bytes.size(); i += 3) {
    const std::size_t count = std::min<std::size_t>(3, bytes.size() - i);
    std::uint32_t bits = 0;
    for (std::size_t k = 0; k < 3; ++k) bits = bits << 8 | (k < count ? bytes[i + k] : 0u);
    // A group of n bytes needs n + 1 digits, the rest is padding. The single byte 0x4D becomes
    // 0x4D0000, whose first two digits are 19 and 16: "TQ==".
    for (std::size_t k = 0; k < 4; ++k) text += k <= count ? BASE64[bits >> (18 - 6 * k) & 63] : '=';
  }
  return text;
}

std::optional<Bytes> from_base64(std::string_view text) {
  static constexpr std::array<std::int8_t, 256> VALUES = base64_values();
  if (text.size() % 4 != 0) return std::nullopt;
  const std::size_t filled = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  Bytes bytes;
  bytes.reserve(text.size() / 4 * 3);
  std::uint32_t bits = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const int value = i >= text.size() - filled ? 0 : VALUES[static_cast<unsigned char>(text[i])];
    if (value < 0) return std::nullopt;
    bits = bits << 6 | std::uint32_t(value);
    if (i % 4 != 3) continue;
    // Bits of earlier groups are still above the lowest 24, but the cast to a byte drops them.
    for (const int shift : {16, 8, 0}) bytes.push_back(std::uint8_t(bits >> shift));
  }
  for (std::size_t i = 0; i < filled; ++i) {
    // "TR==" decodes to 4D 10 00: the last byte passes, then 10 is not zero and the text is
    // refused. Text ending in "=" has at least four characters here, so back() always finds a
    // byte.
    if (bytes.back() != 0) return std::nullopt;  // spare bits that encoding would not set
    bytes.pop_back();
  }
  return bytes;
}

std::optional<std::vector<double>> reals_from(ByteView bytes) {
  if (bytes.size() % 4 != 0) return std::nullopt;
  std::vector<double> reals;
  reals.reserve(bytes.size() / 4);
  for (std::size_t i = 0; i < bytes.size(); i += 4) {
    // The top byte is widened to unsigned first, since shifting 128 or more by 24 would overflow
    // an int. Bytes 00 00 80 3F give 0x3F800000, which is 1.0.
    const std::uint32_t bits =
        bytes[i] | bytes[i + 1] << 8 | bytes[i + 2] << 16 | std::uint32_t(bytes[i + 3]) << 24;
    const float real = std::bit_cast<float>(bits);
    if (!std::isfinite(real)) return std::nullopt;
    reals.push_back(real);
  }
  return reals;
}

}  // namespace tess
