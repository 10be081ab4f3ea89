/*
 * Steps a 64-bit state by a fixed amount, mixes it into a number and scales that to the range
 * asked for.
 */
#include "engine/core/random.hpp"

#include <random>

namespace tess {

Random Random::by_chance() {
  std::random_device device;
  return Random(std::uint64_t(device()) << 32 | device());
}

Random& Random::common() {
  static Random random = by_chance();
  return random;
}

// SplitMix64: neighbouring seeds give unrelated numbers.
std::uint64_t Random::step() {
  std::uint64_t x = state_ += 0x9E3779B97F4A7C15u;
  x = (x ^ x >> 30) * 0xBF58476D1CE4E5B9u;
  x = (x ^ x >> 27) * 0x94D049BB133111EBu;
  return x ^ x >> 31;
}

std::int64_t Random::whole(std::int64_t low, std::int64_t high) {
  if (high < low) std::swap(low, high);
  // Unsigned, since the full range would overflow a signed difference; there the count wraps to 0.
  const auto count = std::uint64_t(high) - std::uint64_t(low) + 1;  // 0 = all there are
  const std::uint64_t x = step();
  // The product's upper half is below count: for 1 to 6, x = 2^63 gives offset 3, hence 4.
  const std::uint64_t offset =
      count == 0 ? x : std::uint64_t(static_cast<unsigned __int128>(x) * count >> 64);
  return std::int64_t(std::uint64_t(low) + offset);
}

}  // namespace tess
