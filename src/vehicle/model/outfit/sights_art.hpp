#pragma once

// How gun sights look.

#include <string_view>

#include "engine/render/drawable.hpp"

namespace tess::SightsArt {

inline constexpr int LEVELS = 3;  // of detail, in battle
std::string model_file(std::string_view kind, int level);

// Adds the device, stretched to `size`, with its enamel painted. In battle it is drawn
// more simply from afar. Answers the marker of its line of sight, along −z.
Node3D& build(Node& parent, std::string_view kind, const Vec3& size, const MaterialRef& paint, bool battle);
void resize(Node& parent, Node3D& axis, std::string_view kind, const Vec3& size);

}  // namespace tess::SightsArt
