#pragma once

// The files in which a design's parts are modelled, for workers to read before it is built. Those
// of rare parts are missing: they are read when the part is.

#include <string>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

std::vector<std::string> model_files(const Dict& design, bool battle);

}  // namespace tess
