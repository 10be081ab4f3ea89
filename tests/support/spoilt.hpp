/*
 * Damages a message in one place, to try out code that reads what peers send. The function walks
 * down from the root, choosing one entry at each level, until it drops an element, adds an odd key
 * or puts in a foreign value. Containers on the way are copied, and the changed copy is returned.
 */
#pragma once

// Messages as a faulty or malicious peer would send them.

#include <limits>

#include "engine/core/random.hpp"
#include "engine/core/value.hpp"

namespace tess {

// One value of the tree, wherever it lies, becomes something else.
inline Value spoilt(const Value& value, Random& random) {
  // Of dictionaries that hold something, about 10% are replaced whole, 9% get a value under an odd
  // number as key, and 81% are spoilt further down.
  if (value.is_dict() && !value.dict().empty() && random.real() < 0.9) {
    Dict changed = value.dict().shallow();
    const Dict::Entry& entry = changed.begin()[random.whole(0, int(changed.size()) - 1)];
    const Key key = entry.key;
    if (random.real() < 0.1)
      changed.set(random.whole(-3, 900), entry.value);
    else
      changed.set(key, spoilt(entry.value, random));
    return changed;
  }
  if (value.is_array() && !value.array().empty() && random.real() < 0.9) {
    Array changed = value.array().shallow();
    const int place = random.whole(0, int(changed.size()) - 1);
    if (random.real() < 0.1)
      changed.remove(std::size_t(place));
    else
      changed.set(std::size_t(place), spoilt(changed[place], random));
    return changed;
  }
  // Wrong types, empty containers, and numbers that break arithmetic or ranges.
  const Value others[]{{},
                       true,
                       -1,
                       7,
                       1e300,
                       NOT_A_NUMBER,
                       "HEAT",
                       "x:1",
                       Array{{1}},
                       Dict(),
                       Vec3(INF),
                       2'000'000'000,
                       Floats(3, std::nanf("")),
                       0.5};
  return others[random.whole(0, int(std::size(others)) - 1)];
}

}  // namespace tess
