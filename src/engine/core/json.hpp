#pragma once

// JSON texts and value trees. A number without fraction and exponent is read as
// whole, every other as real; wholes are written "2" and reals "2.0", in the
// shortest form that reads back to the last bit.

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/files.hpp"
#include "engine/core/value.hpp"

namespace tess::Json {

inline constexpr int MAX_DEPTH = 64;
inline constexpr std::size_t SIZE_LIMIT = 64u << 20;  // bytes

// None when this is not JSON (which the text "null" is): also for nesting above
// 64, texts above the limit, numbers beyond a real, bad UTF-8 and trailing text.
// Of double keys the last wins. The limit bounds the memory, too (TreeMemory).
std::optional<Value> parse(std::string_view text, std::size_t limit = SIZE_LIMIT);

struct Style {
  bool sorted = true;  // keys by code point at every level, else as inserted
  int indent = 0;      // spaces a level, 0 = compact
};

// None when a number is not finite or the tree is nested above 64. Whole-number
// keys become text, vectors lists, colours hex text, bytes Base64.
std::optional<std::string> write(const Value& value, Style style = {});

// The text that identities are made of: compact, sorted, every number a real of
// 15 digits, -0 as 0, first rounded to a multiple of `step` when one is given.
std::optional<std::string> identity_text(const Value& value, double step = 0);

// A file that cannot be read or parsed is kept aside before it is overwritten.
Loaded<Value> load(const std::string& path, std::size_t limit = SIZE_LIMIT);
[[nodiscard]] FileError save(const std::string& path, const Value& value, Style style = {},
                             const Files::WriteOptions& options = {});

}  // namespace tess::Json
