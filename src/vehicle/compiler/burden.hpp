#pragma once

// What a vehicle asks of every machine that meets it. The checks of records bound each list by itself;
// here all parts are bounded together, for a thousand harmless ones would still stop a battle.

#include <optional>

#include "engine/core/value.hpp"
#include "vehicle/design/issue.hpp"

namespace tess::Design {

double burden(const Dict& design);  // as a share of the most that a vehicle may ask

// Names the parts that are too many; none when there is room. Such a vehicle can still be opened and
// changed, but not driven, fought with or taken in from outside.
std::optional<Issue> overload(const Dict& design);

}  // namespace tess::Design
