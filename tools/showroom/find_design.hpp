#pragma once

// The vehicles that the programs for developers are asked for.

#include <optional>
#include <string_view>

#include "engine/core/value.hpp"

namespace tess {

// A sample by its file stem (offensive_tank), else a design file. Without one it says what is wrong.
std::optional<Dict> find_design(std::string_view name);

}  // namespace tess
