#pragma once

// Filters for one channel: each takes a sample and gives one back.

#include "engine/core/math.hpp"

namespace tess {

// ---- First order, the gentlest there are

class HighCut {
 public:
  HighCut(double hz, int rate) : share_(std::exp(-TAU * hz / rate)) {}
  double operator()(double x) { return low_ = x + (low_ - x) * share_; }

 private:
  double share_, low_ = 0;
};

class LowCut {
 public:
  LowCut(double hz, int rate) : rest_(hz, rate) {}
  double operator()(double x) { return x - rest_(x); }

 private:
  HighCut rest_;
};

// ---- Second order, 12 dB an octave. They may be tuned while they run.

class Resonator {
 public:
  // Q: 0.7 has no peak; above, the corner stands out so many times.
  Resonator(double hz, int rate, double q = 0.7071) : rate_(rate), damping_(1 / q) { tune(hz); }

  void tune(double hz) {
    g_ = std::tan(PI * std::min(hz / rate_, 0.49));
    a_ = 1 / (1 + g_ * (g_ + damping_));
  }

 protected:
  void run(double x) {
    const double rest = x - low_memory_;
    band_ = a_ * (band_memory_ + g_ * rest);
    low_ = low_memory_ + g_ * band_;
    band_memory_ = 2 * band_ - band_memory_;
    low_memory_ = 2 * low_ - low_memory_;
  }

  double rate_, damping_, g_ = 0, a_ = 0;
  double band_ = 0, low_ = 0, band_memory_ = 0, low_memory_ = 0;
};

struct SteepHighCut : Resonator {
  using Resonator::Resonator;
  double operator()(double x) { return run(x), low_; }
};
struct SteepLowCut : Resonator {
  using Resonator::Resonator;
  double operator()(double x) { return run(x), x - damping_ * band_ - low_; }
};
struct Band : Resonator {  // leaves what lies around its frequency as loud as it was
  using Resonator::Resonator;
  double operator()(double x) { return run(x), damping_ * band_; }
};

}  // namespace tess
