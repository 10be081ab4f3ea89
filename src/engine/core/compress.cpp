/*
 * Packs and unpacks zlib streams in memory and builds zip archives from them. For each entry zip()
 * writes a local header and the packed data, and gathers the matching directory record, which
 * follows after the last entry. Sizes and offsets have 32 bits and the entry count 16, so an
 * archive must stay below 4 GiB and 65,536 entries.
 */
#include "engine/core/compress.hpp"

#include <zlib.h>

#include <algorithm>
#include <cstdlib>

#include "engine/core/digest.hpp"

namespace tess {
namespace {

// Little-endian numbers, as zip files store them.
void put(Bytes& out, int bytes, std::uint32_t number) {
  for (int i = 0; i < bytes; ++i) out.push_back(std::uint8_t(number >> 8 * i));
}

void put(Bytes& out, ByteView bytes) {
  out.insert(out.end(), bytes.begin(), bytes.end());
}

}  // namespace

Bytes compress(ByteView bytes) {
  // The bound covers the worst case, so the buffer cannot be too small. The call then replaces
  // size with the length really used.
  uLongf size = compressBound(uLong(bytes.size()));
  Bytes packed(size);
  if (::compress2(packed.data(), &size, bytes.data(), uLong(bytes.size()), 9) != Z_OK) std::abort();
  packed.resize(size);
  return packed;
}

std::optional<Bytes> decompress(ByteView packed, std::size_t limit) {
  z_stream stream{};
  stream.next_in = const_cast<Bytef*>(packed.data());
  stream.avail_in = uInt(std::min<std::size_t>(packed.size(), UINT32_MAX));
  if (inflateInit(&stream) != Z_OK) return std::nullopt;
  Bytes bytes;
  int state = Z_OK;
  while (state == Z_OK && bytes.size() <= limit) {
    const std::size_t filled = bytes.size();
    // The buffer about doubles each round, but reaches at most one byte beyond the limit, which is
    // enough to recognise excess. With limit 100 and 10 packed bytes the room is 101: content of
    // 100 bytes ends in time, longer content fills it and is refused.
    const std::size_t room = std::min(std::max(filled, packed.size() * 4 + 64), limit + 1 - filled);
    bytes.resize(filled + room);
    stream.next_out = bytes.data() + filled;
    stream.avail_out = uInt(room);
    // When the input is cut short, inflate can make no more progress and reports an error, which
    // ends the loop.
    state = inflate(&stream, Z_NO_FLUSH);
    bytes.resize(filled + room - stream.avail_out);
  }
  // Bytes left over after the end of the stream also count as damage.
  const bool whole = state == Z_STREAM_END && stream.avail_in == 0;
  inflateEnd(&stream);
  if (!whole || bytes.size() > limit) return std::nullopt;
  return bytes;
}

Bytes zip(const std::vector<ZipEntry>& entries) {
  constexpr std::uint32_t VERSION = 20, UTF8_NAMES = 1 << 11, DEFLATED = 8, FIRST_OF_1980 = 0x21;
  // As if made on Unix: of other systems' archives some programs misread the names.
  constexpr std::uint32_t UNIX = 3 << 8, READABLE_FILE = 0100644u << 16;
  Bytes out, directory;
  for (const auto& [name, content] : entries) {
    // A zip entry is the zlib stream without its two leading and four trailing bytes.
    const Bytes stream = compress(content);
    const ByteView packed = ByteView(stream).subspan(2, stream.size() - 6);
    // These fields stand alike in the local header and in the directory, so they are built once
    // and cannot disagree.
    Bytes facts;
    put(facts, 2, VERSION);
    put(facts, 2, UTF8_NAMES);
    put(facts, 2, DEFLATED);
    put(facts, 2, 0);  // midnight
    // A fixed date keeps the archive independent of when it is made.
    put(facts, 2, FIRST_OF_1980);
    put(facts, 4, Digest::crc32(content));
    put(facts, 4, std::uint32_t(packed.size()));
    put(facts, 4, std::uint32_t(content.size()));
    put(facts, 2, std::uint32_t(name.size()));
    put(facts, 2, 0);  // no extra field

    put(directory, "PK\1\2");
    put(directory, 2, VERSION | UNIX);
    put(directory, facts);
    put(directory, 2, 0);  // no comment
    put(directory, 2, 0);  // first disk
    put(directory, 2, 0);
    put(directory, 4, READABLE_FILE);
    // The offset of this entry's local header, so it must be taken before that header is appended
    // to out.
    put(directory, 4, std::uint32_t(out.size()));
    put(directory, name);

    put(out, "PK\3\4");
    put(out, facts);
    put(out, name);
    put(out, packed);
  }
  // Taken before the directory is appended, since the end record must say where it begins.
  const auto start = std::uint32_t(out.size());
  const auto count = std::uint32_t(entries.size());
  put(out, directory);
  put(out, "PK\5\6");
  // Two 16-bit fields at once: this disk's number and that of the disk where the directory starts.
  put(out, 4, 0);  // one disk
  // Entries on this disk, then entries in total, which are the same with one disk.
  put(out, 2, count);
  put(out, 2, count);
  put(out, 4, std::uint32_t(directory.size()));
  put(out, 4, start);
  put(out, 2, 0);  // no comment
  return out;
}

}  // namespace tess
