#pragma once

// What everything fitted to the outside has in common. `list` is one of accessories, armor,
// hatches and optics.

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"

namespace tess::Outfit {

std::string name(std::string_view list, const Dict& part);              // for the player
std::string label(std::string_view list, const Dict& part, int index);  // with its number
std::string_view page(std::string_view list, const Dict& part);         // of the workshop

std::string listed(const std::vector<std::string>& names);  // "无线电天线、备用履带 ×4", on short lines

}  // namespace tess::Outfit
