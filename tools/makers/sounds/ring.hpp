#pragma once

// A loop: a ring of samples. What is added runs on round its end, and so do the filters,
// so nobody hears where it closes.
//
//   Ring gravel(5);
//   gravel.scatter(random, {.low = 1100, .high = 6500, .rate = 420});
//   gravel.mix(Ring::noise(5, random, 110, 700), 0.8);
//   gravel.save("gravel", -27);

#include <cmath>
#include <string>

#include "sounds/parts.hpp"

namespace tess {

class Ring {
 public:
  explicit Ring(double seconds) : samples(std::size_t(std::lround(seconds * SOUND_RATE))) {}
  static Ring noise(double seconds, Random& random, double low, double high);  // of power 1

  Samples samples;

  double seconds() const { return double(samples.size()) / SOUND_RATE; }

  void add(const Samples& part, double at, double level = 1);  // as it is
  // Little things that knock, evenly over the whole ring.
  struct Scatter {
    double low, high, rate;  // notes; how many a second
  };
  void scatter(Random& random, const Scatter& scatter);
  void set_power(double level = 1);        // its root mean square
  void mix(Ring other, double level = 1);  // another one as long, brought to this power first

  // Rare peaks give way, so that the rest may be louder: `room` is how far they may stand
  // above the power.
  void press(double room);

  template <class Filter>
  void filter(Filter filter) {  // the first round only wakes the filter
    for (const double sample : samples) filter(sample);
    for (double& sample : samples) sample = filter(sample);
  }
  // level(t): the gain at each moment, t from 0 to 1.
  template <class Level>
  void shape(Level level) {
    for (std::size_t i = 0; i < samples.size(); ++i) samples[i] *= level(double(i) / double(samples.size()));
  }

  // Into assets/audio/<name>.wav, as loud to people as said.
  void save(const std::string& name, double loudness) const;
};

// A value around 0, mostly within ±1, that wanders `turns` times or so over a ring and ends where it began.
class Wander {
 public:
  Wander(Random& random, double turns);
  double operator()(double t) const;

 private:
  struct Wave {
    int turns;
    double phase, level;
  };
  std::vector<Wave> waves_;
};

}  // namespace tess
