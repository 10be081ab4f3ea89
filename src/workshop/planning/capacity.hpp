#pragma once

#include <string_view>

#include "engine/core/value.hpp"

namespace tess::Edit {

// Whether the list can take so many more parts. With too many a design could not be loaded again, and
// one that no machine can bear any more takes none.
bool has_room(const Dict& design, std::string_view list, std::size_t more = 1);

}  // namespace tess::Edit
