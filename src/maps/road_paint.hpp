#pragma once

// Lines painted on flat ground. From afar, where they are finer than a pixel, they pale instead of
// breaking into dots that flicker as one drives.

#include "engine/render/drawable.hpp"

namespace tess {

MeshNode& paint_line(Node& parent, std::string_view name, const Vec2& size, const Vec3& at);  // along x and z

}  // namespace tess
