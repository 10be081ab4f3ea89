#pragma once

#include <atomic>
#include <cstdint>

namespace tess::drawing {

// How often pictures and sets of instances have been sent to the card. Whoever compares draw
// calls compares this, too: their names there are given out again.
inline std::atomic<std::uint64_t> uploads = 0;

}  // namespace tess::drawing
