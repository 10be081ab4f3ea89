#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/bytes.hpp"

namespace tess {

// zlib streams.
Bytes compress(ByteView bytes);
std::optional<Bytes> decompress(ByteView packed, std::size_t limit);  // none when damaged or beyond the limit

struct ZipEntry {
  std::string name;  // UTF-8
  Bytes content;
};
Bytes zip(const std::vector<ZipEntry>& entries);  // a zip archive, entries in this order

}  // namespace tess
