#pragma once

#include "engine/core/value.hpp"

namespace tess {

Array gun_table();  // every gun as it is new, its rounds, and what they do to plates

}  // namespace tess
