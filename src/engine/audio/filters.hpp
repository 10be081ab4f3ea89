#pragma once

// Filters of the mixer. They work on whole blocks and may be retuned between
// blocks without a click.

namespace tess {

// Second-order low-pass, 12 dB an octave, without resonance.
class LowPass {
 public:
  // Filters one block in place; the cutoff glides to `hz` over its length.
  void run(float* left, float* right, int count, double hz, int rate);

 private:
  struct Memory {
    float band = 0, low = 0;
  };
  Memory left_, right_;
  double hz_ = 0;
};

// Turns down what lies above a corner and leaves the rest: distance takes the treble first.
class TrebleCut {
 public:
  // The share of the treble that is left glides from `from` to `to`, 0 … 1.
  void run(float* samples, int count, float from, float to, float corner);
  static float corner(double hz, int rate);

 private:
  float low_ = 0;
};

}  // namespace tess
