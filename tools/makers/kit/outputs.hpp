#pragma once

// What a maker writes. Paths are those of the game's data, in the folder that the
// maker runs in; a file that cannot be written ends the program.

#include <string>

#include "engine/core/bytes.hpp"

namespace tess {

void save_output(const std::string& path, ByteView content);
[[noreturn]] void give_up(const std::string& reason);

}  // namespace tess
