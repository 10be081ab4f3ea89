#pragma once

// What sounds are put together from. Notes are Hz, sizes metres, and times milliseconds,
// since most of them are very short. Every part begins at once.

#include <initializer_list>
#include <vector>

#include "engine/core/random.hpp"

namespace tess {

using Samples = std::vector<double>;  // one channel
inline constexpr int SOUND_RATE = 48000;

// The pressure wave of a blast that lasts `ms`, and its echo from the ground.
Samples wave(double ms, bool echo = true);

// Air that rushes: noise that swells within `attack`, fades with `decay` and grows duller.
struct Puff {
  double attack, decay;
  double low, high, high_later;  // its edges
};
Samples puff(Random& random, const Puff& puff);

// The ground, or a heavy hull, that gives way once: a note that sinks as it fades.
Samples thump(double from, double to, double decay);

// A steel plate, struck off its middle.
struct Plate {
  double thickness, length, width;
};
// A long contact wakes no high notes; `ring` is how long its middle notes last.
Samples plate(const Plate& plate, double contact, double ring);

// A small thing that rings in a few notes, the lowest for `longest`, the highest for `shortest`.
Samples body(std::initializer_list<double> notes, double longest, double shortest);

// Many little things that fall and knock, `rate` a second, fewer and fewer over `length`.
struct Grains {
  double low = 1000, high = 6000;
  double length = 300;
  double rate = 110;
};
Samples grains(Random& random, const Grains& grains);
Samples grain(Random& random, double low, double high);  // one of them

Samples bubble(double hz);  // rises through water, and its note with it

double peak(const Samples& samples);
double normal(Random& random);  // bell-shaped, around 0, mostly within ±2

}  // namespace tess
