#include "sounds/recording.hpp"

#include <cmath>

#include "sounds/filters.hpp"

namespace tess {

namespace {

constexpr double UNHEARD = 0.001;   // −60 dB
constexpr double LOWEST_HZ = 45;    // what no small loudspeaker plays only costs loudness
constexpr double FADE_OUT = 0.004;  // seconds

void put(Bytes& bytes, std::uint32_t number, int size) {
  for (int i = 0; i < size; ++i) bytes.push_back(std::uint8_t(number >> (8 * i)));
}

void put(Bytes& bytes, std::string_view tag) {
  bytes.insert(bytes.end(), tag.begin(), tag.end());
}

Bytes wav_file(const std::vector<double>& samples, double peak) {
  double loudest = 0;
  for (const double sample : samples) loudest = std::max(loudest, std::abs(sample));
  const double gain = loudest > 0 ? std::pow(10, peak / 20) / loudest : 0;

  const auto size = std::uint32_t(samples.size() * 2);
  Bytes file;
  put(file, "RIFF");
  put(file, 36 + size, 4);
  put(file, "WAVEfmt ");
  put(file, 16, 4);
  put(file, 1, 2);  // plain samples
  put(file, 1, 2);  // one channel
  put(file, Recording::RATE, 4);
  put(file, Recording::RATE * 2, 4);
  put(file, 2, 2);
  put(file, 16, 2);
  put(file, "data");
  put(file, size, 4);
  for (const double sample : samples) put(file, std::uint32_t(std::lround(sample * gain * 32767)), 2);
  return file;
}

}  // namespace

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
  for (int i = 0; i < contact; ++i) sum += push[i] = std::sin(PI * (i + 0.5) / contact);

  for (const Mode& mode : body) {
    const double turn = TAU * mode.hz * blow.pitch / RATE, ring = mode.ring * blow.ring;
    const double decay = std::pow(UNHEARD, 1 / (ring * RATE));
    const double back = 2 * decay * std::cos(turn), back_twice = decay * decay;
    const auto count = std::size_t(contact + ring * RATE);
    double* out = room(blow.at, count);
    double last = 0, before = 0;
    for (std::size_t i = 0; i < count; ++i) {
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
  LowCut low_cuts[] = {{noise.low, RATE}, {noise.low, RATE}};
  HighCut high_cuts[] = {{noise.high, RATE}, {noise.high, RATE}};
  for (std::size_t i = 0; i < count; ++i) {
    double sample = random_.real(-1, 1);
    for (auto& cut : low_cuts) sample = cut(sample);
    for (auto& cut : high_cuts) sample = cut(sample);
    out[i] += sample * noise.level * envelope(double(i) / double(count));
  }
}

void Recording::burst(const Noise& noise) {
  hiss(noise, [](double t) { return std::pow(UNHEARD, t) * (1 - t); });
}

void Recording::scrape(const Noise& noise) {
  hiss(noise, [](double t) { return std::pow(std::sin(PI * t), 2); });
}

void Recording::air(const Noise& noise) {
  hiss(noise, [](double) { return 1.0; });
}

Bytes Recording::wav(double peak) const {
  std::vector<double> heard = samples_;
  LowCut cut(LOWEST_HZ, RATE);
  double loudest = 0;
  for (double& sample : heard) loudest = std::max(loudest, std::abs(sample = cut(sample)));
  while (!heard.empty() && std::abs(heard.back()) < loudest * UNHEARD) heard.pop_back();
  const auto fade = std::min(heard.size(), std::size_t(FADE_OUT * RATE));
  for (std::size_t i = 0; i < fade; ++i) heard[heard.size() - 1 - i] *= double(i) / double(fade);
  return wav_file(heard, peak);
}

Bytes Recording::loop(double seconds, double peak) const {
  const auto count = std::min(samples_.size(), std::size_t(seconds * RATE)), extra = samples_.size() - count;
  std::vector<double> round(samples_.begin(), samples_.begin() + std::ptrdiff_t(count));
  for (std::size_t i = 0; i < std::min(extra, count); ++i) {
    const double t = PI / 2 * (double(i) + 0.5) / double(extra);  // keeps the power of noise even
    round[i] = round[i] * std::sin(t) + samples_[count + i] * std::cos(t);
  }
  return wav_file(round, peak);
}

}  // namespace tess
