#pragma once

#include <cstdint>
#include <cstring>
#include <type_traits>

namespace tess::drawing {

// A number that stands for what was added: the same again gives the same, anything else
// practically never does.
class Fingerprint {
 public:
  void add(const void* data, std::size_t size) {
    auto* bytes = static_cast<const std::uint8_t*>(data);
    for (; size >= 8; size -= 8, bytes += 8) {
      std::uint64_t word;
      std::memcpy(&word, bytes, 8);
      mix(word);
    }
    std::uint64_t rest = size + 1;
    for (; size > 0; --size) rest = rest << 8 | *bytes++;
    mix(rest);
  }
  template <class Number>
  void add(Number number) {
    static_assert(std::has_unique_object_representations_v<Number> || std::is_floating_point_v<Number>);
    add(&number, sizeof number);
  }
  std::uint64_t value() const { return state_; }

 private:
  void mix(std::uint64_t word) {
    state_ = (state_ ^ word) * 0x9e3779b97f4a7c15ull;
    state_ ^= state_ >> 32;
  }
  std::uint64_t state_ = 0x243f6a8885a308d3ull;
};

}  // namespace tess::drawing
