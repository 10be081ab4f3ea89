#pragma once

#include <string>

namespace tess {

// Accepts whatever the workshop proposes, one after the other until the vehicle is complete: on every
// template and sample, and on so many hulls of random sizes. Tells what did not fit, and whether somebody
// who tries places at random still finds one. `only` vehicles with that in their name.
std::string try_suggestions(int hulls, int seed, const std::string& only);

}  // namespace tess
