#pragma once

// Digests that name contents, and a small hash that is equal on every machine.

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/core/bytes.hpp"
#include "engine/core/math.hpp"

namespace tess {

class Value;

namespace Digest {

std::string sha256(ByteView bytes);  // 64 lower-case hex digits
Bytes sha256_raw(ByteView bytes);    // 32 bytes

// Of a tree's canonical bytes: the order of keys does not matter, whole and real
// numbers stay apart.
std::string of(const Value& value);

std::uint32_t crc32(ByteView bytes);  // as in PNG and zip files

std::uint32_t hash32(const Vec3& point);  // rounded to 1 mm

}  // namespace Digest

Bytes secure_random(std::size_t count);  // for keys and tokens

}  // namespace tess
