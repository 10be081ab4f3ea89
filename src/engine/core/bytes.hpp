#pragma once

// Raw bytes: a view that takes texts and byte lists alike, and the text forms
// in which bytes travel.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tess {

using Bytes = std::vector<std::uint8_t>;

class ByteView : public std::span<const std::uint8_t> {
 public:
  ByteView() = default;
  ByteView(std::span<const std::uint8_t> bytes) : span(bytes) {}
  ByteView(const Bytes& bytes) : span(bytes) {}
  ByteView(std::string_view text) : span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()) {}
  ByteView(const std::string& text) : ByteView(std::string_view(text)) {}
  ByteView(const char* text) : ByteView(std::string_view(text)) {}

  std::string_view chars() const { return {reinterpret_cast<const char*>(data()), size()}; }
  Bytes copy() const { return {begin(), end()}; }
};

std::string hex(ByteView bytes);     // two lower-case digits a byte
std::string base64(ByteView bytes);  // standard alphabet, filled with "=", no line breaks

// None for every text that does not encode back to itself.
std::optional<Bytes> from_base64(std::string_view text);

// Little-endian 32-bit reals; none when bytes are left over or a number is not finite.
std::optional<std::vector<double>> reals_from(ByteView bytes);

}  // namespace tess
