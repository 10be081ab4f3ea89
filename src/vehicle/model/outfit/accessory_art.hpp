#pragma once

// Stowage that is modelled in code: logs, crates, packs, drums …, and the masts of aerials.
// Each stands on y = 0 in its catalogue size, its long side along x.

#include <string_view>

#include "engine/render/drawable.hpp"

namespace tess::AccessoryArt {

MeshRef mesh(std::string_view kind);  // shared by all; without surfaces for a kind it does not know

// An aerial on the base of kind "antenna". Its own material takes the sway of its tip as
// `bend`, m along x and z.
MeshNode& mast(Node& parent, double length);

}  // namespace tess::AccessoryArt
