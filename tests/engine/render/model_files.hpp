/*
 * Packs a JSON text and a block of bytes into one binary glTF container in memory, with each
 * number written lowest byte first.
 */
#pragma once

// Small .glb files, written from their two parts.

#include <bit>
#include <string>

#include "engine/core/bytes.hpp"

namespace tess {

inline void append(Bytes& out, std::uint32_t number) {
  for (int i = 0; i < 4; ++i) out.push_back(std::uint8_t(number >> 8 * i));
}
inline void append(Bytes& out, float number) {
  append(out, std::bit_cast<std::uint32_t>(number));
}

inline Bytes model_file(std::string json, const Bytes& data) {
  while (json.size() % 4) json += ' ';
  Bytes out;
  // 28 counts the 12-byte file header and two 8-byte chunk headers.
  for (std::uint32_t number : {0x46546c67u, 2u, std::uint32_t(28 + json.size() + data.size()),
                               std::uint32_t(json.size()), 0x4e4f534au})
    append(out, number);
  out.insert(out.end(), json.begin(), json.end());
  append(out, std::uint32_t(data.size()));
  append(out, 0x004e4942u);
  // Not padded as the text is: callers pass a multiple of four bytes.
  out.insert(out.end(), data.begin(), data.end());
  return out;
}

}  // namespace tess
