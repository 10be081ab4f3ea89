#pragma once

// Value trees as bytes (serialization), for messages and digests. The bytes describe themselves,
// and the same tree always gives the same ones.

#include <optional>

#include "engine/core/bytes.hpp"
#include "engine/core/value.hpp"

namespace tess::Pack {

inline constexpr int MAX_DEPTH = 64;
inline constexpr std::size_t SIZE_LIMIT = 64u << 20;  // bytes

Bytes bytes(const Value& value);      // keeps the order of keys; empty when nested above 64
Bytes canonical(const Value& value);  // keys sorted at every level: for digests

// For bytes from anywhere: none when anything is wrong with them or left over, or when there are more than
// the limit. That bounds the memory, too (TreeMemory).
std::optional<Value> value(ByteView bytes, std::size_t limit = SIZE_LIMIT);

}  // namespace tess::Pack
