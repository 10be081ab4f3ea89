/*
 * Brings typed numbers into plain decimal form for parsing, and writes values back as short text.
 */
#include "workshop/editor/numeric_text.hpp"

#include "engine/core/text.hpp"

namespace tess::NumericText {

std::string normalized(std::string_view typed) {
  std::string text(Text::trim(typed));
  for (const std::string_view minus : {"−", "－"}) text = Text::replace(text, minus, "-");
  // A comma is a decimal point here, never a thousands separator: "1,5" is 1.5 and "1,000" is 1.
  for (const std::string_view point : {"。", ",", "，"}) text = Text::replace(text, point, ".");
  return text;
}

std::optional<double> number(std::string_view normalized) {
  return Text::to_real(normalized);
}

std::string text(double value) {
  std::string text = Text::format("%.6f", value);
  // The zeros end at the point at the latest: 2.5 goes from "2.500000" to "2.5", and 100 becomes
  // "100.", which then loses its point but keeps its own zeros.
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

}  // namespace tess::NumericText
