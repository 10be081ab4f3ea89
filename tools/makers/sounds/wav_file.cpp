/*
 * Builds a WAV file in memory: a header whose sizes are reckoned beforehand, the samples as 16-bit
 * numbers and, for a loop, a sampler chunk at the end. Everything goes through the two forms of
 * put, so the order of the calls is the layout of the file.
 */
#include "sounds/wav_file.hpp"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace tess {

namespace {

// Lowest byte first: 22050 in two bytes becomes 0x22, 0x56.
void put(Bytes& bytes, std::uint32_t number, int size) {
  for (int i = 0; i < size; ++i) bytes.push_back(std::uint8_t(number >> (8 * i)));
}

void put(Bytes& bytes, std::string_view tag) {
  bytes.insert(bytes.end(), tag.begin(), tag.end());
}

// One loop over the whole length.
void put_sampler(Bytes& file, int rate, std::size_t count) {
  put(file, "smpl");
  put(file, 60, 4);
  put(file, 0, 4), put(file, 0, 4);  // nobody's device
  put(file, std::uint32_t(1e9 / rate), 4);
  put(file, 60, 4);                             // the note that it plays
  for (int i = 0; i < 3; ++i) put(file, 0, 4);  // tuning and film
  put(file, 1, 4);                              // loops
  put(file, 0, 4);
  put(file, 0, 4), put(file, 0, 4);  // its name, forwards
  // First and last frame of the loop; the last one is played too, hence the one less.
  put(file, 0, 4), put(file, std::uint32_t(count - 1), 4);
  put(file, 0, 4), put(file, 0, 4);  // for ever
}

}  // namespace

Bytes wav_file(std::span<const double> samples, int rate, bool loop, int channels) {
  // 8 bytes of chunk header and the 60 that put_sampler announces; they change together.
  constexpr std::uint32_t SAMPLER = 68;
  const auto size = std::uint32_t(samples.size() * 2);
  Bytes file;
  file.reserve(size + 128);
  put(file, "RIFF");
  // The 36 are 4 for WAVE, 24 for the format chunk and 8 for the header of the data.
  put(file, 36 + size + (loop ? SAMPLER : 0), 4);
  put(file, "WAVEfmt ");
  put(file, 16, 4);
  put(file, 1, 2);  // plain samples
  put(file, std::uint32_t(channels), 2);
  put(file, std::uint32_t(rate), 4);
  put(file, std::uint32_t(rate * 2 * channels), 4);
  put(file, std::uint32_t(2 * channels), 2);
  put(file, 16, 2);
  put(file, "data");
  put(file, size, 4);
  for (const double sample : samples)
    put(file, std::uint32_t(std::lround(std::clamp(sample, -1.0, 1.0) * 32767)), 2);
  if (loop) put_sampler(file, rate, samples.size() / std::size_t(channels));
  return file;
}

}  // namespace tess
