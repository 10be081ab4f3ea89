#pragma once

#include <span>

#include "engine/core/bytes.hpp"

namespace tess {

// 16-bit; two channels take turns. A loop says in the file that it is one.
Bytes wav_file(std::span<const double> samples, int rate, bool loop, int channels = 1);

}  // namespace tess
