#pragma once

// Sounds made in code, and ears for what comes out of the mixer.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "engine/audio/clip.hpp"
#include "engine/audio/mixer.hpp"
#include "engine/core/math.hpp"

namespace tess {

inline std::vector<std::int16_t> sine(int rate, double hz, double seconds, double height = 0.25) {
  std::vector<std::int16_t> samples(std::size_t(rate * seconds));
  for (std::size_t i = 0; i < samples.size(); ++i)
    samples[i] = std::int16_t(std::lround(32767 * height * std::sin(TAU * hz * double(i) / rate)));
  return samples;
}

inline Clip sine_clip(double hz, double seconds, int rate = Mixer::RATE) {
  return Clip::from_samples(sine(rate, hz, seconds), rate);
}

// One channel of the next seconds.
inline std::vector<float> listen(Mixer& mixer, double seconds, int channel = 0) {
  std::vector<float> both(2 * std::size_t(seconds * Mixer::RATE));
  mixer.render(both);
  std::vector<float> one(both.size() / 2);
  for (std::size_t i = 0; i < one.size(); ++i) one[i] = both[2 * i + channel];
  return one;
}

inline double loudness(const std::vector<float>& sound) {  // root mean square
  double sum = 0;
  for (const float sample : sound) sum += double(sample) * sample;
  return std::sqrt(sum / double(sound.size()));
}

inline double peak(const std::vector<float>& sound) {
  double highest = 0;
  for (const float sample : sound) highest = std::max(highest, std::abs(double(sample)));
  return highest;
}

// The sharpest corner in the sound: a click shows up here long before it is loud.
inline double roughness(const std::vector<float>& sound) {
  double sharpest = 0;
  for (std::size_t i = 2; i < sound.size(); ++i)
    sharpest = std::max(sharpest, std::abs(double(sound[i]) - 2 * sound[i - 1] + sound[i - 2]));
  return sharpest;
}

}  // namespace tess
