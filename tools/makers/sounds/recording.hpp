#pragma once

// A single sound, made from what makes it: bodies that ring when they are struck, friction
// or air that hisses, and other parts.
//
//   Recording latch(1);
//   latch.scrape({.at = 0, .seconds = 0.05, .low = 900, .high = 5000, .level = 0.1});
//   latch.strike(BOLT, {.at = 0.06, .force = 1, .contact = 0.4});
//   latch.save("ui_save", -6);

#include <span>
#include <string>

#include "sounds/parts.hpp"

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
  static constexpr int RATE = SOUND_RATE;

  explicit Recording(std::uint64_t seed) : random(seed) {}

  Random random;

  void strike(Body body, const Blow& blow);
  void burst(const Noise& noise);   // loudest at once, then gone
  void scrape(const Noise& noise);  // swells and fades

  // A part whose loudest sample becomes `level`.
  void add(const Samples& part, double level = 1, double at = 0);
  // Everything so far, as it comes out of air, ears and microphones that can take no more.
  void press(double drive);

  const Samples& samples() const { return samples_; }
  // Into assets/audio/<name>.wav, the loudest sample at `peak` decibels, without what nobody hears.
  void save(const std::string& name, double peak) const;

 private:
  void hiss(const Noise& noise, double (*envelope)(double t));
  double* room(double at, std::size_t count);

  Samples samples_;
};

}  // namespace tess
