/*
 * Supplies a blank design's hull and a merge helper that changes the record it is given.
 */
#pragma once

#include "vehicle/compiler/design.hpp"

namespace tess {

inline Dict sample_hull() {
  return Design::blank().dict("hull");
}

inline Dict with(Dict record, std::initializer_list<std::pair<Key, Value>> changes) {
  record.merge(Dict(changes));
  return record;
}

}  // namespace tess
