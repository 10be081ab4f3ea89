/*
 * Makes loops whose end meets their beginning, and balances their layers by power instead of by
 * peak. A loop usually starts as noise or as scattered parts, is brought to a known power, has
 * others mixed in relative to it, and is saved. Saving filters a copy, scales it once to the
 * wanted loudness and calls give_up if its peaks then stand too high.
 */
#include "sounds/ring.hpp"

#include <cmath>

#include "kit/outputs.hpp"
#include "sounds/filters.hpp"
#include "sounds/loudness.hpp"
#include "sounds/wav_file.hpp"

namespace tess {

namespace {

constexpr double LOUDEST = 0.96;  // −0.35 dB

}  // namespace

Ring Ring::noise(double seconds, Random& random, double low, double high) {
  Ring ring(seconds);
  for (double& sample : ring.samples) sample = random.real(-1, 1);
  ring.filter(SteepLowCut(low, SOUND_RATE));
  ring.filter(SteepHighCut(high, SOUND_RATE));
  // Comes last, since both filters take power away.
  ring.set_power();
  return ring;
}

void Ring::add(const Samples& part, double at, double level) {
  const auto first = std::size_t(std::llround(at * SOUND_RATE));
  // A start beyond the end comes round again: 5.5 s in a ring of 5 s is 0.5 s.
  std::size_t to = first % samples.size();
  for (const double sample : part) {
    samples[to] += sample * level;
    if (++to == samples.size()) to = 0;
  }
}

void Ring::scatter(Random& random, const Scatter& scatter) {
  const int all = int(std::lround(scatter.rate * seconds()));
  for (int i = 0; i < all; ++i) add(grain(random, scatter.low, scatter.high), random.real(0, seconds()));
}

void Ring::mix(Ring other, double level) {
  // Only the other ring is scaled, and it is a copy. `level` is therefore a ratio between the two
  // only if this ring has power 1 already. The other must not be shorter.
  other.set_power(level);
  for (std::size_t i = 0; i < samples.size(); ++i) samples[i] += other.samples[i];
}

void Ring::set_power(double level) {
  double power = 0;
  for (const double sample : samples) power += sample * sample;
  const double gain = level / std::sqrt(std::max(power / double(samples.size()), 1e-12));
  for (double& sample : samples) sample *= gain;
}

void Ring::press(double room) {
  // With a room of 3, a sample at three times the power enters tanh as 1 and leaves as 0.76.
  set_power(1 / room);
  for (double& sample : samples) sample = std::tanh(sample);
}

void Ring::save(const std::string& name, double wanted) const {
  Ring heard = *this;
  heard.filter(LowCut(40, SOUND_RATE));
  // The gain is a difference in decibels: −27 wanted and −20 measured gives a factor of 0.45.
  const double gain = std::pow(10, (wanted - loudness(heard.samples, SOUND_RATE)) / 20);
  for (double& sample : heard.samples) sample *= gain;
  if (peak(heard.samples) > LOUDEST) give_up(name + " has peaks too high for its loudness");
  save_output("assets/audio/" + name + ".wav", wav_file(heard.samples, SOUND_RATE, true));
}

Wander::Wander(Random& random, double turns) {
  constexpr int WAVES = 6;
  double power = 0;
  for (int i = 0; i < WAVES; ++i) {
    // Whole turns make every wave close with the ring; at least one keeps it from standing still.
    const int count = std::max(1, int(std::lround(turns * (0.35 + 0.28 * i) + random.real(-0.5, 0.5))));
    waves_.push_back({count, random.real(0, TAU), random.real(0.5, 1)});
    power += waves_.back().level * waves_.back().level / 2;
  }
  // A sine carries half its squared level as power, so this leaves a deviation of 0.5.
  for (Wave& wave : waves_) wave.level /= 2 * std::sqrt(power);  // ±1 is two deviations
}

double Wander::operator()(double t) const {
  double sum = 0;
  for (const Wave& wave : waves_) sum += wave.level * std::sin(TAU * wave.turns * t + wave.phase);
  return sum;
}

}  // namespace tess
