#pragma once

// The log: whole lines, flushed at once.

#include <string_view>

#include "engine/core/value.hpp"

namespace tess::Log {

void record(std::string_view tag, const Value& record);  // "[TAG] " and compact JSON, to standard output
void error(std::string_view text);                       // to standard error
void error_once(std::string_view key, std::string_view text);  // only the first time for this key

}  // namespace tess::Log
