#pragma once

#include <vector>

#include "engine/core/bytes.hpp"

namespace tess {

// Of one channel or two. The same sound always gives the same bytes.
Bytes vorbis_file(const std::vector<std::vector<double>>& channels, int rate);

}  // namespace tess
