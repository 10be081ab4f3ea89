#pragma once

// What a tree may take while it is read. A stranger's text can be short and yet full of small
// records, each of which takes a hundred times as much: so whoever says how long a text may be
// bounds the memory, too.

#include "engine/core/value.hpp"

namespace tess {

class TreeMemory {
 public:
  static constexpr std::size_t FOR_A_BYTE = 24;  // vehicles need nine, what is told in battle nineteen

  explicit TreeMemory(std::size_t longest_text) : left_(FOR_A_BYTE * longest_text) {}

  // Once for each value, when all that belongs into it is there. False: it is too much.
  bool takes(const Value& value) {
    const std::size_t memory = value.own_memory();
    if (memory > left_) return false;
    left_ -= memory;
    return true;
  }

 private:
  std::size_t left_;
};

}  // namespace tess
