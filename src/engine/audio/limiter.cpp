#include "engine/audio/limiter.hpp"

#include <algorithm>
#include <cmath>

namespace tess {

namespace {

constexpr double RECOVERY_SECONDS = 0.12;

}  // namespace

Limiter::Limiter(int rate) : recovery_(float(1 - std::exp(-1 / (RECOVERY_SECONDS * rate)))) {
  allowed_.fill(1);
  gains_.fill(1);
}

// Each gain is the lowest that any frame of the window allows, and the mean over
// a window is applied to its oldest frame: all gains in it have seen that frame,
// so the mean is never above what it allows, and it moves smoothly.
void Limiter::run(float* left, float* right, int count) {
  for (int i = 0; i < count; ++i) {
    const float peak = std::max(std::abs(left[i]), std::abs(right[i]));
    allowed_[at_] = peak > CEILING ? CEILING / peak : 1;
    left_[at_] = left[i];
    right_[at_] = right[i];

    float lowest = 1;
    for (const float allowed : allowed_) lowest = std::min(lowest, allowed);
    gain_ = std::min(lowest, gain_ + (1 - gain_) * recovery_);
    sum_ += gain_ - gains_[at_];
    gains_[at_] = gain_;

    at_ = (at_ + 1) % LOOK_AHEAD;
    const auto mean = float(sum_ / LOOK_AHEAD);
    left[i] = left_[at_] * mean;
    right[i] = right_[at_] * mean;
  }
}

}  // namespace tess
