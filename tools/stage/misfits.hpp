#pragma once

#include <string>
#include <vector>

#include "engine/ui/interface.hpp"

namespace tess {

// Texts on the screen that are cut off, squeezed, written over each other or beyond its edge; and
// buttons that something else covers in part, so that a press there does not reach them. On phones also
// what is too small for a finger.
std::vector<std::string> misfits(const Interface& interface);

}  // namespace tess
