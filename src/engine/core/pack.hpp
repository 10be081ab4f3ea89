#pragma once

// Value trees as bytes, for messages and digests. The bytes describe themselves,
// and the same tree always gives the same ones.

#include <optional>

#include "engine/core/bytes.hpp"
#include "engine/core/value.hpp"

namespace tess::Pack {

inline constexpr int MAX_DEPTH = 64;

Bytes bytes(const Value& value);      // keeps the order of keys; empty when nested above 64
Bytes canonical(const Value& value);  // keys sorted at every level: for digests

// For bytes from anywhere: none when anything is wrong with them or left over.
// Takes no more memory than what they really hold.
std::optional<Value> value(ByteView bytes);

}  // namespace tess::Pack
