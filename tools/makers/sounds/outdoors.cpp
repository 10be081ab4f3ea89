/*
 * Makes sounds of the open air for other makers to use. A gun's body is built once from layers,
 * and the rolling echo repeats that same body over a rumble, each time later, duller and weaker.
 * Wind is noise on a ring, sent through two bands in a row whose pitch follows one wandering
 * strength.
 */
#include "sounds/outdoors.hpp"

#include <cmath>

#include "sounds/filters.hpp"
#include "sounds/recording.hpp"

namespace tess {

Samples gun_body(Random& random) {
  Recording body(random.draw());
  body.add(wave(4.5));
  body.add(puff(body.random, {1.5, 70, 90, 3200, 500}), 1.1);
  body.add(thump(105, 55, 45), 0.5);
  body.press(2.4);
  body.add(puff(body.random, {20, 200, 70, 1500, 260}), 0.3);
  return body.samples();
}

// Woods and hills answer later and later, ever duller, and the air between them rumbles.
Samples rolling_echo(Random& random) {
  constexpr int ANSWERS = 9;
  Recording echo(random.draw());
  Samples roll = puff(random, {50, 380, 40, 1500, 170});
  for (std::size_t i = 0; i < roll.size(); ++i) {
    const double t = double(i) / SOUND_RATE;
    roll[i] *= 1 + 0.35 * std::sin(TAU * 2 * t + 1) + 0.2 * std::sin(TAU * 5 * t);
  }
  echo.add(roll);
  const Samples body = gun_body(random);
  double at = 0.045, gap = 0.05;
  // The nine answers run from 0.045 s to about 2.1 s, and the cut falls meanwhile from about 1770
  // Hz to 65 Hz.
  for (int i = 0; i < ANSWERS; ++i, at += gap, gap *= 1.45) {
    Samples answer = body;
    SteepHighCut far(1900 * std::exp(-1.6 * at), SOUND_RATE);
    for (double& sample : answer) sample = far(sample);
    echo.add(answer, 0.8 * std::exp(-1.9 * at) * random.real(0.7, 1.2), at);
  }
  return echo.samples();
}

Ring wind(double seconds, Random& random, double hz, double span) {
  constexpr std::size_t STRETCH = 32;  // samples between two tunings
  const Wander strength(random, seconds / 3);
  Ring air(seconds);
  for (double& sample : air.samples) sample = random.real(-1, 1);
  Band bands[] = {{hz, SOUND_RATE}, {hz, SOUND_RATE}};
  // Round 0 writes nothing: it only brings the bands into the state they have at the end, so the
  // seam does not click.
  for (int round = 0; round < 2; ++round) {
    for (std::size_t i = 0; i < air.samples.size(); ++i) {
      const double now = strength(double(i) / double(air.samples.size()));
      double heard = air.samples[i];
      for (Band& band : bands) {
        if (i % STRETCH == 0) band.tune(hz * std::exp(span * now));
        heard = band(heard);
      }
      if (round == 1) air.samples[i] = heard * std::exp(0.3 * span * now);
    }
  }
  return air;
}

}  // namespace tess
