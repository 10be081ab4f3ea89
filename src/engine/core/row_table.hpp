#pragma once

// Kinds that are numbers in designs: one table counts them, and those that say more of them follow it.
// One that lacks a row doesn't compile:
//
//   constexpr auto JOINTS = std::to_array<std::string_view>({"焊接", "铆接", "螺栓固定"});
//   constexpr PerRow<JOINTS, double> JOINT_EDGE({0.95, 0.72, 0.81});
//
// Kinds of an enum have their tables in kind_table.hpp.

#include <array>

namespace tess {

template <const auto& TABLE, class T>
class PerRow : public std::array<T, TABLE.size()> {
 public:
  template <std::size_t VALUES>
  constexpr explicit PerRow(const T (&values)[VALUES]) : std::array<T, TABLE.size()>(std::to_array(values)) {
    static_assert(VALUES == TABLE.size(), "a row of the table without a value, or a value without a row");
  }
};

}  // namespace tess
