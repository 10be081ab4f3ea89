#pragma once

#include <span>

#include "engine/core/bytes.hpp"

namespace tess {

// 16-bit, one channel. A loop says in the file that it is one.
Bytes wav_file(std::span<const double> samples, int rate, bool loop);

}  // namespace tess
