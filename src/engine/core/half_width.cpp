#include "engine/core/half_width.hpp"

#include "engine/core/text.hpp"

namespace tess::Text {

namespace {

char32_t half_width(char32_t c) {
  constexpr char32_t FIRST = 0xFF01, LAST = 0xFF5E;  // in the order of ASCII, from the exclamation mark
  if (c >= FIRST && c <= LAST) return c - FIRST + U'!';
  switch (c) {  // what the keys of these signs write
    case U'。':
    case U'｡':
      return U'.';
    case U'【':
      return U'[';
    case U'】':
      return U']';
    case U'\u3000':
      return U' ';
    default:
      return c;
  }
}

}  // namespace

std::string half_width(std::string_view typed) {
  std::string plain;
  for (const char32_t c : characters(typed)) append(plain, half_width(c));
  return plain;
}

}  // namespace tess::Text
