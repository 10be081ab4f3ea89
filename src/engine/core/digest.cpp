/*
 * Turns bytes, values and points into digests of fixed size and draws random bytes, with OpenSSL
 * and zlib doing the work. The text forms build on the raw SHA-256, and a failure inside OpenSSL
 * ends the program, so no caller gets a half-filled result.
 */
#include "engine/core/digest.hpp"

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <zlib.h>

#include <cmath>
#include <cstdlib>

#include "engine/core/pack.hpp"

namespace tess {
namespace Digest {

std::string sha256(ByteView bytes) {
  return hex(sha256_raw(bytes));
}

Bytes sha256_raw(ByteView bytes) {
  Bytes digest(32);
  if (EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, EVP_sha256(), nullptr) != 1)
    std::abort();
  return digest;
}

std::string of(const Value& value) {
  return sha256(Pack::canonical(value));
}

std::uint32_t crc32(ByteView bytes) {
  return std::uint32_t(::crc32_z(0, bytes.data(), bytes.size()));
}

// FNV-1a, finished so that the high bits are as good as the low ones.
std::uint32_t hash32(const Vec3& point) {
  std::uint32_t hash = 2166136261u;
  for (int axis = 0; axis < 3; ++axis) {
    // Rounding comes before hashing, so 1.0004 and 1.0 both become 1000 and hash alike. The bytes
    // are taken by shifts, lowest first, which keeps the machine's byte order out of it.
    const auto millimetres = std::uint64_t(std::llround(point[axis] * 1000));
    for (int bit = 0; bit < 64; bit += 8) hash = (hash ^ (millimetres >> bit & 0xFF)) * 16777619u;
  }
  hash = (hash ^ hash >> 16) * 0x85EBCA6Bu;
  hash = (hash ^ hash >> 13) * 0xC2B2AE35u;
  return hash ^ hash >> 16;
}

}  // namespace Digest

Bytes secure_random(std::size_t count) {
  Bytes bytes(count);
  if (RAND_bytes(bytes.data(), int(count)) != 1) std::abort();  // weak keys would be worse
  return bytes;
}

}  // namespace tess
