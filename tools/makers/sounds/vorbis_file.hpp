#pragma once

#include <span>

#include "engine/core/bytes.hpp"

namespace tess {

Bytes vorbis_file(std::span<const double> samples, int rate);  // one channel, the same bytes every time

}  // namespace tess
