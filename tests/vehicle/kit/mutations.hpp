#pragma once

#include "engine/core/random.hpp"
#include "engine/core/value.hpp"

namespace tess {

// Drops elements at the end, or adds empty ones there.
inline void resize(Array list, std::size_t size) {
  while (list.size() > size) list.remove(list.size() - 1);
  while (list.size() < size) list.push({});
}

// Changes one thing somewhere in a tree: a number by a factor, anything else to junk.
inline void mutate(Random& random, const Value& tree) {
  const auto changed = [&](const Value& old) {
    const Value junk[]{Value(), -1.0, 0.5, 1e5, 3, true, "ring", Array(), Dict(), Array{1.0, 2.0, 3.0}};
    return old.is_number() && random.chance(0.5) ? Value(old.real() * random.real(-2, 3))
                                                 : junk[random.whole(0, std::size(junk) - 1)];
  };
  if (tree.is_array() && !tree.array().empty()) {
    const std::size_t index = random.whole(0, tree.array().size() - 1);
    const Value& entry = tree.array()[index];
    if (random.chance(0.7)) return mutate(random, entry);
    tree.array().set(index, changed(entry));
  } else if (tree.is_dict() && !tree.dict().empty()) {
    const Key key = tree.dict().keys()[random.whole(0, tree.dict().size() - 1)];
    const Value& field = tree.dict()[key];
    if (random.chance(0.7)) return mutate(random, field);
    tree.dict().set(key, changed(field));
  }
}

}  // namespace tess
