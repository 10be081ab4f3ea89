#pragma once

// The modelled parts of guns, fire control and ammunition, from assets/gun_system.
//
// A file that is missing or broken is told once in the log; a plain box of its size stands in.

#include <string>
#include <string_view>

#include "engine/render/drawable.hpp"

namespace tess::Assets {

MeshRef mesh(std::string_view name);  // shared by all
std::string model_file(std::string_view name);

// Adds a new copy, stretched to `size`. Smoothbore parts take the game's own finishes.
Node3D& mount(Node& parent, std::string_view name, const Vec3& size = Vec3(1.0), const Vec3& at = {});

MaterialRef smoothbore_finish(std::string_view material);  // null for other names than its own

}  // namespace tess::Assets
