#pragma once

// Where something painted stands in the space of its livery's pattern; the node itself keeps it.

#include <optional>

#include "engine/render/drawable.hpp"

namespace tess {

struct PatternPlace {
  Transform frame;
  double height = 1;  // m, of that space's origin above the ground

  static std::optional<PatternPlace> of(const Drawable& node);  // none when it has no livery
  void put(Drawable& node) const;
  static void forget(Drawable& node);
};

}  // namespace tess
