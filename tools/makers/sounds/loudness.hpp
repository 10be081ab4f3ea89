#pragma once

// How loud people hear a sound: decibels below full scale, with the ear's own curve.

#include <span>

namespace tess {

double loudness(std::span<const double> samples, int rate);  // of the whole, as a mean
// Of its loudest 0.4 s, or of less when it is shorter: silence after it counts as part of it.
double loudest_moment(std::span<const double> samples, int rate);

}  // namespace tess
