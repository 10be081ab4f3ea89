#pragma once

// Lines painted on flat ground. From afar, where they are finer than a pixel, they pale instead of
// breaking into dots that flicker as one drives.

#include <span>

#include "engine/core/geometry.hpp"
#include "engine/render/drawable.hpp"

namespace tess {

// In one call; `height` above the parent, m.
BatchNode& paint_lines(Node& parent, std::string_view name, std::span<const Rect> lines, double height,
                       const Color& tint = rgb(0xb3a683));

}  // namespace tess
