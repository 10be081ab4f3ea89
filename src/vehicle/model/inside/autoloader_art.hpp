#pragma once

// The housings of autoloaders.

#include "engine/render/drawable.hpp"
#include "vehicle/design/module_kind.hpp"

namespace tess::AutoloaderArt {

// Fills the module's box; `loader` is an autoloader. The compact one is for
// battles, where little of it is seen. Equal ones share their mesh.
MeshNode& build(Node& parent, ModuleKind loader, const Vec3& size, bool compact);

}  // namespace tess::AutoloaderArt
