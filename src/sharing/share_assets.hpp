#pragma once

// The models and catalogue entries that a vehicle names. A blueprint file lists them, so
// that a game without one of them can say which.

#include <string>

#include "engine/core/value.hpp"

namespace tess::ShareAssets {

Dict of(const Dict& design);  // by kind, {id: true, …}

// What this game lacks of those that `design` names or a file declares for it; text for the
// player, empty when nothing is missing.
std::string missing(const Dict& design, const Value& declared);

}  // namespace tess::ShareAssets
