#pragma once

// Numbers, addresses and the like as an input method for Chinese may write them: wide.

#include <string>
#include <string_view>

namespace tess::Text {

std::string half_width(std::string_view typed);  // "１０。５" → "10.5"

}  // namespace tess::Text
