#pragma once

// Keeps the sum of all sounds below full scale: it looks a moment ahead, turns
// down before a peak arrives and recovers slowly, so that nothing is cut off.

#include <array>

namespace tess {

class Limiter {
 public:
  static constexpr float CEILING = 0.96f;
  static constexpr int LOOK_AHEAD = 64;  // frames; the sound comes out one less later

  explicit Limiter(int rate);
  void run(float* left, float* right, int count);  // in place

 private:
  using Ring = std::array<float, LOOK_AHEAD>;

  float recovery_;  // share of the way back to full gain made in a frame
  float gain_ = 1;
  double sum_ = LOOK_AHEAD;  // of `gains_`
  int at_ = 0;
  Ring left_{}, right_{}, allowed_, gains_;
};

}  // namespace tess
