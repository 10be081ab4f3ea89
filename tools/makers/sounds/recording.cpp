/*
 * Layers sounds into one growing buffer and writes it out as a file. Strikes, noise and finished
 * parts all ask `room` for their stretch and add to what is already there, so they may overlap and
 * come in any order of time. `press` bends only what has been added before it. `save` works on a
 * copy and leaves the recording as it was.
 */
#include "sounds/recording.hpp"

#include <cmath>

#include "kit/outputs.hpp"
#include "sounds/filters.hpp"
#include "sounds/wav_file.hpp"

namespace tess {

namespace {

constexpr double UNHEARD = 0.001;   // −60 dB
constexpr double LOWEST_HZ = 45;    // what no small loudspeaker plays only costs loudness
constexpr double FADE_OUT = 0.004;  // seconds

}  // namespace

// The pointer holds only until the next call, since growing may move the samples.
double* Recording::room(double at, std::size_t count) {
  const auto first = std::size_t(at * RATE);
  if (samples_.size() < first + count) samples_.resize(first + count);
  return samples_.data() + first;
}

// The blow is half a sine long; it drives one resonator for each mode.
void Recording::strike(Body body, const Blow& blow) {
  const int contact = std::max(1, int(blow.contact * RATE / 1000));
  std::vector<double> push(contact);
  double sum = 0;
  // Dividing by this sum later gives every push the same total, so a longer contact dulls the blow
  // without making it stronger. The half step keeps each value above zero, even when the contact
  // is a single sample.
  for (int i = 0; i < contact; ++i) sum += push[i] = std::sin(PI * (i + 0.5) / contact);

  for (const Mode& mode : body) {
    const double turn = TAU * mode.hz * blow.pitch / RATE, ring = mode.ring * blow.ring;
    const double decay = std::pow(UNHEARD, 1 / (ring * RATE));
    const double back = 2 * decay * std::cos(turn), back_twice = decay * decay;
    const auto count = std::size_t(contact + ring * RATE);
    double* out = room(blow.at, count);
    double last = 0, before = 0;
    for (std::size_t i = 0; i < count; ++i) {
      // Without the factor sin(turn), low modes would come out far louder than high ones from the
      // same push.
      const double drive = i < push.size() ? push[i] / sum * std::sin(turn) : 0;
      const double now = drive + back * last - back_twice * before;
      before = std::exchange(last, now);
      out[i] += now * mode.level * blow.force;
    }
  }
}

void Recording::hiss(const Noise& noise, double (*envelope)(double t)) {
  const auto count = std::size_t(noise.seconds * RATE);
  double* out = room(noise.at, count);
  // Each edge is cut twice in a row to make it steeper, and each cut needs its own state.
  LowCut low_cuts[] = {{noise.low, RATE}, {noise.low, RATE}};
  HighCut high_cuts[] = {{noise.high, RATE}, {noise.high, RATE}};
  for (std::size_t i = 0; i < count; ++i) {
    double sample = random.real(-1, 1);
    for (auto& cut : low_cuts) sample = cut(sample);
    for (auto& cut : high_cuts) sample = cut(sample);
    out[i] += sample * noise.level * envelope(double(i) / double(count));
  }
}

void Recording::burst(const Noise& noise) {
  // The factor 1 - t brings the end down to zero instead of leaving a step at −60 dB.
  hiss(noise, [](double t) { return std::pow(UNHEARD, t) * (1 - t); });
}

void Recording::scrape(const Noise& noise) {
  hiss(noise, [](double t) { return std::pow(std::sin(PI * t), 2); });
}

void Recording::add(const Samples& part, double level, double at) {
  // The floor keeps a silent part from dividing by zero.
  const double gain = level / std::max(peak(part), 1e-9);
  double* out = room(at, part.size());
  for (std::size_t i = 0; i < part.size(); ++i) out[i] += part[i] * gain;
}

void Recording::press(double drive) {
  // The loudest sample becomes tanh(drive): with a drive of 2 it ends at 0.96, and one half as
  // high at 0.76, so quiet things come forward.
  const double gain = drive / std::max(peak(samples_), 1e-9);
  for (double& sample : samples_) sample = std::tanh(sample * gain);
}

void Recording::save(const std::string& name, double peak_decibels) const {
  Samples heard = samples_;
  LowCut cut(LOWEST_HZ, RATE);
  for (double& sample : heard) sample = cut(sample);
  // Measured after the cut, since losing the lows changes the peak that the trimming and the gain
  // go by.
  const double loudest = peak(heard);
  while (!heard.empty() && std::abs(heard.back()) < loudest * UNHEARD) heard.pop_back();
  const auto fade = std::min(heard.size(), std::size_t(FADE_OUT * RATE));
  // Runs backwards from the last sample, which becomes exactly zero, so the cut end does not
  // click.
  for (std::size_t i = 0; i < fade; ++i) heard[heard.size() - 1 - i] *= double(i) / double(fade);
  const double gain = std::pow(10, peak_decibels / 20) / std::max(loudest, 1e-9);
  for (double& sample : heard) sample *= gain;
  save_output("assets/audio/" + name + ".wav", wav_file(heard, RATE, false));
}

}  // namespace tess
