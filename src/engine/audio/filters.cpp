/*
 * Two filters that change blocks of samples in place and carry their memory from one block to the
 * next, so an instance belongs to one stream of sound. LowPass retunes itself in short stretches;
 * TrebleCut splits off the treble and adds a gliding share of it back.
 */
#include "engine/audio/filters.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/math.hpp"

namespace tess {

namespace {

constexpr int STRETCH = 32;  // frames between two tunings

}  // namespace

// A state-variable filter in its trapezoidal form: it stays sound while the
// cutoff moves, which a filter with direct coefficients does not.
void LowPass::run(float* left, float* right, int count, double hz, int rate) {
  if (hz_ <= 0) hz_ = hz;
  // The cutoff moves by equal ratios: 256 frames are 8 stretches, so from 1,000 to 8,000 Hz each
  // multiplies by about 1.3.
  const double glide = std::pow(hz / hz_, double(STRETCH) / std::max(count, STRETCH));
  for (int from = 0; from < count; from += STRETCH) {
    hz_ = from + STRETCH >= count ? hz : hz_ * glide;
    // The tangent grows without bound towards half the rate, so the cutoff stops short of it.
    const double g = std::tan(PI * std::min(hz_, 0.49 * rate) / rate);
    const double damping = std::sqrt(2.0);
    const auto a1 = float(1 / (1 + g * (g + damping)));
    const auto a2 = float(g) * a1;
    const auto a3 = float(g) * a2;
    const auto filter = [&](float& sample, Memory& memory) {
      const float rest = sample - memory.low;
      const float band = a1 * memory.band + a2 * rest;
      const float low = memory.low + a2 * memory.band + a3 * rest;
      memory.band = 2 * band - memory.band;
      memory.low = 2 * low - memory.low;
      sample = low;
    };
    for (int i = from; i < std::min(count, from + STRETCH); ++i) {
      filter(left[i], left_);
      filter(right[i], right_);
    }
  }
}

float TrebleCut::corner(double hz, int rate) {
  // 4,200 Hz at a rate of 48,000 gives about 0.42.
  return float(1 - std::exp(-TAU * hz / rate));
}

void TrebleCut::run(float* samples, int count, float from, float to, float corner) {
  const float change = (to - from) / float(count);
  const float keep = 1 - corner;
  float low = low_;
  for (int i = 0; i < count; ++i) {
    low = keep * low + corner * samples[i];
    samples[i] = low + (samples[i] - low) * (from + change * float(i));
  }
  low_ = low;
}

}  // namespace tess
