#pragma once

// Digests that name contents, and small hashes that are equal on every machine.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/bytes.hpp"
#include "engine/core/files.hpp"
#include "engine/core/math.hpp"

namespace tess {

class Value;

namespace Digest {

std::string sha256(ByteView bytes);  // 64 lower-case hex digits
Bytes sha256_raw(ByteView bytes);    // 32 bytes
Loaded<std::string> of_file(const std::string& path);

// Of a tree's canonical bytes: the order of keys does not matter, whole and real
// numbers stay apart.
std::string of(const Value& value);

std::uint32_t crc32(ByteView bytes);  // as in PNG and zip files

std::uint32_t hash32(std::string_view text);
std::uint32_t hash32(const Vec3& point);  // rounded to 1 mm
std::uint32_t hash32(std::span<const double> numbers);

}  // namespace Digest

Bytes secure_random(std::size_t count);  // for keys and tokens

}  // namespace tess
