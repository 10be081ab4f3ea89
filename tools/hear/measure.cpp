/*
 * Turns sound files into samples and measures them in the time domain and by frequency. listen_to
 * fills a Heard, which the printing functions and spectrogram only read. Notes and spectrograms
 * both rest on powers, which fades a stretch in and out and hands it to transform. Levels come
 * from the loudness functions instead, partly after filtering a copy. No state is kept between
 * calls.
 */
#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "engine/audio/mixer.hpp"
#include "engine/audio/reader.hpp"
#include "engine/core/files.hpp"
#include "engine/core/math.hpp"
#include "hear.hpp"
#include "sounds/filters.hpp"
#include "sounds/loudness.hpp"

namespace tess {

namespace {

using Bins = std::vector<std::complex<double>>;

// A fast Fourier transform in place: it first puts the bins in mirrored order and then joins ever
// larger halves.
void transform(Bins& bins) {  // its length is a power of two
  const std::size_t count = bins.size();
  // Here j is i with its bits mirrored: among 8 bins, 1 goes with 4 and 3 with 6. Swapping only
  // when i < j keeps a pair from being swapped back.
  for (std::size_t i = 1, j = 0; i < count; ++i) {
    std::size_t bit = count >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) std::swap(bins[i], bins[j]);
  }
  for (std::size_t size = 2; size <= count; size *= 2) {
    const auto turn = std::polar(1.0, -TAU / double(size));
    for (std::size_t from = 0; from < count; from += size) {
      std::complex<double> factor = 1;
      for (std::size_t i = from; i < from + size / 2; ++i, factor *= turn) {
        const auto odd = bins[i + size / 2] * factor;
        // This half is written first, as it still needs the old value of bins[i].
        bins[i + size / 2] = bins[i] - odd;
        bins[i] += odd;
      }
    }
  }
}

// The power of each bin of a stretch that fades in and out.
std::vector<double> powers(const std::vector<double>& samples, std::ptrdiff_t from, std::size_t count) {
  Bins bins(count);
  for (std::size_t i = 0; i < count; ++i) {
    const auto at = from + std::ptrdiff_t(i);
    // Places outside the sound stay zero, so a stretch may begin before it or reach beyond its
    // end.
    if (at < 0 || at >= std::ptrdiff_t(samples.size())) continue;
    bins[i] = samples[at] * (0.5 - 0.5 * std::cos(TAU * double(i) / double(count)));
  }
  transform(bins);
  // For real samples the upper half only mirrors the lower one. The fade halves the mean, so a
  // sine of amplitude 1 on a bin gives count / 4 there; squared and times 16 / count² that is 1,
  // or 0 dB.
  std::vector<double> out(count / 2);
  for (std::size_t i = 0; i < out.size(); ++i) out[i] = std::norm(bins[i]) * 16 / double(count * count);
  return out;
}

double decibels(double power) {
  // The floor keeps silence from becoming minus infinity: it reads -140 dB.
  return 10 * std::log10(std::max(power, 1e-14));
}

// How much sharper its sharpest corner is where the loop closes than anywhere else.
double joint(const std::vector<double>& samples) {
  const auto corner = [&](std::size_t i) {
    const std::size_t count = samples.size();
    return std::abs(samples[i % count] - 2 * samples[(i + 1) % count] + samples[(i + 2) % count]);
  };
  // Not zero, so that a silent sound does not divide by zero.
  double elsewhere = 1e-9;
  for (std::size_t i = 0; i + 2 < samples.size(); ++i) elsewhere = std::max(elsewhere, corner(i));
  // Two corners reach over the end: one takes the last two samples and the first, the other the
  // last and the first two. A result above 1 means that the joint is sharper than anything within
  // the sound.
  return std::max(corner(samples.size() - 2), corner(samples.size() - 1)) / elsewhere;
}

Color heat(double t) {  // from black over violet and orange to white
  static const Color steps[] = {hex_color("000004"), hex_color("3b0f70"), hex_color("8c2981"),
                                hex_color("de4968"), hex_color("fe9f6d"), hex_color("fcfdbf")};
  // Stays below 5, so that int(at) + 1 is at most 5, the last of the six colours. For t = 0.5 it
  // is 2.5, halfway between the third and the fourth.
  const double at = clamp(t, 0, 0.9999) * 5;
  return lerp(steps[int(at)], steps[int(at) + 1], at - std::floor(at));
}

}  // namespace

Heard listen_to(const std::string& path) {
  const auto file = Files::read(std::filesystem::absolute(path).string());
  std::string problem = describe(file.error);
  const Clip clip = file ? Clip::decode(file.content, &problem) : Clip();
  if (!clip) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), problem.c_str());
    std::exit(1);
  }
  const auto count = std::size_t(clip.frames());
  std::vector<float> left(count), right(count);
  // Reads the clip once through, even if it loops. The reader fills two channels, of which only
  // the left is kept.
  ClipReader(clip.once(), 0).read(left.data(), right.data(), int(count));
  return {std::filesystem::path(path).stem().string(), {left.begin(), left.end()}, clip.rate(), clip.loops()};
}

