#pragma once

// The housings of autoloaders.

#include "engine/render/drawable.hpp"

namespace tess::LoaderArt {

// Fills the module's box; `loader` is one of WeaponLayout::AUTOLOADERS. The compact one is for
// battles, where little of it is seen. Equal ones share their mesh.
MeshNode& build(Node& parent, std::string_view loader, const Vec3& size, bool compact);

}  // namespace tess::LoaderArt
