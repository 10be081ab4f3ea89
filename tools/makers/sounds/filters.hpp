#pragma once

// First-order filters, the gentlest there are. Several in a row are steeper.

#include "engine/core/math.hpp"

namespace tess {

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

}  // namespace tess
