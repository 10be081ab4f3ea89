#pragma once

#include <string>

#include "vehicle/compiler/compiler.hpp"

namespace tess {

// How a vehicle drives: a table of one run from standing to standing with some of its curves,
// then how it turns, how it stands on a slope, and a long drive at random over rough ground.
std::string trial(const Blueprint& blueprint, double minutes, int seed);

}  // namespace tess
