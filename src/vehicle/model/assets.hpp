#pragma once

// The modelled parts of guns and their ammunition, from assets/gun_system.

#include <string_view>

#include "engine/render/mesh.hpp"

namespace tess::Assets {

MeshRef mesh(std::string_view name);  // shared by all; null, and one line in the log, when it is missing

}  // namespace tess::Assets
