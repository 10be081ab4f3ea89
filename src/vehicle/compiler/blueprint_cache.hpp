#pragma once

// The last compiled blueprints, by the content of their designs.

#include <string>

#include "vehicle/compiler/blueprint.hpp"

namespace tess::BlueprintCache {

inline constexpr int CACHE_LIMIT = 8;

std::string key(const Dict& design);  // the same for designs that differ only in garage notes
Blueprint prepare(const Dict& design, const std::string& key);  // with a copy of `design` of its own
void forget();

}  // namespace tess::BlueprintCache
