#pragma once

// Numbers as players type them: with a comma, with wide signs of Chinese keyboards.

#include <optional>
#include <string>
#include <string_view>

namespace tess::NumericText {

std::string normalized(std::string_view typed);
std::optional<double> number(std::string_view normalized);  // none when it isn't a finite one
std::string text(double value);                             // six decimals at most, no idle zeros

}  // namespace tess::NumericText
