#pragma once

// Sounds made from what makes them: bodies that ring when they are struck, and friction
// or air that hisses.
//
//   Recording latch(1);
//   latch.scrape({.at = 0, .seconds = 0.05, .low = 900, .high = 5000, .level = 0.1});
//   latch.strike(BOLT, {.at = 0.06, .force = 1, .contact = 0.4});
//   save_output("assets/audio/ui_save.wav", latch.wav(-6));

#include <span>
#include <vector>

#include "engine/core/bytes.hpp"
#include "engine/core/random.hpp"

namespace tess {

// One way in which a body swings.
struct Mode {
  double hz;
  double ring;   // seconds until it is 60 dB down
  double level;  // beside the others
};
using Body = std::span<const Mode>;

struct Blow {
  double at = 0;               // seconds
  double force = 1;            // linear
  double contact = 0.2;        // milliseconds: long for soft things, which wake no high notes
  double pitch = 1, ring = 1;  // factors: a smaller body, a better held one
};

struct Noise {
  double at = 0, seconds = 0.01;
  double low = 500, high = 8000;  // Hz: what is left of it
  double level = 0.1;
};

class Recording {
 public:
  static constexpr int RATE = 48000;

  explicit Recording(std::uint64_t seed) : random_(seed) {}

  void strike(Body body, const Blow& blow);
  void burst(const Noise& noise);   // loudest at once, then gone
  void scrape(const Noise& noise);  // swells and fades
  void air(const Noise& noise);     // even, for loops

  // 16-bit, one channel, the loudest sample at `peak` decibels; without what nobody hears.
  Bytes wav(double peak) const;
  // The first `seconds`, with what comes after them blended into their beginning, so that
  // it may repeat for ever.
  Bytes loop(double seconds, double peak) const;

 private:
  void hiss(const Noise& noise, double (*envelope)(double t));
  double* room(double at, std::size_t count);

  std::vector<double> samples_;
  Random random_;
};

}  // namespace tess
