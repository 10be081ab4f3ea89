/*
 * Supplies a fixed hull record and a helper for changed records, so that expected values elsewhere
 * can rely on known measures.
 */
#pragma once

#include "engine/core/value.hpp"
#include "vehicle/design/structural_armor.hpp"

namespace tess {

// The hull that a new design starts with.
inline Dict sample_hull() {
  return {{"length", 5.65},      {"width", 2.62},       {"height", 1.48},   {"nose", 0.09},
          {"tail", 0.06},        {"roof", 0.06},        {"armor", 28.0},    {"plating", Armor::initial(28)},
          {"front_upper", 12.0}, {"front_lower", 16.0}, {"recess", 0.37},   {"shoulder", 0.43},
          {"growth", 0.0},       {"rear_upper", 0.0},   {"rear_lower", 0.0}};
}

// Merges into the record it is given, which shares its data with the caller's, so pass a copy if
// the original must stay.
inline Dict with(Dict record, std::initializer_list<std::pair<Key, Value>> changes) {
  record.merge(Dict(changes));
  return record;
}

}  // namespace tess
