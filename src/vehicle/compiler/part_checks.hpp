#pragma once

// The checks of Design::decode() that are shared between its files.

#include "engine/core/value.hpp"

namespace tess::Design {

bool valid_armor_part(Dict part);  // gives a free mount to a reactive tile without one
bool valid_structure(const Dict& structure, bool turret);

}  // namespace tess::Design
