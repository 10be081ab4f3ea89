#pragma once

#include <string>
#include <vector>

#include "engine/ui/interface.hpp"

namespace tess {

// Texts on the screen that are cut off, squeezed, written over each other or beyond its edge.
std::vector<std::string> misfits(const Interface& interface);

}  // namespace tess
