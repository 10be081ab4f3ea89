#pragma once

// Random numbers that are the same on every machine. Each draw of any kind takes
// exactly one step of the generator, so the order of draws decides what comes.

#include <cstdint>
#include <utility>

namespace tess {

class Random {
 public:
  explicit Random(std::uint64_t seed) : state_(seed) {}
  static Random by_chance();

  // For what need not repeat. A test assigns a seeded one.
  static Random& common();

  std::uint32_t draw() { return std::uint32_t(step() >> 32); }
  double real() { return double(step() >> 11) * 0x1p-53; }  // 0 <= x < 1
  double real(double low, double high) { return low + (high - low) * real(); }
  std::int64_t whole(std::int64_t low, std::int64_t high);  // both included
  bool chance(double probability) { return real() < probability; }

  // From the last place down to the second; for vectors and for Array.
  template <class List>
  void shuffle(List& list) {
    for (std::size_t i = list.size(); i-- > 1;) {
      const auto other = std::size_t(whole(0, std::int64_t(i)));
      if constexpr (requires { list.exchange(i, other); })
        list.exchange(i, other);
      else
        std::swap(list[i], list[other]);
    }
  }

 private:
  std::uint64_t step();
  std::uint64_t state_;
};

}  // namespace tess
