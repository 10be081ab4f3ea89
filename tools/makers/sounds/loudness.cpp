/*
 * Measures how loud a sound is heard. Two filters in a row weight the samples, and heard_power
 * keeps a running sum of their squares. The mean over the whole sound and the loudest window are
 * both read from those sums, then turned into decibels.
 */
#include "sounds/loudness.hpp"

#include <cmath>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

namespace {

constexpr double OFFSET = -0.691, MOMENT = 0.4;

// Direct form, from its coefficients.
struct Stage {
  double b0, b1, b2, a1, a2;
  double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
  double operator()(double x) {
    const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    // The older value has to move first; the commas keep this order.
    x2 = x1, x1 = x, y2 = y1, y1 = y;
    return y;
  }
};

// What the head adds above 1.5 kHz.
Stage head(int rate) {
  const double k = std::tan(PI * 1681.974450955533 / rate), q = 0.7071752369554196;
  const double high = std::pow(10, 3.999843853973347 / 20), middle = std::pow(high, 0.4996667741545416);
  const double a0 = 1 + k / q + k * k;
  return {(high + middle * k / q + k * k) / a0, 2 * (k * k - high) / a0, (high - middle * k / q + k * k) / a0,
          2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
}

// The ear hears little of the lowest notes.
Stage ear(int rate) {
  const double k = std::tan(PI * 38.13547087602444 / rate), q = 0.5003270373238773;
  const double a0 = 1 + k / q + k * k;
  // The first three coefficients add up to zero, so a constant offset in the samples counts for
  // nothing.
  return {1, -2, 1, 2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
}

// The power that is heard up to each sample.
std::vector<double> heard_power(std::span<const double> samples, int rate) {
  Stage first = head(rate), second = ear(rate);
  // Starts with a 0, so sums[b] - sums[a] is the power of samples a to b - 1, and back() works for
  // an empty sound too.
  std::vector<double> sums{0};
  sums.reserve(samples.size() + 1);
  for (const double sample : samples) {
    const double heard = second(first(sample));
    sums.push_back(sums.back() + heard * heard);
  }
  return sums;
}

double decibels(double power) {
  // The floor keeps silence finite, at about -120.7.
  return OFFSET + 10 * std::log10(std::max(power, 1e-12));
}

}  // namespace

double loudness(std::span<const double> samples, int rate) {
  return decibels(heard_power(samples, rate).back() / double(std::max<std::size_t>(1, samples.size())));
}

double loudest_moment(std::span<const double> samples, int rate) {
  const auto sums = heard_power(samples, rate);
  const auto moment = std::size_t(MOMENT * rate);
  double most = 0;
  for (std::size_t end = 0; end < sums.size(); ++end)
    most = std::max(most, sums[end] - sums[end > moment ? end - moment : 0]);
  return decibels(most / double(moment));
}

}  // namespace tess
