/*
 * Gives an extinguisher's size and mass by its variant, which is held to 0 … 1: 7 takes the second
 * row, −3 the first.
 */
#pragma once

#include <algorithm>
#include <array>

#include "engine/core/math.hpp"
#include "engine/core/row_table.hpp"
#include "engine/core/value.hpp"

namespace tess::Extinguisher {

inline constexpr auto SIZES = std::to_array<Vec3>({{0.22, 0.41, 0.2}, {0.28, 0.53, 0.23}});  // m
inline constexpr PerRow<SIZES, double> MASSES({4.8, 8.6});                                   // kg
inline int variant(const Dict& part) {
  return int(std::clamp<std::int64_t>(part.whole("variant"), 0, 1));
}

}  // namespace tess::Extinguisher
