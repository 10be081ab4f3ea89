/*
 * Builds short sounds as sample buffers that start silent and are returned by value. The struck
 * parts (plate, body, grain) are sums of fading sines that `ring` adds from the first sample on,
 * lengthening the buffer when a note needs it; the others step a phase, a formula or filtered
 * noise sample by sample. Nothing is brought to a common level here, so notes that overlap may add
 * up beyond 1 and the caller has to scale the result.
 */
#include "sounds/parts.hpp"

#include <array>
#include <cmath>

#include "sounds/filters.hpp"

namespace tess {

namespace {

constexpr double UNHEARD = 0.001;      // −60 dB
// exp(-6.9) is about 0.001, so what falls by e every 30 ms gets a buffer of 207 ms and ends near
// −60 dB.
constexpr double UNTIL_UNHEARD = 6.9;  // times the decay
constexpr double FULL_SCALE_NOTE = 7000;

// Rounds down, but never to 0, because `ring` divides by the length: 3.6 ms gives 172 samples.
std::size_t count(double ms) {
  return std::size_t(std::max(1.0, ms * SOUND_RATE / 1000));
}

// A fading note that begins at zero.
void ring(Samples& out, double hz, double ms, double level) {
  const std::size_t length = count(ms);
  if (out.size() < length) out.resize(length);
  // Each sample follows from the two before it, which yields level * decay^i * sin(i * turn)
  // without a sine per sample. The decay is chosen so that the note is at a thousandth of its
  // level when its length is over.
  const double turn = TAU * hz / SOUND_RATE, decay = std::pow(UNHEARD, 1 / double(length));
  const double back = 2 * decay * std::cos(turn), back_twice = decay * decay;
  double before = 0, now = level * decay * std::sin(turn);
  for (std::size_t i = 1; i < length; ++i) {
    out[i] += now;
    const double next = back * now - back_twice * before;
    before = now;
    now = next;
  }
}

}  // namespace

Samples wave(double ms, bool echo) {
  constexpr double ECHO_MS = 3.6, ECHO_LEVEL = 0.7, ECHO_HZ = 3000;
  const std::size_t length = count(ms * 6), later = count(ECHO_MS);
  // The last 2 ms leave the echo's filter time to die away.
  Samples out(length + (echo ? later + count(2) : 0));
  HighCut cut(ECHO_HZ, SOUND_RATE);
  for (std::size_t i = 0; i < out.size(); ++i) {
    const auto at = [&](double k) {
      // Pressure is 1 at first, crosses zero at t = 1, which is after `ms`, and is slight suction
      // from there to t = 6.
      const double t = k / (ms * SOUND_RATE / 1000);
      return k < double(length) ? (1 - t) * std::exp(-1.2 * t) : 0;
    };
    out[i] += at(double(i));
    if (echo) out[i] += ECHO_LEVEL * cut(i >= later ? at(double(i - later)) : 0);
  }
  return out;
}

Samples puff(Random& random, const Puff& puff) {
  constexpr std::size_t STRETCH = 32;  // samples between two tunings
  Samples out(count(puff.attack * 3 + puff.decay * UNTIL_UNHEARD));
  SteepLowCut low(puff.low, SOUND_RATE);
  SteepHighCut high(puff.high, SOUND_RATE);
  const double attack = std::exp(-1000 / (puff.attack * SOUND_RATE));
  const double decay = std::exp(-1000 / (puff.decay * SOUND_RATE));
  double missing = 1, left = 1;
  for (std::size_t i = 0; i < out.size(); ++i) {
    // The upper edge slides by ratio, not by difference: from 1400 to 450 Hz it stands near 794
    // when half the level is left.
    if (i % STRETCH == 0) high.tune(puff.high_later * std::pow(puff.high / puff.high_later, left));
    missing *= attack;
    left *= decay;
    out[i] = high(low(random.real(-1, 1))) * (1 - missing) * left;
  }
  return out;
}

Samples thump(double from, double to, double decay) {
  Samples out(count(decay * UNTIL_UNHEARD));
  const double fade = std::exp(-1000 / (decay * SOUND_RATE));
  double phase = 0, left = 1;
  for (double& sample : out) {
    sample = std::sin(phase) * left;
    // Summing the phase keeps the sine unbroken while its note sinks. From 110 to 80 Hz, it is at
    // about 91 after one decay.
    phase += TAU * (to + (from - to) * left) / SOUND_RATE;
    left *= fade;
  }
  return out;
}

Samples plate(const Plate& plate, double contact, double ring_seconds) {
  Samples out;
  const double touch = contact / 1000;
  // Notes rise with both m and n, so the first one too high ends the row, and a row without any
  // note ends the plate. Thickness must be above zero, or no note would ever be too high.
  for (int m = 1;; ++m) {
    int n = 1;
    for (;; ++n) {
      const double turns = std::pow(m / plate.length, 2) + std::pow(n / plate.width, 2);
      double hz = 2450 * plate.thickness * turns;
      hz /= std::sqrt(1 + hz * plate.thickness / 900);
      if (hz > FULL_SCALE_NOTE) break;
      const double x = touch * hz;
      // How strongly a half-sine push wakes a note that swings x times during the contact. At x =
      // 0.5 the formula is 0/0, so its limit PI / 4 stands in; beyond that, a smooth fall avoids
      // the formula's zeros.
      const double woken = x > 0.5                    ? 0.15 / (1 + 4 * x * x)
                           : std::abs(x - 0.5) < 1e-6 ? PI / 4
                                                      : std::cos(PI * x) / (1 - 4 * x * x);
      const double level =
          std::sin(0.31 * PI * m) * std::sin(0.38 * PI * n) * std::min(1.0, hz / 450) * woken;
      // Notes at 600 Hz last the full time; those at 300 and at 2400 Hz last half of it.
      ring(out, hz, 1000 * ring_seconds * std::min(hz / 600, std::sqrt(600 / hz)), level);
    }
    if (n == 1) return out;
  }
}

Samples body(std::initializer_list<double> notes, double longest, double shortest) {
  Samples out;
  int i = 0;
  for (const double hz : notes) {
    const double t = notes.size() > 1 ? double(i) / double(notes.size() - 1) : 0;
    // Lengths fall by equal ratios: 40 to 18 ms over three notes puts the middle one near 27. A
    // single note gets `longest`.
    ring(out, hz, longest * std::pow(shortest / longest, t), 1 / (1 + 0.35 * i));
    ++i;
  }
  return out;
}

double normal(Random& random) {
  double sum = 0;
  for (int i = 0; i < 4; ++i) sum += random.real(-1, 1);
  // The sum of four such draws deviates by 1.155, and the factor brings that to 1. No result lies
  // beyond ±3.47.
  return sum * 0.866;
}

Samples grain(Random& random, double low, double high) {
  const double hz = low * std::pow(high / low, random.real());
  const double ms = 14 * std::pow(1000 / hz, 0.6) * random.real(0.6, 1.5);
  Samples out;
  ring(out, hz, ms, 1);
  // The second note is left out where it might pass half the sample rate.
  if (hz * 1.73 < 0.45 * SOUND_RATE) ring(out, hz * random.real(1.6, 1.9), ms * 0.6, 0.6);
  const double level = std::pow(10, 6 * normal(random) / 20);
  for (double& sample : out) sample *= level;
  return out;
}

Samples grains(Random& random, const Grains& grains) {
  Samples out;
  for (double at = 0; at < grains.length;) {
    const double left = 1 - at / grains.length;
    const Samples one = grain(random, grains.low, grains.high);
    const std::size_t first = count(at);
    if (out.size() < first + one.size()) out.resize(first + one.size());
    for (std::size_t i = 0; i < one.size(); ++i) out[first + i] += one[i] * left;
    // Random gaps, 1000 / rate ms on average at first. The floor of 0.1 keeps them from growing
    // more than tenfold as `left` nears zero.
    at += -std::log(1 - random.real()) * 1000 / (grains.rate * std::max(left, 0.1));
  }
  return out;
}

Samples bubble(double hz) {
  // As long as 24 waves of the starting note, so low bubbles last longer: 141 ms at 170 Hz.
  Samples out(count(24000 / hz));
  double phase = 0;
  for (std::size_t i = 0; i < out.size(); ++i) {
    const double t = double(i) / double(out.size());
    phase += TAU * hz * (1 + 0.7 * t) / SOUND_RATE;
    out[i] = std::sin(phase) * std::min(1.0, t * 12) * std::exp(-3.5 * t) * (1 - t);
  }
  return out;
}

double peak(const Samples& samples) {
  double loudest = 0;
  for (const double sample : samples) loudest = std::max(loudest, std::abs(sample));
  return loudest;
}

}  // namespace tess
