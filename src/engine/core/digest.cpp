#include "engine/core/digest.hpp"

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <zlib.h>

#include <bit>
#include <cmath>
#include <cstdlib>

#include "engine/core/pack.hpp"

namespace tess {
namespace Digest {
namespace {

constexpr std::uint32_t HASH_START = 2166136261u;

// FNV-1a, finished so that the high bits are as good as the low ones.
std::uint32_t hashed(std::uint32_t hash, std::uint64_t bits, int bytes) {
  for (int i = 0; i < bytes; ++i) hash = (hash ^ (bits >> 8 * i & 0xFF)) * 16777619u;
  return hash;
}

std::uint32_t finished(std::uint32_t hash) {
  hash = (hash ^ hash >> 16) * 0x85EBCA6Bu;
  hash = (hash ^ hash >> 13) * 0xC2B2AE35u;
  return hash ^ hash >> 16;
}

}  // namespace

std::string sha256(ByteView bytes) {
  return hex(sha256_raw(bytes));
}

Bytes sha256_raw(ByteView bytes) {
  Bytes digest(32);
  if (EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, EVP_sha256(), nullptr) != 1)
    std::abort();
  return digest;
}

Loaded<std::string> of_file(const std::string& path) {
  const auto file = Files::read(path);
  return file ? Loaded<std::string>{sha256(file.content)} : Loaded<std::string>{{}, file.error};
}

std::string of(const Value& value) {
  return sha256(Pack::canonical(value));
}

std::uint32_t crc32(ByteView bytes) {
  return static_cast<std::uint32_t>(::crc32_z(0, bytes.data(), bytes.size()));
}

std::uint32_t hash32(std::string_view text) {
  std::uint32_t hash = HASH_START;
  for (const char c : text) hash = hashed(hash, static_cast<unsigned char>(c), 1);
  return finished(hash);
}

std::uint32_t hash32(const Vec3& point) {
  std::uint32_t hash = HASH_START;
  for (int i = 0; i < 3; ++i)
    hash = hashed(hash, static_cast<std::uint64_t>(std::llround(point[i] * 1000)), 8);
  return finished(hash);
}

std::uint32_t hash32(std::span<const double> numbers) {
  std::uint32_t hash = HASH_START;
  for (const double x : numbers) hash = hashed(hash, std::bit_cast<std::uint64_t>(x == 0 ? 0.0 : x), 8);
  return finished(hash);
}

}  // namespace Digest

Bytes secure_random(std::size_t count) {
  Bytes bytes(count);
  if (RAND_bytes(bytes.data(), static_cast<int>(count)) != 1) std::abort();  // weak keys would be worse
  return bytes;
}

}  // namespace tess