void print_levels(const std::vector<Heard>& sounds) {
  std::puts("                          seconds    peak  whole  0.4 s  no bass  1–4 kHz  joint");
  for (const Heard& sound : sounds) {
    double peak = 0;
    for (const double sample : sound.samples) peak = std::max(peak, std::abs(sample));
    // Sends a copy through the filters in turn and tells how many decibels its loudest moment
    // changes by. The filters come by value and keep their state from sample to sample, so each
    // call needs new ones.
    const auto without = [&](auto... cuts) {
      auto samples = sound.samples;
      for (double& sample : samples) ((sample = cuts(sample)), ...);
      return loudest_moment(samples, sound.rate) - loudest_moment(sound.samples, sound.rate);
    };
    const double no_bass = without(SteepLowCut(180, sound.rate), SteepLowCut(180, sound.rate));
    const double speech = without(SteepLowCut(1000, sound.rate), SteepHighCut(4000, sound.rate));
    std::printf("%-26s %7.2f  %6.1f %6.1f %6.1f  %7.1f  %7.1f", sound.name.c_str(),
                double(sound.samples.size()) / sound.rate, 20 * std::log10(peak),
                loudness(sound.samples, sound.rate), loudest_moment(sound.samples, sound.rate), no_bass,
                speech);
    // Without a loop the format has no place for the joint, and printf ignores the value.
    std::printf(sound.loop ? "  %5.2f\n" : "\n", joint(sound.samples));
  }
}

// Two channels are as loud as their powers together.
void print_heard(const char* what, const std::vector<float>& both) {
  double peak = 0, whole = 0, moment = 0;
  for (int ear = 0; ear < 2; ++ear) {
    std::vector<double> samples;
    for (std::size_t i = std::size_t(ear); i < both.size(); i += 2) samples.push_back(both[i]);
    for (const double sample : samples) peak = std::max(peak, std::abs(sample));
    // Decibels cannot simply be added, so each ear goes back to power: two ears at -20 give 0.01 +
    // 0.01, which is about -17.
    whole += std::pow(10, loudness(samples, Mixer::RATE) / 10);
    moment += std::pow(10, loudest_moment(samples, Mixer::RATE) / 10);
  }
  std::printf("%-26s %7.2f  %6.1f %6.1f %6.1f\n", what, double(both.size()) / 2 / Mixer::RATE,
              20 * std::log10(peak), decibels(whole), decibels(moment));
}

void print_notes(const Heard& sound, double hz) {
  constexpr std::size_t COUNT = 1 << 16;
  const auto bins = powers(sound.samples, 0, COUNT);
  // At 48000 Hz this is about 0.73 Hz, and the bins cover the first 1.4 seconds.
  const double step = double(sound.rate) / COUNT;
  const auto loudest = [&](double from, double to) {
    double most = 0;
    for (auto i = std::size_t(from / step); i <= std::size_t(to / step) && i < bins.size(); ++i)
      most = std::max(most, bins[i]);
    return decibels(most);
  };
  std::printf("%39s %6.1f\n", "below it", loudest(0.12 * hz, 0.88 * hz));
  // For a note of 100 Hz, n = 2 looks from 190 to 210 Hz and then between 212 and 288. Above half
  // the rate there are no bins, which reads as -140 dB.
  for (int n = 1; n <= 12; ++n) {
    std::printf("%8.1f Hz %6.1f dB   up to the next %6.1f\n", n * hz, loudest((n - 0.1) * hz, (n + 0.1) * hz),
                loudest((n + 0.12) * hz, (n + 0.88) * hz));
  }
}

Image spectrogram(const Heard& sound, double seconds, int width, int height) {
  constexpr double LOWEST = 40, HIGHEST = 18000, RANGE = 70;
  // Low notes need long looks, high ones short ones.
  constexpr std::size_t LOOKS[] = {16384, 4096, 1024};
  // The last limit lies above every row, so look never passes the third entry.
  constexpr double LOOK_UP_TO[] = {500, 2000, HIGHEST * 2};
  std::vector<double> levels(std::size_t(width) * height);
  double most = -200;
  for (int x = 0; x < width; ++x) {
    const auto middle = std::ptrdiff_t((x + 0.5) / width * seconds * sound.rate);
    int look = -1;
    std::vector<double> bins;
    for (int y = 0; y < height; ++y) {
      const double hz = LOWEST * std::pow(HIGHEST / LOWEST, double(y) / height);
      const double next = LOWEST * std::pow(HIGHEST / LOWEST, (y + 1.0) / height);
      // The notes only rise within a column, so look only moves forward. Clearing the bins makes
      // the next line measure again, at most once for each length.
      for (; look < 0 || hz > LOOK_UP_TO[look]; bins.clear()) ++look;
      if (bins.empty()) bins = powers(sound.samples, middle - std::ptrdiff_t(LOOKS[look] / 2), LOOKS[look]);
      const double step = double(sound.rate) / double(LOOKS[look]);
      double power = 0;  // of all between the two notes
      // Each bin counts by the share of it that lies in the row: a row from 2.3 to 2.6 bins takes
      // 0.3 of bin 2. So narrow rows get their part and wide ones add up several bins.
      for (auto i = std::size_t(hz / step); double(i) * step < next && i < bins.size(); ++i)
        power += bins[i] * (std::min(next / step, i + 1.0) - std::max(hz / step, double(i)));
      levels[std::size_t(y) * width + x] = decibels(power);
      most = std::max(most, decibels(power));
    }
  }
  Image picture(width, height, Image::Format::RGB, hex_color("000000"));
  // Row 0 holds the lowest note and is drawn at the bottom. The loudest place gets 1, one 35 dB
  // below it 0.5, and from 70 dB below all is black.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      picture.set_pixel(x, height - 1 - y, heat(1 + (levels[std::size_t(y) * width + x] - most) / RANGE));
  return picture;
}

}  // namespace tess
