#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tess::Kernels {

// A square of grey values, one a module, row by row: 0 dark, 255 light, with the light
// border that readers need. Empty when the text (1 to 2,953 ASCII characters) does not fit.
std::vector<std::uint8_t> share_qr_encode(std::string_view text);

// The text of a code found anywhere in a grey picture (a byte a pixel, up to 4,096 × 4,096);
// empty without one. Asks now and then, within a second or so, whether it may go on.
std::string share_qr_decode(
    std::span<const std::uint8_t> grey, int width, int height,
    const std::function<bool()>& goes_on = [] { return true; });

}  // namespace tess::Kernels
