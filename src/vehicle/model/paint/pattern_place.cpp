/*
 * Stores a pattern's frame and height in a drawable's named inputs, reads them back, and removes
 * them together with the batch input.
 */
#include "vehicle/model/paint/pattern_place.hpp"

#include <algorithm>
#include <array>

namespace tess {

namespace {
constexpr std::array ROWS{"paint_x", "paint_y", "paint_z"};
}

std::optional<PatternPlace> PatternPlace::of(const Drawable& node) {
  PatternPlace place;
  int rows = 0;
  for (const auto& [name, value] : node.inputs) {
    if (name == "paint_height") place.height = std::get<double>(value);
    const std::int64_t row = std::ranges::find(ROWS, name) - ROWS.begin();
    if (row == std::ssize(ROWS)) continue;
    const Vec4& numbers = std::get<Vec4>(value);
    // The basis is indexed by column first, so the numbers of one row spread over its three
    // columns, and w holds the origin. put() writes the same layout.
    for (int axis = 0; axis < 3; ++axis) place.frame.basis[axis][int(row)] = numbers[axis];
    place.frame.origin[int(row)] = numbers.w;
    ++rows;
  }
  // A frame with a row missing counts as none, while a missing height leaves the default of 1.
  return rows == std::ssize(ROWS) ? std::optional(place) : std::nullopt;
}

void PatternPlace::put(Drawable& node) const {
  for (int row = 0; row < 3; ++row)
    node.set_input(ROWS[row],
                   Vec4(frame.basis[0][row], frame.basis[1][row], frame.basis[2][row], frame.origin[row]));
  node.set_input("paint_height", height);
}

void PatternPlace::forget(Drawable& node) {
  std::erase_if(node.inputs, [](const OwnInput& input) {
    return input.name == "paint_height" || input.name == "paint_batch" ||
           std::ranges::find(ROWS, input.name) != ROWS.end();
  });
}

}  // namespace tess
