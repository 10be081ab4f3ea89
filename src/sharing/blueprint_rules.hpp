#pragma once

// What the writer and the reader of shared vehicles agree on.

#include "sharing/share_blueprint.hpp"

namespace tess::BlueprintRules {

bool is_identity(std::string_view text);
// Of a file's `meta` or a design's record; without id when it has none.
ShareOrigin origin_of(const Dict& record);

}  // namespace tess::BlueprintRules
