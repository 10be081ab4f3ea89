#pragma once

// What is heard in the open with more than one thing.

#include "sounds/ring.hpp"

namespace tess {

// Air that a gun throws out, and what the land gives back of it for two seconds.
Samples gun_body(Random& random);
Samples rolling_echo(Random& random);

// Wind sings higher the harder it blows: around `hz`, up and down by e to the `span`.
Ring wind(double seconds, Random& random, double hz, double span);

}  // namespace tess
